namespace Engine;

/// <summary>
/// Order in which materials are drawn, lowest first. Values between these are allowed.
/// Above LAST_OPAQUE, objects count as transparent and are sorted from far to near.
/// </summary>
public static class Queues
{
    public const int BACKGROUND = 1000, GEOMETRY = 2000, LAST_OPAQUE = 2500, TRANSPARENT = 3000, OVERLAY = 4000;
}
