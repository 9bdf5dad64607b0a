namespace Engine;

/// <summary>When a material's turn comes. Numbers between are fine; above LAST_OPAQUE things are drawn from far to near.</summary>
public static class Queues
{
    public const int BACKGROUND = 1000, GEOMETRY = 2000, LAST_OPAQUE = 2500, TRANSPARENT = 3000, OVERLAY = 4000;
}
