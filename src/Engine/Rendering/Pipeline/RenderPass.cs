namespace Engine;

/// <summary>
/// A step in drawing a camera. Passes run in the order of their <see cref="renderPassEvent"/>, and passes with equal values in the order
/// in which they were added.
/// </summary>
public abstract class RenderPass
{
    /// <summary>When it runs; see <see cref="RenderEvents"/>.</summary>
    public int renderPassEvent { get; set; } = RenderEvents.AFTER_OPAQUES;

    /// <summary>
    /// Bit mask of the object layers that this pass draws itself. The standard passes for opaque and transparent objects skip them.
    /// Read once, when the pass is added.
    /// </summary>
    public virtual int separateLayers => 0;

    public abstract void Execute(RenderContext context);
}

/// <summary>
/// Values for <see cref="RenderPass.renderPassEvent"/>. The engine draws shadows, opaque objects and so on between these.
/// </summary>
public static class RenderEvents
{
    public const int BEFORE_SHADOWS = 50, BEFORE_OPAQUES = 250, AFTER_OPAQUES = 300, AFTER_SKY = 400, BEFORE_TRANSPARENTS = 450,
        AFTER_TRANSPARENTS = 500, BEFORE_POST_PROCESSING = 550, AFTER_POST_PROCESSING = 600, AFTER_ALL = 1000;
}

/// <summary>Adds render passes. AddPasses is called for each camera that is drawn while the feature is active.</summary>
public abstract class RenderFeature
{
    public bool isActive { get; set; } = true;

    public abstract void AddPasses(RenderContext context);
}
