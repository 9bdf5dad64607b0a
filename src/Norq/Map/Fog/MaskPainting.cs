using System;
using Engine;

namespace Norq;

/// <summary>Updates a mask at intervals: paints changes in the background, then blends from the previous mask to the new one.</summary>
/// <param name="findChanges">
/// Returns a method that paints the changes in the background, or null if there are none.
/// The data that this method uses must not change until <paramref name="show"/> is called.
/// </param>
/// <param name="show">Called when the new mask has been painted.</param>
sealed class MaskPainting(Func<Action?> findChanges, Action show)
{
    readonly BackgroundPainter _painter = new();
    float _untilCheck;

    /// <summary>Progress of the blend from the previous mask to the newest one, from 0 to 1.</summary>
    public float blend { get; private set; }

    /// <summary>Checks for changes as soon as possible, instead of after the interval.</summary>
    public void CheckNextFrame() => _untilCheck = 0;

    /// <summary>Called once per frame. Checks for changes at intervals, and continues the blend to the newest mask.</summary>
    /// <param name="interval">Seconds between two checks for changes. Longer blend times are reduced to this value.</param>
    public void Advance(float interval, float blendTime)
    {
        if (_painter.isBusy) return;
        if (_painter.TryTake())
        {
            show();
            blend = 0;
            return;
        }
        _untilCheck -= Time.deltaTime;
        if (_untilCheck < 0)
        {
            _untilCheck = interval;
            if (findChanges() is { } paint)
            {
                _painter.Start(paint);
                return;
            }
        }
        float time = MathF.Min(blendTime, interval);
        blend = time > 0 ? Maths.Clamp01(blend + Time.deltaTime / time) : 1;
    }

    /// <summary>If a new mask is being painted in the background, waits until the mask is finished, and discards it.</summary>
    public void Stop() => _painter.Stop();
}
