using System;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>The polygons that agents walk around. Their tree is rebuilt after a change.</summary>
sealed class SteeringObstacles
{
    readonly HandleEntries<SteeringObstacles, Vector2[]> _polygons = new();
    bool _isChanged;

    /// <summary>The edges of all polygons, as of the last update.</summary>
    public ObstacleTree Tree { get; private set; }

    public void Start()
    {
        Tree = new ObstacleTree(Allocator.Persistent);
        _isChanged = true;
    }

    public void Stop()
    {
        Tree.Dispose();
        Tree = default;
    }

    /// <summary>Returns an invalid handle for polygons with fewer than two corners or with corners that aren't finite.</summary>
    public Handle Create(ReadOnlySpan<Vector2> corners)
    {
        foreach (Vector2 corner in corners)
            if (!float.IsFinite(corner.sqrMagnitude)) return Handle.INVALID;
        if (corners.Length < 2) return Handle.INVALID;
        _isChanged = true;
        return _polygons.Add(corners.ToArray());
    }

    /// <summary>
    /// Creates an obstacle from corners relative to a transform. If they are mirrored when seen from above, reverses their order,
    /// because the obstacle would otherwise be inside out.
    /// </summary>
    public Handle Create(Transform transform, ReadOnlySpan<Vector3> corners)
    {
        Vector2[] positions = new Vector2[corners.Length], localPositions = new Vector2[corners.Length];
        for (int i = 0; i < positions.Length; i++)
        {
            positions[i] = transform.TransformPoint(corners[i]).xz();
            localPositions[i] = corners[i].xz();
        }
        // Boxes without depth have an orientation of 0, which counts as counter-clockwise.
        if (GetOrientation(positions) < 0 != GetOrientation(localPositions) < 0) Array.Reverse(positions);
        return Create(positions);
    }

    /// <summary>Creates an obstacle of the box's size around the object's position. Ignores the collider's own centre.</summary>
    public Handle Create(BoxCollider collider)
    {
        Vector3 half = collider.size * 0.5f;
        return Create(collider.transform, [half, new(-half.x, 0, half.z), -half, new(half.x, 0, -half.z)]);
    }

    /// <summary>Creates a square around the object's position. Ignores the collider's own centre, and the scale of parents.</summary>
    public Handle Create(SphereCollider collider)
    {
        Vector3 scale = collider.transform.localScale;
        Vector2 center = collider.transform.position.xz();
        float radius = collider.radius * MathF.Max(scale.x, scale.z);
        return Create(
        [
            center + new Vector2(radius, radius), center + new Vector2(-radius, radius),
            center - new Vector2(radius, radius), center + new Vector2(radius, -radius),
        ]);
    }

    public void Remove(Handle obstacle) => _isChanged |= _polygons.Remove(obstacle);

    /// <summary>Rebuilds the tree if the polygons have changed. The returned tree is complete when the job is done.</summary>
    public ObstacleTree Update(out JobHandle sorted)
    {
        sorted = default;
        if (!_isChanged) return Tree;
        _isChanged = false;
        Tree.Clear();
        foreach (Vector2[] corners in _polygons) Tree.Add(corners);
        sorted = new Sort { tree = Tree }.Schedule();
        return Tree;
    }

    /// <summary>Returns a value above 0 for counter-clockwise corners, and below 0 for clockwise ones.</summary>
    static float GetOrientation(ReadOnlySpan<Vector2> corners)
    {
        float turn = 0;
        for (int i = 2; i < corners.Length; i++) turn += Vector2.Cross(corners[i - 1] - corners[0], corners[i] - corners[0]);
        return turn;
    }

    struct Sort : IJob
    {
        public ObstacleTree tree;

        public readonly void Execute() => tree.Sort();
    }
}
