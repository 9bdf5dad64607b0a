using System;
using Engine;
using Engine.Entities;
using Engine.Playables;
using Engine.Timeline;
using Rig;

namespace Norq;

/// <summary>A timeline track whose clips make virtual cameras follow and look at units.</summary>
[Stored]
public sealed partial class BindEntityTrack : TimelineTrack
{
    /// <summary>Returns the unit that timelines refer to by the given id. Set by scripts.</summary>
    public static Func<int, Entity>? GetEntityCreatedByEventTrack { get; set; }

    protected override ClipBehaviour CreateMixer(PlayableGraph graph) => new BindEntityTrackBehaviour(null, null);
}

[Stored]
public partial class BindEntityTrackClip : PlayableAsset
{
    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new BindEntityTrackBehaviour(this, null);

    /// <param name="camera">The clip's camera, resolved for this playback.</param>
    public virtual void Call(VirtualCamera? camera) { }
}

[Stored]
public sealed partial class RigBindEntityTrackClip : BindEntityTrackClip
{
    public ExposedReference VirtualCamera;
    /// <summary>Ids of units; 0 keeps the camera's current target.</summary>
    public int FollowEntity, LookAtEntity;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) =>
        new BindEntityTrackBehaviour(this, graph.Resolve<VirtualCamera>(VirtualCamera));

    public override void Call(VirtualCamera? camera)
    {
        if (BindEntityTrack.GetEntityCreatedByEventTrack is not { } find || camera == null) return;
        if (Find(find, FollowEntity) is { } followed) camera.follow = followed;
        if (Find(find, LookAtEntity) is { } seen) camera.lookAt = seen;
    }

    static Transform? Find(Func<int, Entity> find, int id) =>
        id != 0 && find(id) is var entity && entity != Entity.Null
        && Gameplay.UnitGroup?.GetTransform(entity) is { isDestroyed: false } place ? place : null;
}

/// <summary>
/// The behaviour of both the clips and the mixer of a <see cref="BindEntityTrack"/>. When the timeline passes the start of a clip, the
/// mixer calls <see cref="BindEntityTrackClip.Call"/>.
/// </summary>
public sealed class BindEntityTrackBehaviour(BindEntityTrackClip? clip, VirtualCamera? camera) : CrossingBehaviour
{
    protected override void Process(in Playable playable, Engine.Object? bound)
    {
        for (int i = 0; i < playable.inputCount; i++)
        {
            Playable input = playable.GetInput(i);
            if (input.behaviour is BindEntityTrackBehaviour passed && passed.Crosses(playable, input.start)) passed.Call();
        }
    }

    void Call() => clip?.Call(camera);
}
