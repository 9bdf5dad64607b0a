using System;

namespace Engine.Entities;

/// <summary>Calculates the world matrices. Systems that need this frame's matrices must run after this group.</summary>
[InGroup<SimulationGroup>]
public sealed class TransformGroup : SystemGroup;

/// <summary>Calculates <see cref="LocalToWorld"/> from the transforms of an entity and its ancestors.</summary>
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
        // These jobs can run at the same time: both only read transforms, and they write the matrices of different entities.
        JobHandle roots = _roots.ScheduleParallel(new UpdateRoots());
        JobHandle children = _children.ScheduleParallel(new UpdateChildren { entities = World.Entities });
        Dependency = JobHandle.Combine(roots, children);
    }

    struct UpdateRoots : IChunkJob
    {
        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
            Span<LocalToWorld> matrices = chunk.Write<LocalToWorld>();
            foreach (int i in chunk) matrices[i].Value = poses[i].ToMatrix();
        }
    }

    struct UpdateChildren : IChunkJob
    {
        /// <summary>Limits the loop if an entity is its own ancestor.</summary>
        const int MAX_DEPTH = 64;

        public EntityRows entities;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<LocalTransform> own = chunk.Read<LocalTransform>();
            ReadOnlySpan<Parent> parents = chunk.Read<Parent>();
            Span<LocalToWorld> matrices = chunk.Write<LocalToWorld>();
            foreach (int i in chunk)
            {
                Matrix4x4 matrix = own[i].ToMatrix();
                Parent parent = parents[i];
                bool isParentDestroyed = false;
                for (int depth = 0; depth < MAX_DEPTH; depth++)
                {
                    EntityRow other = entities[parent.Value];
                    if (!other.TryGet(out LocalTransform pose))
                    {
                        // This ancestor has no LocalTransform. Its matrix can be read safely, because the jobs of this system only write
                        // matrices of entities with a LocalTransform.
                        if (other.TryGet(out LocalToWorld parentMatrix)) matrix = parentMatrix.Value * matrix;
                        else isParentDestroyed = parent.Value != Entity.Null && !other.IsAlive;
                        break;
                    }
                    matrix = pose.ToMatrix() * matrix;
                    if (!other.TryGet(out parent)) break;
                }
                if (!isParentDestroyed) matrices[i].Value = matrix;
            }
        }
    }
}
