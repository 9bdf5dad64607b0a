namespace Engine;

/// <summary>
/// A step of drawing a camera. Passes run in order of their event's number, and those of one number in the order in which they were added.
/// </summary>
public abstract class RenderPass
{
    /// <summary>When it runs; see <see cref="RenderEvents"/>.</summary>
    public int renderPassEvent { get; set; } = RenderEvents.AFTER_OPAQUES;

    /// <summary>
    /// A bit for each layer of scene objects that this pass draws in place of the camera's usual steps.
    /// Asked when the pass is added.
    /// </summary>
    public virtual int separateLayers => 0;

    public abstract void Execute(RenderContext context);
}

/// <summary>The engine's own steps stand between these numbers.</summary>
public static class RenderEvents
{
    public const int BEFORE_SHADOWS = 50, BEFORE_OPAQUES = 250, AFTER_OPAQUES = 300, AFTER_SKY = 400, BEFORE_TRANSPARENTS = 450,
        AFTER_TRANSPARENTS = 500, BEFORE_POST_PROCESSING = 550, AFTER_POST_PROCESSING = 600, AFTER_ALL = 1000;
}

/// <summary>
/// Adds passes. It is asked once for each camera that draws, and says by what it adds whether it has something to do there.
/// </summary>
public abstract class RenderFeature
{
    public bool isActive { get; set; } = true;

    public abstract void AddPasses(RenderContext context);
}
