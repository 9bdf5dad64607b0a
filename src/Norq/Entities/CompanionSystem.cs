using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Links an entity to a scene object that moves along with it but keeps its own scale. Don't assign another transform later.
/// </summary>
public sealed class CompanionLink : IManagedComponent
{
    static readonly ConditionalWeakTable<Transform, CompanionLink> s_links = [];

    public required Transform transform;

    /// <summary>Always returns the same link for a transform, so scene objects that are used repeatedly need no new allocations.</summary>
    public static CompanionLink To(Transform transform) =>
        s_links.GetValue(transform, static transform => new CompanionLink { transform = transform });
}

/// <summary>
/// Decides whether the scene object of a <see cref="CompanionLink"/> is destroyed when the link is removed or the entity is destroyed.
/// </summary>
public struct CompanionLifetime : IComponent, ICleanup
{
    public bool value;
}

/// <summary>Moves scene objects along with their entities.</summary>
[After<TransformGroup>]
public sealed class CompanionSystem : GameSystem
{
    /// <summary>Added to each linked entity: the slot in which the transform of its scene object is stored.</summary>
    struct Companion : IComponent, ICleanup
    {
        public Handle<Companion> handle;
    }

    readonly HandlePool<Companion> _handles = new();
    /// <summary>The transforms of all linked scene objects, by slot; null in free slots.</summary>
    readonly List<Transform> _transforms = [];
    Query _new = null!, _unlinked = null!, _ended = null!, _neverLinked = null!, _roots = null!, _children = null!;

    protected override void OnCreate()
    {
        _new = World.Query().All<CompanionLink>().Absent<Companion>().Build();
        _unlinked = World.Query().All<Companion>().Absent<CompanionLink, CompanionLifetime>().Build();
        _ended = World.Query().All<Companion, CompanionLifetime>().Absent<CompanionLink>().Build();
        _neverLinked = World.Query().All<CompanionLifetime>().Absent<Companion, CompanionLink>().Build();
        _roots = World.Query().All<Companion, LocalTransform>().Absent<Parent>().Build();
        _children = World.Query().All<Companion, LocalToWorld, Parent>().Build();
    }

    protected override void OnUpdate()
    {
        foreach (Entity entity in _new.OneByOne()) Link(entity);
        foreach (Entity entity in _unlinked.OneByOne()) Unlink(entity, destroysObject: false);
        foreach (Entity entity in _ended.OneByOne())
        {
            Unlink(entity, World.Get<CompanionLifetime>(entity).value);
            World.Remove<CompanionLifetime>(entity);
        }
        foreach (Entity entity in _neverLinked.OneByOne())
            if (!World.Everything.Matches(entity)) World.Remove<CompanionLifetime>(entity); // destroyed before Link was called for it
        if (_transforms.Count == 0) return;

        var poses = new NativeArray<Pose>(_transforms.Count, Allocator.Temporary);
        JobHandle roots = _roots.ScheduleParallel(new ReadLocalPoses { poses = poses });
        JobHandle children = _children.ScheduleParallel(new ReadWorldPoses { poses = poses });
        JobHandle.Combine(roots, children).Complete();
        Pose.Write(poses, CollectionsMarshal.AsSpan(_transforms));
    }

    void Link(Entity entity)
    {
        Handle<Companion> handle = _handles.Create();
        while (_transforms.Count <= handle.Index) _transforms.Add(null!);
        _transforms[handle.Index] = World.Get<CompanionLink>(entity).transform;
        World.Add(entity, new Companion { handle = handle });
    }

    void Unlink(Entity entity, bool destroysObject)
    {
        Handle<Companion> handle = World.Get<Companion>(entity).handle;
        if (_handles.Free(handle))
        {
            if (destroysObject && _transforms[handle.Index] != null) Engine.Object.Destroy(_transforms[handle.Index].sceneObject);
            _transforms[handle.Index] = null!;
        }
        World.Remove<Companion>(entity);
    }

    struct ReadLocalPoses : IChunkJob
    {
        public NativeArray<Pose> poses;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Companion> companions = chunk.Read<Companion>();
            ReadOnlySpan<LocalTransform> own = chunk.Read<LocalTransform>();
            foreach (int i in chunk)
                poses[companions[i].handle.Index] = new Pose { position = own[i].Position, rotation = own[i].Rotation };
        }
    }

    struct ReadWorldPoses : IChunkJob
    {
        public NativeArray<Pose> poses;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Companion> companions = chunk.Read<Companion>();
            ReadOnlySpan<LocalToWorld> matrices = chunk.Read<LocalToWorld>();
            foreach (int i in chunk)
                poses[companions[i].handle.Index] = new Pose { position = matrices[i].Position, rotation = matrices[i].Rotation };
        }
    }
}
