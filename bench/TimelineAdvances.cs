/*
 * Applies the same ramp of scale, rotation and position to 600 transforms in two ways and times
 * both. Each benchmark has its own setup: Calls needs only the objects, while Timelines also
 * builds one timeline asset that 100 directors share, each bound to six objects of its own. Both
 * step by 0.016 s per call, and the five one-second clips repeat, so neither side runs out of
 * work.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq.Bench;

/// <summary>
/// 100 timelines that move 600 objects, compared with a loop that moves them in the same way. Target: at most 1.6 times as long.
/// </summary>
public class TimelineAdvances
{
    const int TIMELINES = 100, TRACKS = 6, CLIPS = 5;

    static readonly TransformTrackBehaviour.TransformData s_start = new() { localScale = Vector3.one, rotation = Quaternion.identity },
        s_end = new() { localScale = new Vector3(2, 2, 2), rotation = Quaternion.Euler(0, 90, 0), localPosition = new Vector3(1, 0, 0) };

    readonly Transform[] _objects = new Transform[TIMELINES * TRACKS];
    readonly AnimationCurve _curve = AnimationCurve.Linear(0, 0, 1, 1);
    double _time;

    [GlobalSetup(Target = nameof(Calls))]
    public void SetUpObjects()
    {
        for (int i = 0; i < _objects.Length; i++) _objects[i] = new SceneObject("moved").transform;
    }

    [GlobalSetup(Target = nameof(Timelines))]
    public void SetUpTimelines()
    {
        SetUpObjects();
        var timeline = new TimelineAsset { tracks = new TimelineTrack[TRACKS] };
        for (int t = 0; t < TRACKS; t++)
        {
            timeline.tracks[t] = new TransformTrack { clips = new TimelineClip[CLIPS] };
            for (int c = 0; c < CLIPS; c++)
            {
                var asset = new TransformTrackClip { Start = s_start, End = s_end };
                timeline.tracks[t].clips[c] = new TimelineClip { start = c, duration = 1, asset = asset };
            }
        }
        for (int i = 0; i < TIMELINES; i++)
        {
            var director = new SceneObject("director").AddComponent<PlayableDirector>();
            (director.playableAsset, director.extrapolationMode) = (timeline, DirectorWrapMode.Loop);
            // Gives each director its own run of six objects, so no two write to the same
            // transform: track 3 of director 2 moves object 2 * 6 + 3 = 15.
            for (int t = 0; t < TRACKS; t++) director.SetGenericBinding(timeline.tracks[t], _objects[i * TRACKS + t]);
            director.Play();
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Reset();

    [Benchmark(Baseline = true)]
    public void Calls()
    {
        // Wrapping at 5 s keeps the value small, so the cast to float below stays precise. The
        // remainder of 1 is then the place within a clip: 3.25 s gives 0.25, thus scale 1.25 and x
        // 0.25.
        _time = (_time + 0.016) % CLIPS;
        foreach (Transform moved in _objects)
        {
            float fraction = Maths.Clamp01(_curve.Evaluate((float)(_time % 1)));
            moved.localScale = Vector3.Lerp(s_start.localScale, s_end.localScale, fraction);
            moved.rotation = Quaternion.Lerp(s_start.rotation, s_end.rotation, fraction);
            moved.localPosition = Vector3.Lerp(s_start.localPosition, s_end.localPosition, fraction);
        }
    }

    [Benchmark]
    public void Timelines()
    {
        Time.StartFrame(0.016f);
        PlayableDirector.AdvanceAll();
    }
}
