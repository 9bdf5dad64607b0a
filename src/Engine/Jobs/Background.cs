using System;
using System.Collections.Generic;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// Work that may outlast the frame, on the thread pool. It gets copies of what it reads, and its owner asks the task for the result.
/// Before the engine resets, it is told to stop and waited for, so that nobody frees memory under it.
/// </summary>
public static class Background
{
    static readonly List<Task> s_running = [];
    static CancellationTokenSource s_reset = new();

    /// <summary>From the main thread.</summary>
    /// <param name="work">Long work looks at the token now and then.</param>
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

    internal static void Reset()
    {
        s_reset.Cancel();
        foreach (Task task in s_running) ((IAsyncResult)task).AsyncWaitHandle.WaitOne();
        s_running.Clear();
        s_reset = new CancellationTokenSource();
    }
}
