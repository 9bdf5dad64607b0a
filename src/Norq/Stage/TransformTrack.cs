using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Moves objects from one place to another.</summary>
[Stored]
public sealed partial class TransformTrack : TimelineTrack;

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

        /// <summary>What nobody wrote down counts as no rotation.</summary>
        public readonly bool IsEmpty => localScale == Vector3.zero && localPosition == Vector3.zero && rotation.normalized == Quaternion.identity;
    }

    TransformData _start = clip.Start;

    protected override void Process(in Playable playable, Object? bound)
    {
        if (bound is not Transform place) return;
        if (_start.IsEmpty) _start = new TransformData { rotation = place.rotation, localScale = place.localScale, localPosition = place.localPosition };
        float way = Maths.Clamp01(clip.Durations.Evaluate(playable.share));
        place.localScale = Vector3.Lerp(_start.localScale, clip.End.localScale, way);
        place.rotation = Quaternion.Lerp(_start.rotation.normalized, clip.End.rotation.normalized, way);
        place.localPosition = Vector3.Lerp(_start.localPosition, clip.End.localPosition, way);
        if (clip.LookAtEndPos) place.LookAt(new Vector3(clip.End.localPosition.x, place.localPosition.y, clip.End.localPosition.z));
    }
}
