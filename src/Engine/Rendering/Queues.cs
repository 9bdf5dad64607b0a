namespace Engine;

/// <summary>
/// Render queues of materials. Among renderers with the same sorting order, lower queues are drawn first. Values between these are
/// allowed. Above LAST_OPAQUE, objects count as transparent, and those in the same queue are sorted from far to near.
/// </summary>
public static class Queues
{
    public const int BACKGROUND = 1000, GEOMETRY = 2000, LAST_OPAQUE = 2500, TRANSPARENT = 3000, OVERLAY = 4000;
}
