using System;
using Engine;

namespace Norq;

/// <summary>
/// The way of a mask from a change to the screen: now and then its owner looks what changed, that is painted in the background,
/// then shown and blended in.
/// </summary>
/// <param name="look">
/// Says how to paint what changed, null when nothing did. What the painting works on is left alone until it is shown.
/// </param>
/// <param name="show">Takes the result.</param>
sealed class MaskPainting(Func<Action?> look, Action show)
{
    readonly BackgroundPainter _painter = new();
    float _wait;

    /// <summary>How far the newest mask has taken the place of the last one, up to 1.</summary>
    public float blend { get; private set; }

    /// <summary>The next frame looks.</summary>
    public void Hurry() => _wait = 0;

    /// <summary>Once a frame.</summary>
    /// <param name="pause">Seconds from one look to the next. Blending takes no longer than that.</param>
    public void Advance(float pause, float blendTime)
    {
        if (_painter.isBusy) return;
        if (_painter.TryTake())
        {
            show();
            blend = 0;
            return;
        }
        _wait -= Time.deltaTime;
        if (_wait < 0)
        {
            _wait = pause;
            if (look() is { } paint)
            {
                _painter.Start(paint);
                return;
            }
        }
        float time = MathF.Min(blendTime, pause);
        blend = time > 0 ? Maths.Clamp01(blend + Time.deltaTime / time) : 1;
    }

    /// <summary>Waits for the painter, whose result nobody sees.</summary>
    public void Stop() => _painter.Stop();
}
