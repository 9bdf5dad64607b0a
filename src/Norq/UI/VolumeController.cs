using System.Collections;
using Engine;

namespace Norq;

/// <summary>Fades the post-processing volume on the same object in and out.</summary>
[Stored, Requires(typeof(Volume))]
public sealed partial class VolumeController : Behaviour
{
    Routine? _fadeTask;

    /// <param name="duration">In seconds of real time.</param>
    public void Fade(float target, float duration = 0)
    {
        Volume volume = GetComponent<Volume>()!;
        _fadeTask?.Stop();
        if (duration > 0) _fadeTask = StartRoutine(RunFade(volume, target, duration));
        else volume.weight = target;
    }

    static IEnumerator RunFade(Volume volume, float target, float duration)
    {
        float start = volume.weight;
        for (float time = 0; time <= duration;)
        {
            volume.weight = Maths.Lerp(start, target, time / duration);
            time += Time.unscaledDeltaTime; // added after the weight was set, so that the first frame shows the start
            yield return null;
        }
        volume.weight = target;
    }
}
