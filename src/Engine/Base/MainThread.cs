using System;
using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Runs functions that other threads have posted on the main thread:
/// near the start of the next frame, in the order in which they were posted.
/// </summary>
public static class MainThread
{
    static readonly ConcurrentQueue<Action> s_posted = new();

    /// <summary>Can be called from any thread.</summary>
    public static void Post(Action action) => s_posted.Enqueue(action);

    /// <summary>Runs the functions posted so far. Those that are posted meanwhile wait for the next frame.</summary>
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
