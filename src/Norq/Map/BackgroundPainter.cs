using System;
using System.Threading.Tasks;
using Engine;

namespace Norq;

/// <summary>Paints images in the background, one at a time. Until one is done, no other code may touch the data that it uses.</summary>
sealed class BackgroundPainter
{
    Task? _painting;

    public bool isBusy => _painting is { IsCompleted: false };

    public void Start(Action paint) => _painting = Background.Run(_ => paint());

    /// <summary>Returns true once for each image that is done. Throws the exception with which the painting failed.</summary>
    public bool TryTake()
    {
        if (_painting is not { IsCompleted: true } painting) return false;
        _painting = null;
        painting.GetAwaiter().GetResult();
        return true;
    }

    /// <summary>Waits for the current image, and discards it.</summary>
    public void Stop()
    {
        if (_painting is { } painting) Task.WaitAny(painting);
        _painting = null;
    }
}
