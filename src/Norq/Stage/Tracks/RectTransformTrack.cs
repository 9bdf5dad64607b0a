using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Moves rectangles from one place and form to another.</summary>
[Stored]
public sealed partial class RectTransformTrack : TimelineTrack
{
    protected override Type target => typeof(RectTransform);
}

[Stored]
public partial struct RectTransformData
{
    public Vector2 sizeDelta, anchorMax, anchorMin, pivot;
    /// <summary>In the world.</summary>
    public Quaternion rotation;
    public Vector3 localScale;
    public Vector2 anchoredPosistion;

    public readonly bool IsEmpty => localScale == Vector3.zero && anchoredPosistion == Vector2.zero;

    public static RectTransformData Of(RectTransform place) => new()
    {
        sizeDelta = place.sizeDelta, anchorMax = place.anchorMax, anchorMin = place.anchorMin, pivot = place.pivot,
        rotation = place.rotation, localScale = place.localScale, anchoredPosistion = place.anchoredPosition,
    };
}

[Stored]
public sealed partial class RectTransformTrackClip : PlayableAsset
{
    /// <summary>An empty one is where the rectangle is when the clip begins.</summary>
    public RectTransformData BeginRect;
    public RectTransformData EndRect;
    /// <summary>How far the way is at each part of the clip.</summary>
    public AnimationCurve Durations = AnimationCurve.Linear(0, 0, 1, 1);

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new RectTransformTrackBehaviour(this);
}

public sealed class RectTransformTrackBehaviour(RectTransformTrackClip clip) : ClipBehaviour
{
    RectTransformData _begin = clip.BeginRect;
    bool _hasBegun;

    protected override void Process(in Playable playable, Object? bound)
    {
        if (bound is not RectTransform place) return;
        if (!_hasBegun && _begin.IsEmpty) _begin = RectTransformData.Of(place);
        _hasBegun = true;
        float way = Maths.Clamp01(clip.Durations.Evaluate(playable.share));
        RectTransformData end = clip.EndRect;
        place.sizeDelta = Vector2.Lerp(_begin.sizeDelta, end.sizeDelta, way);
        place.anchorMax = Vector2.Lerp(_begin.anchorMax, end.anchorMax, way);
        place.anchorMin = Vector2.Lerp(_begin.anchorMin, end.anchorMin, way);
        place.anchoredPosition = Vector2.Lerp(_begin.anchoredPosistion, end.anchoredPosistion, way);
        place.pivot = Vector2.Lerp(_begin.pivot, end.pivot, way);
        place.localScale = Vector3.Lerp(_begin.localScale, end.localScale, way);
        place.rotation = Quaternion.Lerp(_begin.rotation.normalized, end.rotation.normalized, way);
    }

    protected override void Settle(in Playable playable, Object? bound) => Process(playable, bound);
}
