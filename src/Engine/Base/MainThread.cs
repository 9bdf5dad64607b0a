using System;
using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Where other threads hand in what the game shall hear of.
/// It runs near the start of the next frame, in order of arrival.
/// </summary>
public static class MainThread
{
    static readonly ConcurrentQueue<Action> s_posted = new();

    /// <summary>From any thread.</summary>
    public static void Post(Action action) => s_posted.Enqueue(action);

    /// <summary>What is posted meanwhile waits for the next frame.</summary>
    internal static void RunPosted()
    {
        for (int left = s_posted.Count; left > 0 && s_posted.TryDequeue(out Action? action); left--)
        {
            try
            {
                action();
            }
            catch (Exception exception)
            {
                Log.Exception("MainThread", exception);
            }
        }
    }

    internal static void Reset() => s_posted.Clear();
}
