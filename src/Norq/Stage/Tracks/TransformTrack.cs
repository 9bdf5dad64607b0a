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
        if (bound is Transform transform && template is Transform original) SceneObjectPool.CopyLocalPose(transform, original);
    }
}

[Stored]
public sealed partial class TransformTrackClip : PlayableAsset, IStoredHooks
{
    /// <summary>The pose from which the object moves. If this is empty, the object moves from its current pose.</summary>
    public TransformTrackBehaviour.TransformData Start;
    public TransformTrackBehaviour.TransformData End;
    /// <summary>Maps the progress of the clip, from 0 to 1, to the progress of the movement.</summary>
    public AnimationCurve Durations = AnimationCurve.Linear(0, 0, 1, 1);
    /// <summary>Whether the object turns horizontally towards its destination while it moves.</summary>
    public bool LookAtEndPos;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new TransformTrackBehaviour(this);

    void IStoredHooks.BeforeSource() => Start = End = TransformTrackBehaviour.TransformData.OWN;
}

public sealed partial class TransformTrackBehaviour(TransformTrackClip clip) : ClipBehaviour
{
    [Stored]
    public partial struct TransformData
    {
        /// <summary>Rotation in world space.</summary>
        public Quaternion rotation;
        public Vector3 localScale, localPosition;

        /// <summary>The values of fields that authors leave out: NaN, so that <see cref="Or"/> can recognise and replace them.</summary>
        public static readonly TransformData OWN = new()
        {
            rotation = new Quaternion(float.NaN, 0, 0, 0), localScale = new Vector3(float.NaN, 0, 0), localPosition = new Vector3(float.NaN, 0, 0),
        };

        public readonly bool IsEmpty => localScale == Vector3.zero && localPosition == Vector3.zero && rotation.normalized == Quaternion.identity;

        internal static TransformData Of(Transform transform) =>
            new() { rotation = transform.rotation, localScale = transform.localScale, localPosition = transform.localPosition };

        /// <summary>Replaces omitted fields by those of <paramref name="own"/>. An all-zero rotation becomes the identity.</summary>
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
        if (bound is not Transform transform) return;
        if (!_hasBegun)
        {
            var own = TransformData.Of(transform);
            _start = clip.Start.IsEmpty ? own : clip.Start.Or(own);
            _end = clip.End.Or(_start);
            if (clip.LookAtEndPos && float.IsNaN(clip.End.rotation.x))
            {
                transform.localPosition = _start.localPosition;
                LookAhead(transform);
                _end.rotation = transform.rotation;
            }
            _hasBegun = true;
        }
        float progress = Maths.Clamp01(clip.Durations.Evaluate(playable.progress));
        transform.localScale = Vector3.Lerp(_start.localScale, _end.localScale, progress);
        transform.rotation = Quaternion.Lerp(_start.rotation, _end.rotation, progress);
        transform.localPosition = Vector3.Lerp(_start.localPosition, _end.localPosition, progress);
        if (clip.LookAtEndPos) LookAhead(transform);
    }

    /// <summary>Rotates the object horizontally towards its destination. If it is already there, it keeps its rotation.</summary>
    void LookAhead(Transform transform)
    {
        var goal = new Vector3(_end.localPosition.x, transform.localPosition.y, _end.localPosition.z);
        if (goal != transform.localPosition) transform.LookAt(transform.parent == null ? goal : transform.parent.TransformPoint(goal));
    }
}
