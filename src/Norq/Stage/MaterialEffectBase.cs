using Engine;

namespace Norq;

/// <summary>Lays a material over all that is drawn below it.</summary>
[Stored]
public partial class MaterialEffectBase : Engine.Behaviour
{
    public Material? material;

    public void UpdateRenderers() { }
}
