using System;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Moves objects from one place to another.</summary>
[Stored]
public sealed partial class TransformTrack : TimelineTrack
{
    protected override Type target => typeof(Transform);
}

[Stored]
public sealed partial class TransformTrackClip : PlayableAsset
{
    /// <summary>An empty one is where the object is when the clip begins.</summary>
    public TransformTrackBehaviour.TransformData Start;
    public TransformTrackBehaviour.TransformData End;
    /// <summary>How far the way is at each part of the clip.</summary>
    public AnimationCurve Durations = AnimationCurve.Linear(0, 0, 1, 1);
    /// <summary>The object looks where it goes.</summary>
    public bool LookAtEndPos;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new TransformTrackBehaviour(this);
}

public sealed partial class TransformTrackBehaviour(TransformTrackClip clip) : ClipBehaviour
{
    [Stored]
    public partial struct TransformData
    {
        /// <summary>In the world.</summary>
        public Quaternion rotation;
        public Vector3 localScale, localPosition;

        public readonly bool IsEmpty => localScale == Vector3.zero && localPosition == Vector3.zero && rotation == Quaternion.identity;
    }

    // A rotation that nobody wrote down is none.
    readonly TransformData _end = clip.End with { rotation = clip.End.rotation.normalized };
    TransformData _start = clip.Start with { rotation = clip.Start.rotation.normalized };
    bool _hasBegun;

    protected override void Process(in Playable playable, Object? bound)
    {
        if (bound is not Transform place) return;
        if (!_hasBegun && _start.IsEmpty)
        {
            _start = new TransformData
            {
                rotation = place.rotation, localScale = place.localScale, localPosition = place.localPosition,
            };
        }
        _hasBegun = true;
        float way = Maths.Clamp01(clip.Durations.Evaluate(playable.share));
        place.localScale = Vector3.Lerp(_start.localScale, _end.localScale, way);
        place.rotation = Quaternion.Lerp(_start.rotation, _end.rotation, way);
        place.localPosition = Vector3.Lerp(_start.localPosition, _end.localPosition, way);
        if (clip.LookAtEndPos) place.LookAt(new Vector3(_end.localPosition.x, place.localPosition.y, _end.localPosition.z));
    }

    protected override void Settle(in Playable playable, Object? bound) => Process(playable, bound);
}
