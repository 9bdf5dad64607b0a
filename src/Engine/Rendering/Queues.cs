namespace Engine;

/// <summary>
/// Render queues of materials; lower ones are usually drawn first. Values between these are allowed.
/// Objects above LAST_OPAQUE count as transparent: their <see cref="Renderer.sortingOrder"/> has priority over the queue.
/// </summary>
public static class Queues
{
    public const int BACKGROUND = 1000, GEOMETRY = 2000, LAST_OPAQUE = 2500, TRANSPARENT = 3000, OVERLAY = 4000;
}
