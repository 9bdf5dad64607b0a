/*
 * Turns waiting requests into jobs, and corrects entities whose position is on a cell that isn't
 * free. ScheduleRequests lists the entities whose status is PENDING, then starts three jobs that
 * share the grid with obstacles and write to the entities' own components and buffers. OnUpdate
 * must have checked that a map exists and merged changed obstacles before. FindPath replaces the
 * status, so a path is searched once unless something sets it to PENDING again.
 */
using Engine;
using Engine.Entities;
using static Norq.TerrainRuntimeData;

namespace Norq;

// Processes the pending requests for paths and flow fields. Each worker thread takes one request at a time, so that long searches are
// spread over all threads.
public sealed partial class NavigationSystem
{
    Query _paths = null!, _flows = null!, _corrections = null!;

    protected override void OnCreate()
    {
        // Requires both components, so the jobs can use the buffer without checking what TryGet
        // returns.
        _paths = World.Query().All<NavPath, NavPathCorner>().Build();
        _flows = World.Query().All<NavFlowField, NavFlow>().Build();
        _corrections = World.Query().All<NavCorrection, LocalTransform>().Build();
    }

    void ScheduleRequests()
    {
        // A flat list lets the job be split by request, whatever chunks the entities are in: three
        // pending paths give the indices 0 to 2.
        var paths = new NativeList<Entity>(Allocator.Temporary);
        foreach (Chunk chunk in _paths)
            foreach (int i in chunk)
                if (chunk.Read<NavPath>()[i].status == NavStatus.PENDING) paths.Add(chunk.Entities[i]);
        var flows = new NativeList<Entity>(Allocator.Temporary);
        foreach (Chunk chunk in _flows)
            foreach (int i in chunk)
                if (chunk.Read<NavFlowField>()[i].status == NavStatus.PENDING) flows.Add(chunk.Entities[i]);
        // One slot per worker, so that no two threads use the same searcher's memory.
        NativeArray<PathSearcher> searchers = new(Worker.Count, Allocator.Temporary);
        Dependency = JobHandle.Combine([
            new FindPath { nodes = _unionNavNodes, entities = World.Entities, requesters = paths, searchers = searchers }
                .ScheduleParallel(paths.Length, 1),
            new FillFlowField { nodes = _unionNavNodes, entities = World.Entities, requesters = flows }.ScheduleParallel(flows.Length, 1),
            _corrections.ScheduleParallel(new Correct { nodes = _unionNavNodes, deltaTime = DeltaTime }),
        ]);
    }

    struct FindPath : IParallelJob
    {
        public NativeNavMesh nodes;
        public EntityRows entities;
        public NativeList<Entity> requesters;
        /// <summary>
        /// Indexed by worker. Each worker creates a searcher for its first path, and reuses the searcher's memory for further ones.
        /// </summary>
        public NativeArray<PathSearcher> searchers;

        public readonly void Execute(int index)
        {
            EntityRow requester = entities[requesters[index]];
            ref NavPath path = ref requester.Get<NavPath>();
            requester.TryGet(out Buffer<NavPathCorner> corners);
            corners.Clear();
            PathSearcher searcher = searchers[Worker.Index].IsCreated ? searchers[Worker.Index] : new PathSearcher(nodes);
            path.status = searcher.Resolve(path.source, path.destination, path.straighten);
            // PathSearcher is a struct that creates its collections on first use. Unless the
            // changed copy is stored, the worker's next path would create them again.
            searchers[Worker.Index] = searcher;
            // Resolve can fail before it clears its corners, which then still belong to this
            // worker's previous path. They must not reach the entity's buffer.
            if (path.status == NavStatus.INVALID) return;
            foreach (Vector2 corner in searcher.corners) corners.Add(corner);
        }
    }

    struct FillFlowField : IParallelJob
    {
        public NativeNavMesh nodes;
        public EntityRows entities;
        public NativeList<Entity> requesters;

        public readonly void Execute(int index)
        {
            EntityRow requester = entities[requesters[index]];
            ref NavFlowField field = ref requester.Get<NavFlowField>();
            requester.TryGet(out Buffer<NavFlow> flows);
            flows.Clear();
            // Set first, so that the early return below reports failure with an empty buffer. A
            // dimension of 3 gives 9 entries, 0 is INVALID.
            field.status = NavStatus.INVALID;
            if (field.dim < 1 || field.dim > FlowSearcher.MAX_DIMENSION || !nodes.TryGetCoords(field.center, out Vector2Int center)) return;
            flows.Resize(field.dim * field.dim);
            field.status = FlowSearcher.Resolve(nodes, center, field.dim, flows.AsSpan());
        }
    }

    struct Correct : IChunkJob
    {
        public NativeNavMesh nodes;
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            System.Span<NavCorrection> corrections = chunk.Write<NavCorrection>();
            System.Span<LocalTransform> poses = chunk.Write<LocalTransform>();
            foreach (int i in chunk)
            {
                ref Vector3 position = ref poses[i].Position;
                ref Vector3 free = ref corrections[i].translation;
                float step = corrections[i].speed * deltaTime;
                var alongX = new Vector3(free.x + Max(position.x - free.x, step), position.y, free.z);
                var alongZ = new Vector3(free.x, position.y, free.z + Max(position.z - free.z, step));
                // A free position becomes the new fallback. Otherwise the fallback changed only in
                // x is tried, then only in z, both at the current height. If neither is free, the
                // entity returns to the fallback, including its height.
                if (IsFree(position)) free = position;
                else if (IsFree(alongX)) position = free = alongX;
                else if (IsFree(alongZ)) position = free = alongZ;
                else position = free;
            }
        }

        /// <summary>
        /// Positions outside the map aren't free. The cell must be exactly NONE, whereas
        /// PathSearcher refuses only OBSTACLE on the map.
        /// </summary>
        readonly bool IsFree(Vector3 position) =>
            nodes.TryGetNavNode(new Vector2(position.x, position.z), out NavNode node) && node == NavNode.NONE;

        /// <summary>Returns the larger value. Unlike <see cref="System.MathF.Max"/>, returns the step if the offset is NaN.</summary>
        static float Max(float offset, float step) => offset > step ? offset : step;
    }
}
