using Engine;

namespace Norq;

/// <summary>Lifts the fog from a rectangle around its object.</summary>
[Stored]
public sealed partial class TerrainWarMaskRectRevealer : Engine.Behaviour
{
    /// <summary>Along x and z.</summary>
    public Vector2 size;
    /// <summary>Seconds in which it grows; at once when 0.</summary>
    public float duration;

    TerrainWarMaskRenderer.Revealer? _revealer;
    float _time;

    protected override void OnEnable() => (_revealer, _time) = (TerrainWarMaskRenderer.CreateRevealer(transform.position, duration > 0 ? Vector2.zero : size), 0);

    protected override void OnUpdate()
    {
        if (_revealer is null) return;
        _revealer.Translation = transform.position;
        _revealer.Size = size * TerrainWarMaskRevealer.Grown(ref _time, duration);
    }

    protected override void OnDisable()
    {
        TerrainWarMaskRenderer.RemoveRevealer(_revealer);
        _revealer = null;
    }
}
