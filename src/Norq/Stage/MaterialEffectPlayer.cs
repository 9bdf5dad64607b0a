using Engine;

namespace Norq;

/// <summary>Changes a value of the material for a while.</summary>
[Stored]
public sealed partial class MaterialEffectPlayer : MaterialEffectBase
{
    public float duration = 0.5f;
    public Vector2 propertyValueRange = new(0, 1);
    public string propertyName = "";

    public void Play(bool loop, bool hold) { }
    public void Stop(bool clear) { }
    public void SetParams(Material? material, float duration, string propertyName, Vector2 valueRange) { }
}
