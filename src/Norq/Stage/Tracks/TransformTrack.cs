using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Animates the position, rotation and scale of objects.</summary>
[Stored]
public sealed partial class TransformTrack : TimelineTrack
{
    protected override Type target => typeof(Transform);

    protected override void PutBack(Object bound, Object template)
    {
        if (bound is Transform place && template is Transform first) SceneObjectPool.Pose(place, first);
    }
}

[Stored]
public sealed partial class TransformTrackClip : PlayableAsset, IStoredHooks
{
    /// <summary>If it is empty, the movement begins where the object is when the clip begins.</summary>
    public TransformTrackBehaviour.TransformData Start;
    public TransformTrackBehaviour.TransformData End;
    /// <summary>Progress of the movement over the progress of the clip.</summary>
    public AnimationCurve Durations = AnimationCurve.Linear(0, 0, 1, 1);
    /// <summary>Whether the object faces its direction of movement.</summary>
    public bool LookAtEndPos;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new TransformTrackBehaviour(this);

    void IStoredHooks.BeforeSource() => Start = End = TransformTrackBehaviour.TransformData.OWN;
}

public sealed partial class TransformTrackBehaviour(TransformTrackClip clip) : ClipBehaviour
{
    [Stored]
    public partial struct TransformData
    {
        /// <summary>In world space.</summary>
        public Quaternion rotation;
        public Vector3 localScale, localPosition;

        /// <summary>Initial values for authored data. NaN marks fields that are left out: there the object keeps its own value.</summary>
        public static readonly TransformData OWN = new()
        {
            rotation = new Quaternion(float.NaN, 0, 0, 0), localScale = new Vector3(float.NaN, 0, 0), localPosition = new Vector3(float.NaN, 0, 0),
        };

        public readonly bool IsEmpty => localScale == Vector3.zero && localPosition == Vector3.zero && rotation.normalized == Quaternion.identity;

        internal static TransformData Of(Transform place) =>
            new() { rotation = place.rotation, localScale = place.localScale, localPosition = place.localPosition };

        /// <summary>A rotation whose components are all 0 becomes the identity.</summary>
        internal readonly TransformData Or(in TransformData own) => new()
        {
            rotation = float.IsNaN(rotation.x) ? own.rotation : rotation.normalized,
            localScale = float.IsNaN(localScale.x) ? own.localScale : localScale,
            localPosition = float.IsNaN(localPosition.x) ? own.localPosition : localPosition,
        };
    }

    TransformData _start, _end;
    bool _hasBegun;

    protected override void Process(in Playable playable, Object? bound)
    {
        if (bound is not Transform place) return;
        if (!_hasBegun)
        {
            var own = TransformData.Of(place);
            _start = clip.Start.IsEmpty ? own : clip.Start.Or(own);
            _end = clip.End.Or(_start);
            if (clip.LookAtEndPos && float.IsNaN(clip.End.rotation.x))
            {
                place.localPosition = _start.localPosition;
                LookAhead(place);
                _end.rotation = place.rotation;
            }
            _hasBegun = true;
        }
        float way = Maths.Clamp01(clip.Durations.Evaluate(playable.share));
        place.localScale = Vector3.Lerp(_start.localScale, _end.localScale, way);
        place.rotation = Quaternion.Lerp(_start.rotation, _end.rotation, way);
        place.localPosition = Vector3.Lerp(_start.localPosition, _end.localPosition, way);
        if (clip.LookAtEndPos) LookAhead(place);
    }

    /// <summary>An object that has arrived keeps the rotation of the clip's end.</summary>
    void LookAhead(Transform place)
    {
        var goal = new Vector3(_end.localPosition.x, place.localPosition.y, _end.localPosition.z);
        if (goal != place.localPosition) place.LookAt(place.parent == null ? goal : place.parent.TransformPoint(goal));
    }
}
