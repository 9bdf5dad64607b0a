namespace Engine;

/// <summary>
/// Render queues of materials; lower ones are usually drawn first. Values between these are allowed. Above LAST_OPAQUE, objects count as
/// transparent: they are sorted by <see cref="Renderer.sortingOrder"/>, then by queue, then from far to near.
/// </summary>
public static class Queues
{
    public const int BACKGROUND = 1000, GEOMETRY = 2000, LAST_OPAQUE = 2500, TRANSPARENT = 3000, OVERLAY = 4000;
}
