using System;
using System.Threading.Tasks;
using Engine;

namespace Norq;

/// <summary>
/// Runs one task at a time in the background. Until the task is done, other code must not change its input or access its output.
/// </summary>
sealed class BackgroundPainter
{
    Task? _painting;

    public bool isBusy => _painting is { IsCompleted: false };

    public void Start(Action paint) => _painting = Background.Run(_ => paint());

    /// <summary>Returns true in the first call after a task is done. Throws the task's exception if the task failed.</summary>
    public bool TryTake()
    {
        if (_painting is not { IsCompleted: true } painting) return false;
        _painting = null;
        painting.GetAwaiter().GetResult();
        return true;
    }

    /// <summary>Waits for the current task, and discards its result.</summary>
    public void Stop()
    {
        if (_painting is { } painting) Task.WaitAny(painting);
        _painting = null;
    }
}
