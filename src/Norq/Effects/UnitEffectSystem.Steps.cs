/*
 * Keeps effects and their nodes in step with units and scene objects, and cleans up when either is
 * gone. Each update first moves effects and nodes to their units, then links nodes to new scene
 * objects, unlinks those whose scene object has gone, ends hidden effects and finally destroys the
 * nodes of ended ones. The steps pass effects on to each other through enabled flags and
 * components. These change only when a command buffer is played back, so an effect that is linked
 * in one update can't be unlinked in the same one.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

// A unit's bones can move the nodes of an effect. Each node moves one child of the effect's scene object.
public sealed partial class UnitEffectSystem
{
    Query _units = null!, _following = null!, _unbound = null!, _bound = null!, _hidable = null!, _ended = null!;
    BeginSimulation _begin = null!;
    EndSimulation _end = null!;

    protected override void OnCreate()
    {
        _begin = World.System<BeginSimulation>();
        _end = World.System<EndSimulation>();
        // Not iterated: Follow uses this query only to test whether an emitter is still a unit
        // with all the components that it reads.
        _units = World.Query().All<LocalTransform, Unit, GPUAnimationController, GPUAnimationAttachment>().Absent<Parent>().Build();
        // Delayed effects are left out, so an effect that follows for one frame takes the unit's
        // pose after its delay, not before.
        _following = World.Query().All<UnitEffectEmitter, UnitEffectFollowUnit, UnitEffectChild, LocalTransform>()
            .Absent<Parent, EffectDelay>().Build();
        // The flag splits effects into two sets: disabled ones wait for a scene object, enabled
        // ones are linked to one.
        _unbound = World.Query().All<UnitEffectChild>().Disabled<UnitEffectBindSceneObject>().Build();
        _bound = World.Query().All<UnitEffectChild, UnitEffectBindSceneObject>().Build();
        _hidable = World.Query().All<UnitEffectEmitter, UnitEffectDestroyAfterFallback, UnitEffectBindSceneObject>()
            .Absent<EffectDelay>().Build();
        // The child buffer is a cleanup component and outlasts the destruction of its effect,
        // whereas the emitter doesn't. A buffer without an emitter therefore marks an effect that
        // has ended.
        _ended = World.Query().All<UnitEffectChild>().Absent<UnitEffectEmitter>().Build();
    }

    protected override void OnUpdate()
    {
        CommandBuffer commands = _end.CreateBuffer();
        // Completed at once because Bind reads the node transforms that this job writes.
        _following.ScheduleParallel(new Follow { entities = World.Entities, units = _units, commands = commands }).Complete();
        Bind(commands);
        Unbind(commands);
        EndHidden();
        EndNodes(commands);
    }

    struct Follow : IChunkJob
    {
        public EntityRows entities;
        public Query units;
        public CommandBuffer commands;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<UnitEffectEmitter> emitters = chunk.Read<UnitEffectEmitter>();
            ReadOnlySpan<UnitEffectFollowUnit> follows = chunk.Read<UnitEffectFollowUnit>();
            Span<LocalTransform> transforms = chunk.Write<LocalTransform>();
            foreach (int i in chunk)
            {
                // If the unit is gone, the effect and its nodes stay where they are. The follow
                // flag is also left enabled, as the line that clears it is skipped.
                if (!units.Matches(emitters[i].value)) continue;
                EntityRow unit = entities[emitters[i].value];
                transforms[i] = unit.Get<LocalTransform>();
                Matrix4x4 body = transforms[i].ToMatrix();
                foreach (ref UnitEffectChild child in chunk.Buffer<UnitEffectChild>(i))
                {
                    EntityRow part = entities[child.value];
                    if (!part.TryGet(out UnitEffectNode node)) continue;
                    Matrix4x4 matrix = node.blob.mesh == Unit.ATTACHMENT_TURRET ? TurretOf(unit, transforms[i]) : body;
                    // The right-hand matrix applies first: it takes the node into the unit's
                    // space, and the body or turret matrix then takes it into the world.
                    matrix *= GetEffectNodeLocalToObjectMatrix(unit.Get<Unit>(), unit.Get<GPUAnimationController>(), node);
                    // The node is a different entity from the effect, so parallel chunks only stay
                    // out of each other's way while no two effects share a node. The scale isn't
                    // written, which keeps the one that Create chose with regard to ignoreScale.
                    ref LocalTransform transform = ref part.Get<LocalTransform>();
                    transform.Position = matrix.GetPosition();
                    transform.Rotation = matrix.rotation;
                }
                if (follows[i].always == 0) commands.SetEnabled<UnitEffectFollowUnit>(chunk.Entities[i], false);
            }
        }

        /// <summary>Returns the matrix of the turret, rotated about its joint, or about the unit's origin if it has no joint.</summary>
        static Matrix4x4 TurretOf(EntityRow unit, in LocalTransform transform)
        {
            Quaternion rotation = unit.Get<GPUAnimationAttachment>().rotation;
            UnitAnimatorBlob clips = unit.Get<Unit>().animation.Value;
            if (!clips.TryGetMeshRootBone(Unit.ATTACHMENT_TURRET, out int root))
                return new LocalTransform(transform.Position, rotation, transform.Scale).ToMatrix();
            Vector3 joint = clips.GetMatrix(root, unit.Get<GPUAnimationController>().GetFrame()).GetPosition();
            // Moves the joint to the origin, rotates there and puts it back at its place in the
            // world. For a unit at the origin with scale 1, a joint at (0, 2, 1) and a half turn
            // about y, a node at (0, 2, 2) goes to (0, 2, 0); turning about the unit's origin
            // would give (0, 2, -2).
            return new LocalTransform(transform.TransformPoint(joint), rotation, transform.Scale).ToMatrix() * Matrix4x4.Translate(-joint);
        }
    }

    /// <summary>Links the nodes of effects to new scene objects: node i moves child i of its effect's scene object.</summary>
    void Bind(CommandBuffer commands)
    {
        foreach (Chunk chunk in _unbound)
            foreach (int i in chunk)
            {
                // An effect without a scene object stays unbound and is tried again in the next
                // update.
                if (!EffectSystem.TryGetInstanceSceneObject(World, chunk.Entities[i], out SceneObject? instance)) continue;
                Buffer<UnitEffectChild> nodes = chunk.Buffer<UnitEffectChild>(i);
                // Surplus nodes or children are ignored: with three nodes and two children, the
                // third node moves nothing.
                for (int k = 0; k < Math.Min(nodes.Length, instance.transform.childCount); k++)
                {
                    if (!World.TryGet(nodes[k].value, out LocalTransform transform)) continue;
                    Transform part = instance.transform.GetChild(k);
                    // The link is only added at playback, so the pose is copied by hand until
                    // then.
                    part.SetPositionAndRotation(transform.Position, transform.Rotation);
                    part.localScale = new Vector3(transform.Scale, transform.Scale, transform.Scale);
                    commands.Add(nodes[k].value, CompanionLink.To(part));
                }
                commands.SetEnabled<UnitEffectBindSceneObject>(chunk.Entities[i], true);
            }
    }

    void Unbind(CommandBuffer commands)
    {
        foreach (Chunk chunk in _bound)
            foreach (int i in chunk)
            {
                if (EffectSystem.TryGetInstanceSceneObject(World, chunk.Entities[i], out _)) continue;
                foreach (ref UnitEffectChild node in chunk.Buffer<UnitEffectChild>(i)) commands.Remove<CompanionLink>(node.value);
                // Returns the effect to the unbound set, so that Bind can link it if it gets
                // another scene object.
                commands.SetEnabled<UnitEffectBindSceneObject>(chunk.Entities[i], false);
            }
    }

    /// <summary>
    /// Ends effects that are out of view, or whose unit isn't allowed to show attack effects. Only applies to effects for which
    /// <see cref="DestroyAfterFallback"/> was called.
    /// </summary>
    void EndHidden()
    {
        if (_hidable.IsEmpty) return;
        CommandBuffer commands = _begin.CreateBuffer();
        EntityRows entities = World.Entities;
        foreach (Chunk chunk in _hidable)
        {
            ReadOnlySpan<UnitEffectEmitter> emitters = chunk.Read<UnitEffectEmitter>();
            ReadOnlySpan<Visibility> visibility = chunk.Read<Visibility>();
            foreach (int i in chunk)
            {
                // The query doesn't require Visibility. The span is empty for chunks without it,
                // and their effects count as visible.
                bool isVisible = visibility.IsEmpty || visibility[i].value;
                if (isVisible && !(entities[emitters[i].value].TryGet(out Unit.Fallback fallback) && fallback.CullAttackEffect)) continue;
                // Recorded before the destruction, because it needs the effect's entity. The nodes
                // are left to EndNodes, which finds them through the remaining buffer.
                AttackShot.HitWithoutEffect(commands, World, chunk.Entities[i]);
                commands.Destroy(chunk.Entities[i]);
            }
        }
    }

    void EndNodes(CommandBuffer commands)
    {
        foreach (Chunk chunk in _ended)
            foreach (int i in chunk)
            {
                foreach (ref UnitEffectChild node in chunk.Buffer<UnitEffectChild>(i)) commands.Destroy(node.value);
                // Without this, the same buffer would match again in the next update and its nodes
                // would be destroyed twice.
                commands.Remove<UnitEffectChild>(chunk.Entities[i]);
            }
    }
}
