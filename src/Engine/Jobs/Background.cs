using System;
using System.Collections.Generic;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// Runs work that may take longer than a frame, on the thread pool. Data that may change meanwhile must be copied or synchronised.
/// </summary>
public static class Background
{
    static readonly List<Task> s_running = [];
    static CancellationTokenSource s_reset = new();

    /// <summary>Starts the work. Main thread only.</summary>
    /// <param name="work">Long work should check the token regularly: it is cancelled when the engine resets.</param>
    public static Task<T> Run<T>(Func<CancellationToken, T> work)
    {
        CancellationToken token = s_reset.Token;
        var task = Task.Run(() => work(token), CancellationToken.None);
        s_running.RemoveAll(static running => running.IsCompleted);
        s_running.Add(task);
        return task;
    }

    public static Task Run(Action<CancellationToken> work) => Run(token =>
    {
        work(token);
        return true;
    });

    /// <summary>Cancels all work and waits for its end, because the engine then frees memory that the work may use.</summary>
    internal static void Reset()
    {
        s_reset.Cancel();
        foreach (Task task in s_running) ((IAsyncResult)task).AsyncWaitHandle.WaitOne();
        s_running.Clear();
        s_reset = new CancellationTokenSource();
    }
}
