using Engine;
using Engine.Entities;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>A track whose clips find units by the ids that scripts gave them. Despite the name, the clips don't move the units.</summary>
[Stored]
public sealed partial class UnitTransformTrack : TimelineTrack;

[Stored]
public sealed partial class UnitTransformTrackClip : PlayableAsset
{
    public int EntityHash;
    public TransformTrackBehaviour.TransformData Start, End;
    public AnimationCurve Durations = AnimationCurve.Linear(0, 0, 1, 1);

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new UnitTransformTrackBehaviour(this);
}

public sealed class UnitTransformTrackBehaviour(UnitTransformTrackClip clip) : ClipBehaviour
{
    public Entity entity { get; private set; }

    /// <summary>Finds the unit again in each frame, because it may be created while the clip plays.</summary>
    protected override void Prepare(in Playable playable)
    {
        if (EventTrack.GetEntityCreatedByEventTrack is { } find) entity = find(clip.EntityHash);
    }
}
