using Engine;

namespace Norq;

/// <summary>Lifts the fog in a circle around its object.</summary>
[Stored]
public sealed partial class TerrainWarMaskRevealer : Engine.Behaviour
{
    public float radius;
    /// <summary>Seconds until the circle has its full size; 0 for immediately.</summary>
    public float duration;
    /// <summary>Whether enabling the component updates the fog without waiting for the next regular check.</summary>
    public bool forceUpdate;

    TerrainWarMaskRenderer.Revealer? _revealer;
    float _time;

    protected override void OnEnable()
    {
        _revealer = TerrainWarMaskRenderer.CreateRevealer(transform.position, duration > 0 ? 0 : radius);
        _time = 0;
        if (forceUpdate) TerrainWarMaskRenderer.Instance?.ForceUpdate();
    }

    protected override void OnUpdate()
    {
        if (_revealer is null) return;
        _revealer.Translation = transform.position;
        _revealer.Radius = radius * Grow(ref _time, duration);
    }

    protected override void OnDisable()
    {
        TerrainWarMaskRenderer.RemoveRevealer(_revealer);
        _revealer = null;
    }

    /// <summary>Advances the time by a frame. Returns the revealer's current size as a fraction of its full size.</summary>
    internal static float Grow(ref float time, float duration)
    {
        if (!(duration > 0)) return 1;
        time = Maths.Min(time + Time.deltaTime, duration);
        return time / duration;
    }
}

/// <summary>Lifts the fog in a rectangle around its object.</summary>
[Stored]
public sealed partial class TerrainWarMaskRectRevealer : Engine.Behaviour
{
    /// <summary>Size along x and z.</summary>
    public Vector2 size;
    /// <summary>Seconds until the rectangle has its full size; 0 for immediately.</summary>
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
        _revealer.Size = size * TerrainWarMaskRevealer.Grow(ref _time, duration);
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
    /// <summary>The burnt land to heal. If it isn't set, the nearest renderer on this object or its parents is used.</summary>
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
