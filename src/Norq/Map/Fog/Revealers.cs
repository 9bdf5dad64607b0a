using Engine;

namespace Norq;

/// <summary>Lifts the fog from a circle around its object.</summary>
[Stored]
public sealed partial class TerrainWarMaskRevealer : Engine.Behaviour
{
    public float radius;
    /// <summary>Seconds in which the circle grows; at once when 0.</summary>
    public float duration;
    /// <summary>It is seen in the next frame, not with the next look at all revealers.</summary>
    public bool forceUpdate;

    TerrainWarMaskRenderer.Revealer? _revealer;
    float _time;

    protected override void OnEnable()
    {
        (_revealer, _time) = (TerrainWarMaskRenderer.CreateRevealer(transform.position, duration > 0 ? 0 : radius), 0);
        if (forceUpdate) TerrainWarMaskRenderer.Instance?.ForceUpdate();
    }

    protected override void OnUpdate()
    {
        if (_revealer is null) return;
        _revealer.Translation = transform.position;
        _revealer.Radius = radius * Grown(ref _time, duration);
    }

    protected override void OnDisable()
    {
        TerrainWarMaskRenderer.RemoveRevealer(_revealer);
        _revealer = null;
    }

    /// <summary>The part of its size that it has after one more frame.</summary>
    internal static float Grown(ref float time, float duration)
    {
        if (!(duration > 0)) return 1;
        time = Maths.Min(time + Time.deltaTime, duration);
        return time / duration;
    }
}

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

    protected override void OnEnable()
    {
        _revealer = TerrainWarMaskRenderer.CreateRevealer(transform.position, duration > 0 ? Vector2.zero : size);
        _time = 0;
    }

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

/// <summary>Heals burnt land in a circle around its object.</summary>
[Stored]
public sealed partial class WastelandRevealer : Engine.Behaviour
{
    public float radius;
    /// <summary>The nearest one above it unless it is set.</summary>
    public WastelandRenderer? wasteland;

    protected override void OnEnable()
    {
        if (wasteland == null) wasteland = GetComponentInParent<WastelandRenderer>(includeInactive: true);
        if (wasteland != null) wasteland!.CreateRevealer(this);
    }

    protected override void OnDisable()
    {
        if (wasteland != null) wasteland!.RemoveRevealer(this);
    }
}
