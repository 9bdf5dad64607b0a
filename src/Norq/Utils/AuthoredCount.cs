using Engine;

namespace Norq.Utils;

/// <summary>How many of something authors ask for. One digit too many would take all memory, or minutes.</summary>
public static class AuthoredCount
{
    public const int MOST = 10_000;

    /// <param name="owner">Whom the log names when he asks for more.</param>
    public static int Limit(int count, Component owner)
    {
        if (count <= MOST) return count;
        Log.Warning(owner.GetType().Name, $"{owner.name} asks for {count} at once: {MOST} is the most");
        return MOST;
    }
}
