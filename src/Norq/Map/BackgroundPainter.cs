using System;
using System.Threading.Tasks;
using Engine;

namespace Norq;

/// <summary>Paints images in the background, one at a time. Until one is done, no other code may touch the data that it uses.</summary>
sealed class BackgroundPainter
{
    Task? _picture;

    public bool isBusy => _picture is { IsCompleted: false };

    public void Start(Action paint) => _picture = Background.Run(_ => paint());

    /// <summary>Returns true once for each image that is done. Throws the exception with which the painting failed.</summary>
    public bool TryTake()
    {
        if (_picture is not { IsCompleted: true } picture) return false;
        _picture = null;
        picture.GetAwaiter().GetResult();
        return true;
    }

    /// <summary>Waits for the current image, and discards it.</summary>
    public void Stop()
    {
        if (_picture is { } picture) Task.WaitAny(picture);
        _picture = null;
    }
}
