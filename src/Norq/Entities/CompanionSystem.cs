using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A scene object that goes where its entity goes. Its transform is read once; scale is its own.</summary>
public sealed class CompanionLink : IManagedComponent
{
    static readonly ConditionalWeakTable<Transform, CompanionLink> s_links = [];

    public required Transform transform;

    /// <summary>Always the same for a transform, so that scene objects which come and go leave no garbage.</summary>
    public static CompanionLink To(Transform transform) =>
        s_links.GetValue(transform, static transform => new CompanionLink { transform = transform });
}

/// <summary>Beside a link: the scene object may end with the entity.</summary>
public struct CompanionLifetime : IComponent, ICleanup
{
    public bool value;
}

/// <summary>Takes scene objects along with their entities.</summary>
[After<TransformGroup>]
public sealed class CompanionSystem : GameSystem
{
    /// <summary>On who is followed: the place of the transform.</summary>
    struct Companion : IComponent, ICleanup
    {
        public Handle<Companion> handle;
    }

    readonly HandlePool<Companion> _handles = new();
    /// <summary>By slot; null where none is in use.</summary>
    readonly List<Transform> _transforms = [];
    Query _new = null!, _left = null!, _ended = null!, _neverLinked = null!, _roots = null!, _children = null!;

    protected override void OnCreate()
    {
        _new = World.Query().All<CompanionLink>().Absent<Companion>().Build();
        _left = World.Query().All<Companion>().Absent<CompanionLink, CompanionLifetime>().Build();
        _ended = World.Query().All<Companion, CompanionLifetime>().Absent<CompanionLink>().Build();
        _neverLinked = World.Query().All<CompanionLifetime>().Absent<Companion, CompanionLink>().Build();
        _roots = World.Query().All<Companion, LocalTransform>().Absent<Parent>().Build();
        _children = World.Query().All<Companion, LocalToWorld, Parent>().Build();
    }

    protected override void OnUpdate()
    {
        foreach (Entity entity in _new.OneByOne()) Follow(entity);
        foreach (Entity entity in _left.OneByOne()) Leave(entity, isEnd: false);
        foreach (Entity entity in _ended.OneByOne())
        {
            Leave(entity, World.Get<CompanionLifetime>(entity).value);
            World.Remove<CompanionLifetime>(entity);
        }
        foreach (Entity entity in _neverLinked.OneByOne())
            if (!World.Everything.Matches(entity)) World.Remove<CompanionLifetime>(entity); // it ended before it was seen here
        if (_transforms.Count == 0) return;

        var poses = new NativeArray<Pose>(_transforms.Count, Allocator.Temporary);
        JobHandle roots = _roots.ScheduleParallel(new ReadPoses { poses = poses });
        JobHandle children = _children.ScheduleParallel(new ReadPlaces { poses = poses });
        JobHandle.Combine(roots, children).Complete();
        Pose.Write(poses, CollectionsMarshal.AsSpan(_transforms));
    }

    void Follow(Entity entity)
    {
        Handle<Companion> handle = _handles.Create();
        while (_transforms.Count <= handle.Index) _transforms.Add(null!);
        _transforms[handle.Index] = World.Get<CompanionLink>(entity).transform;
        World.Add(entity, new Companion { handle = handle });
    }

    void Leave(Entity entity, bool isEnd)
    {
        Handle<Companion> handle = World.Get<Companion>(entity).handle;
        if (_handles.Free(handle))
        {
            if (isEnd && _transforms[handle.Index] != null) Engine.Object.Destroy(_transforms[handle.Index].sceneObject);
            _transforms[handle.Index] = null!;
        }
        World.Remove<Companion>(entity);
    }

    struct ReadPoses : IChunkJob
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

    struct ReadPlaces : IChunkJob
    {
        public NativeArray<Pose> poses;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Companion> companions = chunk.Read<Companion>();
            ReadOnlySpan<LocalToWorld> places = chunk.Read<LocalToWorld>();
            foreach (int i in chunk)
                poses[companions[i].handle.Index] = new Pose { position = places[i].Position, rotation = places[i].Rotation };
        }
    }
}
