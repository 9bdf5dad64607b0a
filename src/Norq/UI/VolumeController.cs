using System.Collections;
using Engine;

namespace Norq;

/// <summary>Fades the post-processing of the volume beside it in and out.</summary>
[Stored, Requires(typeof(Volume))]
public sealed partial class VolumeController : Behaviour
{
    Volume _volume = null!;
    Routine? _fadeTask;

    protected override void OnCreate() => _volume = GetComponent<Volume>()!;

    /// <param name="duration">In seconds of real time.</param>
    public void Fade(float target, float duration = 0)
    {
        _fadeTask?.Stop();
        if (duration > 0) _fadeTask = StartRoutine(RunFade(target, duration));
        else _volume.weight = target;
    }

    IEnumerator RunFade(float target, float duration)
    {
        float start = _volume.weight;
        for (float time = 0; time <= duration;)
        {
            _volume.weight = Maths.Lerp(start, target, time / duration);
            time += Time.unscaledDeltaTime; // of the frame that has just seen it
            yield return null;
        }
        _volume.weight = target;
    }
}
