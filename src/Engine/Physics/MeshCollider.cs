/*
 * Answers ray, nearest-point and overlap queries for a mesh through a MeshShape, which holds the
 * triangles in local space and can be shared between colliders. UpdateShape fetches it during the
 * base class's Refresh, so queries need a refresh first. Ray and overlap queries search the
 * shape's tree, while FindClosest visits all triangles in world space.
 */
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// A collider in the shape of a mesh. Rays only hit its front faces. After changes to the mesh itself, assign it to the collider again.
/// </summary>
[Stored]
public sealed partial class MeshCollider : Collider
{
    [Stored] Mesh? _sharedMesh;
    [Stored] bool _convex;

    /// <summary>
    /// Null if there is no mesh; the queries check for this.
    /// </summary>
    MeshShape? _shape;

    public Mesh? sharedMesh
    {
        get => _sharedMesh == null ? null : _sharedMesh;
        set
        {
            // Assigning the same mesh also counts as a change: the next refresh calls
            // MeshShape.Of, which rebuilds the shape if the mesh's version differs.
            _sharedMesh = value;
            MarkReshaped();
        }
    }

    /// <summary>Whether the mesh is closed and convex, so that points can be inside it.</summary>
    public bool convex
    {
        get => _convex;
        set
        {
            _convex = value;
            MarkReshaped();
        }
    }

    private protected override void UpdateShape()
    {
        _shape = _sharedMesh == null ? null : MeshShape.Of(_sharedMesh);
        worldBounds = GeometryUtils.TransformBounds(toWorld, _shape?.bounds ?? default);
    }

    internal override bool Intersect(in Ray ray, float maxDistance, ref RaycastHit hit)
    {
        if (_shape == null) return false;
        // The local direction keeps its length, so maxDistance and distance are valid in world
        // space too.
        int triangle = _shape.Cast(toLocal.MultiplyPoint3x4(ray.origin), toLocal.MultiplyVector(ray.direction),
            maxDistance, out float distance, out Vector2 weights);
        if (triangle < 0) return false;
        (Vector3 a, Vector3 b, Vector3 c) = _shape.GetTriangle(triangle);
        SetHit(ref hit, ray, distance, ToWorldNormal(Vector3.Cross(b - a, c - a)));
        // SetHit replaces the whole struct and writes NO_FACE, so the face and weights must be
        // stored after it.
        hit.m_FaceID = (uint)triangle;
        hit.m_UV = weights;
        return true;
    }

    /// <summary>Returns the texture coordinates at a point of a triangle; zero if the mesh has none.</summary>
    internal Vector2 GetTextureCoord(int triangle, Vector3 weights, int channel)
    {
        Refresh();
        // The index may come from an earlier hit on another shape. As uint, a negative index
        // becomes huge, so one comparison checks both ends.
        if (_shape == null || (uint)triangle >= (uint)_shape.triangleCount
            || _sharedMesh!.GetCoordinates(channel) is not { Length: > 0 } uv)
            return default;
        Vector4 result = default;
        for (int corner = 0; corner < 3; corner++)
        {
            int vertex = _shape.GetVertex(triangle, corner);
            // Blends the corners by weight: u values 0, 1, 1 with weights 0.2, 0.3, 0.5 give 0.8.
            // Vertices without coordinates add nothing.
            if (vertex < uv.Length) result += uv[vertex] * (corner == 0 ? weights.x : corner == 1 ? weights.y : weights.z);
        }
        return new Vector2(result.x, result.y);
    }

    internal override Vector3 FindClosest(Vector3 position)
    {
        if (_shape == null || _shape.triangleCount == 0) return toWorld.GetPosition();
        Vector3 closest = default;
        float least = float.PositiveInfinity, outward = toWorld.determinant < 0 ? -1 : 1; // a mirroring transform turns the faces inwards
        bool isWithin = _convex;
        for (int i = 0; i < _shape.triangleCount; i++)
        {
            (Vector3 a, Vector3 b, Vector3 c) = GetTriangle(i);
            // A point is inside a convex mesh only if it is on or behind the plane of every face;
            // one failure settles it.
            isWithin &= outward * Vector3.Dot(position - a, Vector3.Cross(b - a, c - a)) <= 0;
            Vector3 point = GeometryUtils.ClosestPointOnTriangle(position, a, b, c);
            float distance = (point - position).sqrMagnitude;
            if (distance < least)
            {
                closest = point;
                least = distance;
            }
        }
        return isWithin ? position : closest;
    }

    internal override void GetParts(in Bounds near, List<ConvexPart> parts)
    {
        if (_shape == null) return;
        List<int> triangles = Scratch<int>.Rent();
        // The tree is in local space, so the bounds are converted to it. Triangles are tested in
        // world space, like the other collider's parts.
        _shape.Find(GeometryUtils.TransformBounds(toLocal, near), triangles);
        foreach (int triangle in triangles)
        {
            (Vector3 a, Vector3 b, Vector3 c) = GetTriangle(triangle);
            parts.Add(ConvexPart.Triangle(a, b, c));
        }
        // The list is only borrowed, so nothing may keep it after this.
        Scratch<int>.Return(triangles);
    }

    (Vector3 a, Vector3 b, Vector3 c) GetTriangle(int index)
    {
        (Vector3 a, Vector3 b, Vector3 c) = _shape!.GetTriangle(index);
        // Callers must rule out a null shape first.
        return (toWorld.MultiplyPoint3x4(a), toWorld.MultiplyPoint3x4(b), toWorld.MultiplyPoint3x4(c));
    }
}
