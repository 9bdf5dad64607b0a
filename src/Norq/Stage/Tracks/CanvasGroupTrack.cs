using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Fades canvas groups.</summary>
[Stored]
public sealed partial class CanvasGroupTrack : TimelineTrack
{
    protected override Type target => typeof(CanvasGroup);

    protected override void PutBack(Object bound, Object template)
    {
        if (bound is CanvasGroup group && template is CanvasGroup first) group.alpha = first.alpha;
    }
}

[Stored]
public sealed partial class CanvasGroupTrackClip : PlayableAsset
{
    public int beginAlpha, endAlpha;
    /// <summary>Maps the progress of the clip, from 0 to 1, to the progress of the fade.</summary>
    public AnimationCurve durations = AnimationCurve.Linear(0, 0, 1, 1);

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new CanvasGroupTrackBehaviour(this);
}

public sealed class CanvasGroupTrackBehaviour(CanvasGroupTrackClip clip) : ClipBehaviour
{
    /// <summary>Alpha values below this limit become 0, because the canvas group would only show as a faint veil.</summary>
    const float LEAST_ALPHA = 0.1f;

    CanvasGroup? _first;
    bool _blocksRaycasts;

    protected override void Process(in Playable playable, Object? bound)
    {
        if (bound is not CanvasGroup group) return;
        float alpha = Maths.Clamp01(clip.durations.Evaluate(playable.progress)) * (clip.endAlpha - clip.beginAlpha) + clip.beginAlpha;
        group.alpha = alpha < LEAST_ALPHA ? 0 : alpha;
        if (_first is null)
        {
            _blocksRaycasts = group.blocksRaycasts;
            _first = group;
        }
    }

    protected override void OnEnd()
    {
        if (_first != null) _first.blocksRaycasts = _blocksRaycasts;
        _first = null;
    }
}
