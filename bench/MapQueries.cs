/*
 * Measures two map queries against simple versions of themselves. LongPaths sends 200 routes
 * through a map with random rocks, once with the flat-array search defined here, once with a
 * PathSearcher on the calling thread, and once as entities handled by the navigation system.
 * VisibleMapObjects asks the area system which objects a camera sees and compares that with
 * testing each object's bounds. Fixed seeds keep maps, routes and objects the same from run to
 * run.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;
using static Norq.TerrainRuntimeData;

namespace Norq.Bench;

/// <summary>Finding 200 long paths on a large map. Target: at most 1.1 times as long as the simple <see cref="FlatSearch"/>.</summary>
[InvocationCount(4), IterationCount(60), WarmupCount(60)]
public class LongPaths
{
    const int SIDE = 2048, COUNT = 200, REACH = 400;

    readonly (Vector2 from, Vector2 to)[] _paths = new (Vector2, Vector2)[COUNT];
    World _world = null!;
    NavigationSystem _system = null!;
    NativeNavMesh _nodes;
    Query _all = null!;
    FlatSearch _flat = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        var random = new Random(5);
        var grid = new NavMesh(new Vector2Int(SIDE, SIDE), 1);
        for (int rock = 0; rock < 6000; rock++)
        {
            int left = random.Next(SIDE - 12), low = random.Next(SIDE - 12), width = random.Next(2, 12), depth = random.Next(2, 12);
            // Fills a rectangle row by row; cells are numbered x + z * SIDE. A rock is at most 11
            // cells wide and deep and starts no further than 2,035, so it stays on the map.
            for (int i = 0; i < width * depth; i++) grid.SetNavNode(left + i % width + (low + i / width) * SIDE, NavNode.OBSTACLE);
        }
        _world = new World("bench");
        _system = _world.System<NavigationSystem>();
        _system.Init(new Vector2(SIDE, SIDE), new TerrainNavs { cell = 1, nodes = grid });
        // The grid has to be complete by now, since the rocks must be in the native nodes too.
        _nodes = grid.ToNative(Allocator.Persistent);
        _flat = new FlatSearch(grid);
        for (int i = 0; i < COUNT; i++)
        {
            Vector2 from, to;
            do
            {
                from = new Vector2(random.Next(SIDE) + 0.5f, random.Next(SIDE) + 0.5f);
                // The target is 200 to 399 cells away on both axes, so a straight line is at least
                // 283 long. Pairs with a blocked end are drawn again.
                to = from + new Vector2(random.Next(REACH / 2, REACH), random.Next(REACH / 2, REACH));
            }
            while (_system.HasObstacle(from) || _system.HasObstacle(to));
            _paths[i] = (from, to);
            // One entity per route, which AllWorkers fills with a new request in each invocation.
            _world.Create(_world.Archetype(typeof(NavPath), typeof(NavPathCorner)));
        }
        _all = _world.Query().All<NavPath>().Build();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _nodes.Dispose();
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public int FlatArrays()
    {
        int reached = 0;
        // Adds up the cells that the searches reached, not the routes found. The casts turn cell
        // centres into cell numbers.
        foreach ((Vector2 from, Vector2 to) in _paths) reached += _flat.Search((int)from.x, (int)from.y, (int)to.x, (int)to.y);
        return reached;
    }

    [Benchmark]
    public int OneWorker()
    {
        int found = 0;
        // The searcher is disposed at the end of this statement, before the job system's frame
        // ends.
        using (var searcher = new PathSearcher(_nodes))
            foreach ((Vector2 from, Vector2 to) in _paths)
                if (searcher.Resolve(from, to, straighten: false) == NavStatus.COMPLETE) found++;
        JobSystem.EndFrame();
        return found;
    }

    /// <summary>Target: at most 0.6 times as long as on one worker.</summary>
    [Benchmark]
    public void AllWorkers()
    {
        int next = 0;
        foreach (Chunk chunk in _all)
        {
            Span<NavPath> paths = chunk.Write<NavPath>();
            // Arguments are evaluated from left to right, so both ends come from the same route
            // before next moves on. The query must not match more than COUNT entities.
            foreach (int i in chunk) paths[i] = NavPath.Create(_paths[next].from, _paths[next++].to, false, false);
        }
        _system.Update();
        JobSystem.EndFrame();
    }

    /// <summary>A simple path search that keeps an array entry for each cell of the map.</summary>
    sealed class FlatSearch(NavMesh grid)
    {
        record struct Node(int Index, int X, int Y, float G, float H);

        static readonly (int x, int y)[] s_steps = [(1, 0), (0, 1), (-1, 0), (0, -1), (1, 1), (-1, 1), (-1, -1), (1, -1)];

        /// <summary>
        /// A cell counts as reached only if its stamp equals the number of the current search, so
        /// the large arrays needn't be cleared between searches.
        /// </summary>
        readonly int[] _stamps = new int[SIDE * SIDE];
        /// <summary>
        /// Holds the node from which a cell was reached, so G here is the cost at that predecessor.
        /// </summary>
        readonly Node[] _records = new Node[SIDE * SIDE];
        Node[] _heap = new Node[4096];
        int _count, _search;

        public int Search(int fromX, int fromY, int toX, int toY)
        {
            _search++;
            _count = 0;
            int reached = 1, goal = toX + toY * SIDE;
            _stamps[fromX + fromY * SIDE] = _search;
            // The start has no predecessor. Its G stays 0, and no later cost is below that, so it
            // isn't pushed again.
            _records[fromX + fromY * SIDE] = new Node { Index = -1 };
            Push(new Node(fromX + fromY * SIDE, fromX, fromY, 0, Math.Abs(fromX - toX) + Math.Abs(fromY - toY)));
            while (_count > 0 && reached < PathSearcher.MAX_PATH_SEARCH_NODES)
            {
                Node node = Pop();
                if (node.Index == goal) break;
                for (int i = 0; i < 8 && reached < PathSearcher.MAX_PATH_SEARCH_NODES; i++)
                {
                    int x = node.X + s_steps[i].x, y = node.Y + s_steps[i].y, index = x + y * SIDE;
                    // A diagonal step also needs both cells beside it to be free, so paths don't
                    // cut corners. Leaving here also protects the array accesses below from an
                    // index off the map.
                    if (IsBlocked(x, y) || i >= 4 && (IsBlocked(x, node.Y) || IsBlocked(node.X, y))) continue;
                    float g = node.G + (i < 4 ? 1 : 1.4142135f);
                    // Compares with the predecessor's cost: a cell reached from a node with G 5 is
                    // taken again only for a cost below 5.
                    if (_stamps[index] == _search && !(g < _records[index].G)) continue;
                    // Counts a cell once per search, even if it is pushed again.
                    if (_stamps[index] != _search) reached++;
                    (_stamps[index], _records[index]) = (_search, node);
                    // The estimate is the sum of both axis distances. A diagonal step towards the
                    // goal costs 1.41 but lowers it by 2, so such nodes come up early.
                    Push(new Node(index, x, y, g, Math.Abs(x - toX) + Math.Abs(y - toY)));
                }
            }
            return reached;
        }

        /// <summary>
        /// The cast to uint makes negative numbers huge, so one comparison covers both ends. Eight
        /// cells share an element, and x &amp; 7 is the right bit because SIDE is a multiple of 8:
        /// cell (10, 1) is bit 2 of element 257.
        /// </summary>
        bool IsBlocked(int x, int y) => (uint)x >= SIDE || (uint)y >= SIDE || (grid.data[(x + y * SIDE) >> 3] >> (x & 7) & 1) != 0;

        void Push(Node node)
        {
            if (_count == _heap.Length) Array.Resize(ref _heap, _count * 2);
            int n = _count++;
            // The parent of slot n is n / 2, with the top at 0, so slot 5 goes up through 2 and 1.
            // Larger parents move down until the node fits.
            for (; n > 0 && node.G + node.H < _heap[n / 2].G + _heap[n / 2].H; n /= 2) _heap[n] = _heap[n / 2];
            _heap[n] = node;
        }

        /// <summary>
        /// Needs at least one node in the heap, which Search checks before the call.
        /// </summary>
        Node Pop()
        {
            Node top = _heap[0], node = _heap[--_count];
            // The loop starts by comparing slot 0 with slot 1, so the moved node must already be
            // in slot 0. With the old top still there, the loop would not get past that slot.
            _heap[0] = node;
            int n = 0;
            for (int child = 0; child < _count; child = 2 * n)
            {
                if (child + 1 < _count && _heap[child + 1].G + _heap[child + 1].H < _heap[child].G + _heap[child].H) child++;
                if (!(_heap[child].G + _heap[child].H < node.G + node.H)) break;
                _heap[n] = _heap[child];
                n = child;
            }
            _heap[n] = node;
            return top;
        }
    }
}

/// <summary>Finding which of 10,000 map objects a camera sees, compared with testing each one. Target: at most 0.4 times as long.</summary>
public class VisibleMapObjects
{
    TerrainAreaOfInterests _data = null!;
    AreaOfInterestSystem _system = null!;
    FrustumPlanes _view;

    [GlobalSetup]
    public void SetUp()
    {
        JobSystem.Start();
        var random = new Random(4);
        var maker = new Pack.AreasMaker();
        for (int i = 0; i < 10_000; i++)
        {
            var area = new RectInt(random.Next(2040), random.Next(2040), random.Next(1, 6), random.Next(1, 6));
            maker.Things.Add(new TerrainAreaOfInterests.MapObject { id = i, area = area });
        }
        _data = maker.Make("Things", 1, static (_, _) => 0, static (_, _) => 0, static (_, _) => true, static (_, _) => true);
        _system = new World("bench").System<AreaOfInterestSystem>();
        _system.Init(_data);
        // The scale flips z, because the projection looks along negative z. Only the camera's pose
        // is inverted, not the whole product.
        _view = FrustumPlanes.FromWorldToViewMatrix(Matrix4x4.Perspective(33, 1.78f, 1, 500) * Matrix4x4.Scale(new Vector3(1, 1, -1))
            * Matrix4x4.TRS(new Vector3(1000, 110, 950), Quaternion.Euler(48, 0, 0), Vector3.one).inverse);
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        // The world has no field of its own and is reached through the system.
        _system.World.Dispose();
        JobSystem.Stop();
    }

    [Benchmark(Baseline = true)]
    public int EachObject()
    {
        var visible = new NativeList<MapObjectInfo>(Allocator.Temporary);
        // Goes through the objects by reference, without copying each struct.
        foreach (ref readonly TerrainAreaOfInterests.MapObject mapObject in _data.mapObjects.AsSpan())
        {
            if (FrustumPlanes.IsOutside(_view, new Bounds(mapObject.center, mapObject.max - mapObject.min))) continue;
            visible.Add(new MapObjectInfo { id = mapObject.id, type = mapObject.type, x = mapObject.position.x, z = mapObject.position.z });
        }
        // The list uses temporary memory, so its length is read before the frame ends.
        int count = visible.Length;
        JobSystem.EndFrame();
        return count;
    }

    [Benchmark]
    public int ByTree()
    {
        var visible = new NativeList<MapObjectInfo>(Allocator.Temporary);
        // Tests the same view and the same objects as the baseline, but lets the system select
        // them.
        _system.GetMapObjectsInFrustum(_view, visible);
        int count = visible.Length;
        JobSystem.EndFrame();
        return count;
    }
}
