using System;

namespace Engine.Entities;

/// <summary>Makes the world matrices. What needs those of this frame runs after it.</summary>
[InGroup<SimulationGroup>]
public sealed class TransformGroup : SystemGroup;

/// <summary>Sets <see cref="LocalToWorld"/> from the poses of the entity and of those above it.</summary>
[InGroup<TransformGroup>]
public sealed class LocalToWorldSystem : GameSystem
{
    Query _roots = null!, _children = null!;

    protected override void OnCreate()
    {
        _roots = World.Query().All<LocalTransform, LocalToWorld>().Absent<Parent>().Build();
        _children = World.Query().All<LocalTransform, LocalToWorld, Parent>().Build();
    }

    protected override void OnUpdate()
    {
        // Both read poses only, and write the matrices of different entities.
        JobHandle roots = _roots.ScheduleParallel(new Place());
        JobHandle children = _children.ScheduleParallel(new PlaceBelow { entities = World.Entities });
        Dependency = JobHandle.Combine(roots, children);
    }

    struct Place : IChunkJob
    {
        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
            Span<LocalToWorld> matrices = chunk.Write<LocalToWorld>();
            foreach (int i in chunk) matrices[i].Value = poses[i].ToMatrix();
        }
    }

    struct PlaceBelow : IChunkJob
    {
        /// <summary>Entities that are their own ancestors must not hang the frame.</summary>
        const int MAX_DEPTH = 64;

        public EntityRows entities;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<LocalTransform> own = chunk.Read<LocalTransform>();
            ReadOnlySpan<Parent> above = chunk.Read<Parent>();
            Span<LocalToWorld> matrices = chunk.Write<LocalToWorld>();
            foreach (int i in chunk)
            {
                Matrix4x4 matrix = own[i].ToMatrix();
                Parent parent = above[i];
                bool isLost = false;
                for (int depth = 0; depth < MAX_DEPTH; depth++)
                {
                    EntityRow other = entities[parent.Value];
                    if (!other.TryGet(out LocalTransform pose))
                    {
                        // Nobody here writes the matrices of entities without a pose.
                        if (other.TryGet(out LocalToWorld top)) matrix = top.Value * matrix;
                        else isLost = parent.Value != Entity.Null && !other.IsAlive;
                        break;
                    }
                    matrix = pose.ToMatrix() * matrix;
                    if (!other.TryGet(out parent)) break;
                }
                if (!isLost) matrices[i].Value = matrix;
            }
        }
    }
}
