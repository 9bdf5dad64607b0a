using System;
using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Lets other threads run functions on the main thread:
/// near the start of a frame, in the order in which they were posted.
/// </summary>
public static class MainThread
{
    static readonly ConcurrentQueue<Action> s_posted = new();

    /// <summary>Can be called from any thread.</summary>
    public static void Post(Action action) => s_posted.Enqueue(action);

    /// <summary>Runs the functions posted so far. Functions that are posted during this call wait for the next frame.</summary>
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
