using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Animates the position, size, rotation and scale of rectangles.</summary>
[Stored]
public sealed partial class RectTransformTrack : TimelineTrack
{
    protected override Type target => typeof(RectTransform);

    protected override void PutBack(Object bound, Object template)
    {
        if (bound is Transform transform && template is Transform original) SceneObjectPool.CopyLocalPose(transform, original);
    }
}

[Stored]
public partial struct RectTransformData
{
    public Vector2 sizeDelta, anchorMax, anchorMin, pivot;
    /// <summary>Rotation in world space.</summary>
    public Quaternion rotation;
    public Vector3 localScale;
    public Vector2 anchoredPosistion;

    static readonly Vector2 s_own = new(float.NaN, 0);

    /// <summary>
    /// All values are missing, which is marked by NaN. Missing start values are taken from the animated rectangle, missing end values from
    /// the start.
    /// </summary>
    public static readonly RectTransformData OWN = new()
    {
        sizeDelta = s_own, anchorMax = s_own, anchorMin = s_own, pivot = s_own,
        rotation = new Quaternion(float.NaN, 0, 0, 0), localScale = new Vector3(float.NaN, 0, 0), anchoredPosistion = s_own,
    };

    public readonly bool IsEmpty => localScale == Vector3.zero && anchoredPosistion == Vector2.zero;

    public static RectTransformData Of(RectTransform rect) => new()
    {
        sizeDelta = rect.sizeDelta, anchorMax = rect.anchorMax, anchorMin = rect.anchorMin, pivot = rect.pivot,
        rotation = rect.rotation, localScale = rect.localScale, anchoredPosistion = rect.anchoredPosition,
    };

    internal readonly RectTransformData Or(in RectTransformData own) => new()
    {
        sizeDelta = Or(sizeDelta, own.sizeDelta), anchorMax = Or(anchorMax, own.anchorMax), anchorMin = Or(anchorMin, own.anchorMin),
        pivot = Or(pivot, own.pivot), rotation = float.IsNaN(rotation.x) ? own.rotation : rotation.normalized,
        localScale = float.IsNaN(localScale.x) ? own.localScale : localScale,
        anchoredPosistion = Or(anchoredPosistion, own.anchoredPosistion),
    };

    static Vector2 Or(Vector2 authored, Vector2 own) => float.IsNaN(authored.x) ? own : authored;
}

[Stored]
public sealed partial class RectTransformTrackClip : PlayableAsset, IStoredHooks
{
    /// <summary>
    /// Where the movement starts. If this is empty, the movement starts from the values that the object has when the clip first begins.
    /// </summary>
    public RectTransformData BeginRect;
    public RectTransformData EndRect;
    /// <summary>Maps the progress of the clip, from 0 to 1, to the progress of the movement.</summary>
    public AnimationCurve Durations = AnimationCurve.Linear(0, 0, 1, 1);

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new RectTransformTrackBehaviour(this);

    void IStoredHooks.BeforeSource() => BeginRect = EndRect = RectTransformData.OWN;
}

public sealed class RectTransformTrackBehaviour(RectTransformTrackClip clip) : ClipBehaviour
{
    RectTransformData _begin, _end;
    bool _hasBegun;

    protected override void Process(in Playable playable, Object? bound)
    {
        if (bound is not RectTransform rect) return;
        if (!_hasBegun)
        {
            var own = RectTransformData.Of(rect);
            _begin = clip.BeginRect.IsEmpty ? own : clip.BeginRect.Or(own);
            _end = clip.EndRect.Or(_begin);
            _hasBegun = true;
        }
        float progress = Maths.Clamp01(clip.Durations.Evaluate(playable.progress));
        rect.sizeDelta = Vector2.Lerp(_begin.sizeDelta, _end.sizeDelta, progress);
        rect.anchorMax = Vector2.Lerp(_begin.anchorMax, _end.anchorMax, progress);
        rect.anchorMin = Vector2.Lerp(_begin.anchorMin, _end.anchorMin, progress);
        rect.anchoredPosition = Vector2.Lerp(_begin.anchoredPosistion, _end.anchoredPosistion, progress);
        rect.pivot = Vector2.Lerp(_begin.pivot, _end.pivot, progress);
        rect.localScale = Vector3.Lerp(_begin.localScale, _end.localScale, progress);
        rect.rotation = Quaternion.Lerp(_begin.rotation, _end.rotation, progress);
    }
}
