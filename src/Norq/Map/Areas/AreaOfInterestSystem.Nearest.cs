using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;
using Text;
using static Norq.TerrainAreaOfInterests;

namespace Norq;

// Finds the map object or named point that is nearest to a position.
public sealed partial class AreaOfInterestSystem
{
    /// <summary>Whether the map's named points (<see cref="TerrainAreaOfInterests.interestPoints"/>) are drawn, for debugging.</summary>
    public static bool ViewGizmosInterestPoints;

    /// <summary>
    /// The named points at which a path such as "harbour/pier" can begin, grouped by name. The values are indices in
    /// <see cref="TerrainAreaOfInterests.interestPoints"/>.
    /// </summary>
    Dictionary<string, List<int>> _interestChunks = null!;

    /// <summary>Finds the map object whose area is nearest. If several are equally near, the last one that is found wins.</summary>
    /// <param name="country">Country of the map object; a negative value matches any. The same applies to the type.</param>
    public bool TryGetNearestMapObject(Vector2 position, int country, int type, out AOIKey key)
    {
        var nearest = new Nearest(_data, position, country, type);
        if (_data?.mapObjectTree.Count > 0) nearest.Search(0);
        key = nearest.best < 0 ? default : new AOIKey(_data!.mapObjects[nearest.best].id, _data.mapObjects[nearest.best].type);
        return nearest.best >= 0;
    }

    /// <summary>
    /// Follows a path of names, such as "harbour/pier", starting at the nearest point with the first name.
    /// If a later name isn't found, the method returns false and the position of the last point that was found.
    /// </summary>
    public bool TryGetNearestInterestPoint(string uri, Vector3 position, out Vector3 interestPosition)
    {
        interestPosition = default;
        if (_data.interestPoints is not { Length: > 0 } points) return false;
        string[] names = uri.Split('.', '/');
        if (!_interestChunks.TryGetValue(names[0], out List<int>? indices)) return false;
        int at = indices[0];
        float Distance(int point) => (points[point].position - position).xz().sqrMagnitude;
        foreach (int index in indices)
            if (Distance(index) < Distance(at)) at = index;
        interestPosition = points[at].position;
        foreach (string name in names.AsSpan(1))
        {
            if (name == "") continue;
            ReadOnlySpan<InterestPoint> children = points[at].childCount > 0
                ? points.AsSpan(points[at].childIndex, points[at].childCount) : [];
            int child = 0;
            while (child < children.Length && children[child].key != name) child++;
            if (child == children.Length) return false;
            at = points[at].childIndex + child;
            interestPosition = points[at].position;
        }
        return true;
    }

    protected override void OnStartRunning() => Framework.DrawAlineInMainThread += DrawPoints;
    protected override void OnStopRunning() => Framework.DrawAlineInMainThread -= DrawPoints;

    void DrawPoints()
    {
        if (!ViewGizmosInterestPoints) return;
        const float RADIUS = 0.2f, SIZE = 14;
        var view = World.System<CameraSystem>();
        if (view.Camera is not { } camera) return;
        foreach (InterestPoint point in _data?.interestPoints ?? [])
        {
            if (!view.Frustum.IsInside(point.position, RADIUS)) continue;
            Debug.DrawDisc(point.position, RADIUS, Color.red);
            DebugText.Draw(camera, point.position + Vector3.up * RADIUS, point.key, SIZE, Color.white);
        }
    }

    /// <summary>
    /// Searches the tree of map objects, the nearer child first. Skips nodes that aren't nearer than the best map object so far.
    /// </summary>
    struct Nearest(TerrainAreaOfInterests data, Vector2 position, int country, int type)
    {
        public int best = -1;
        float _distance = float.MaxValue;

        public void Search(int node)
        {
            int first = data.mapObjectTree[node].children;
            if (first < 1)
            {
                Choose(data.mapObjectTree.userdata![node]);
                return;
            }
            float toFirst = DistanceTo(first), toSecond = DistanceTo(first + 1);
            (int near, int far) = toFirst < toSecond ? (first, first + 1) : (first + 1, first);
            if (MathF.Min(toFirst, toSecond) < _distance) Search(near);
            if (MathF.Max(toFirst, toSecond) < _distance) Search(far);
        }

        void Choose(KdTreeNodeData range)
        {
            for (int i = range.lhs; i < range.rhs; i++)
            {
                ref readonly MapObject mapObject = ref data.mapObjects[i];
                if (country >= 0 && mapObject.country != country || type >= 0 && mapObject.type != type) continue;
                float distance = Distance(mapObject.min, mapObject.max);
                if (distance <= _distance)
                {
                    best = i;
                    _distance = distance;
                }
            }
        }

        readonly float DistanceTo(int node) => Distance(data.mapObjectTree[node].min, data.mapObjectTree[node].max);

        /// <summary>Returns the squared distance on the map between the search's position and a rectangle.</summary>
        readonly float Distance(Vector3 min, Vector3 max)
        {
            float x = MathF.Max(0, MathF.Max(min.x - position.x, position.x - max.x));
            float z = MathF.Max(0, MathF.Max(min.z - position.y, position.y - max.z));
            return x * x + z * z;
        }
    }
}
