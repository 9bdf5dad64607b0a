using System;
using System.Threading.Tasks;
using Engine;

namespace Norq;

/// <summary>
/// Runs one task at a time in the background, such as painting a mask. Until it is done, no other code may touch its data.
/// </summary>
sealed class BackgroundPainter
{
    Task? _painting;

    public bool isBusy => _painting is { IsCompleted: false };

    public void Start(Action paint) => _painting = Background.Run(_ => paint());

    /// <summary>Returns true once for each task that is done. Throws the task's exception if it failed.</summary>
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
