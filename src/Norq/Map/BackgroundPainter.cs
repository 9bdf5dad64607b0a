using System;
using System.Threading.Tasks;
using Engine;

namespace Norq;

/// <summary>Paints one picture after the other in the background. Meanwhile nobody else touches what it works on.</summary>
sealed class BackgroundPainter
{
    Task? _picture;

    public bool isBusy => _picture is { IsCompleted: false };

    public void Start(Action paint) => _picture = Background.Run(_ => paint());

    /// <summary>True once for each picture that is done; throws what went wrong with it.</summary>
    public bool TryTake()
    {
        if (_picture is not { IsCompleted: true } picture) return false;
        _picture = null;
        picture.GetAwaiter().GetResult();
        return true;
    }

    /// <summary>Waits for the present one, which nobody sees.</summary>
    public void Stop()
    {
        if (_picture is { } picture) Task.WaitAny(picture);
        _picture = null;
    }
}
