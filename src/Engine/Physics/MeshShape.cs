using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>A mesh's triangles, prepared for searches. Cached, so that colliders with the same mesh can share it.</summary>
sealed class MeshShape
{
    /// <summary>The margin of the tree's boxes, as a fraction of the mesh's size.</summary>
    const float MARGIN = 1e-4f;

    static readonly ConditionalWeakTable<Mesh, MeshShape> s_all = [];

    public readonly Bounds bounds;
    readonly BoundsTree<int> _tree;
    /// <summary>
    /// Both arrays have three entries per triangle: the positions of its vertices, and the indices of these vertices in the mesh.
    /// </summary>
    readonly Vector3[] _corners;
    readonly int[] _vertices;
    readonly int _version;

    MeshShape(Mesh mesh)
    {
        _version = mesh.shapeVersion;
        var vertices = new List<int>();
        for (int part = 0; part < mesh.subMeshCount; part++)
            if (mesh.GetSubMesh(part).topology == MeshTopology.Triangles) vertices.AddRange(mesh.GetIndices(part));
        _vertices = [.. vertices];
        _corners = new Vector3[_vertices.Length];
        ReadOnlySpan<Vector3> positions = mesh.GetVertices();
        for (int i = 0; i < _vertices.Length; i++) _corners[i] = positions[_vertices[i]];
        bounds = GeometryUtils.BoundsAround(_corners);
        var triangles = new int[triangleCount];
        var boxes = new Bounds[triangleCount];
        for (int i = 0; i < triangleCount; i++) (triangles[i], boxes[i]) = (i, GeometryUtils.BoundsAround(_corners.AsSpan(i * 3, 3)));
        _tree = new BoundsTree<int>(bounds.size.magnitude * MARGIN, triangles, boxes);
    }

    public int triangleCount => _corners.Length / 3;

    /// <summary>Returns the shape of the mesh in its current state.</summary>
    public static MeshShape Of(Mesh mesh)
    {
        if (s_all.TryGetValue(mesh, out MeshShape? known) && known._version == mesh.shapeVersion) return known;
        var shape = new MeshShape(mesh);
        s_all.AddOrUpdate(mesh, shape);
        return shape;
    }

    public (Vector3 a, Vector3 b, Vector3 c) GetTriangle(int index) =>
        (_corners[index * 3], _corners[index * 3 + 1], _corners[index * 3 + 2]);

    /// <summary>Returns the mesh's vertex index for a corner (0 to 2) of a triangle.</summary>
    public int GetVertex(int triangle, int corner) => _vertices[triangle * 3 + corner];

    /// <summary>Finds the nearest front face that the ray hits. Returns -1 if there is none.</summary>
    public int Cast(Vector3 origin, Vector3 direction, float maxDistance, out float distance, out Vector2 weights)
    {
        var search = new Nearest { corners = _corners, origin = origin, direction = direction, triangle = -1 };
        _tree.Cast(origin, direction, maxDistance, ref search);
        distance = search.distance;
        weights = search.weights;
        return search.triangle;
    }

    public void Find(in Bounds near, List<int> triangles)
    {
        var search = new Collector { found = triangles };
        _tree.Overlap(near, ref search);
    }

    struct Collector : BoundsTree<int>.IVisitor
    {
        public List<int> found;

        public readonly float Visit(int triangle, float distance)
        {
            found.Add(triangle);
            return distance;
        }
    }

    struct Nearest : BoundsTree<int>.IVisitor
    {
        public Vector3[] corners;
        public Vector3 origin, direction;
        public int triangle;
        public float distance;
        public Vector2 weights;

        public float Visit(int item, float limit)
        {
            Vector3 a = corners[item * 3], ab = corners[item * 3 + 1] - a, ac = corners[item * 3 + 2] - a;
            Vector3 normal = Vector3.Cross(ab, ac), toOrigin = origin - a, moment = Vector3.Cross(toOrigin, direction);
            float facing = -Vector3.Dot(direction, normal);
            if (!(facing > 0)) return limit;
            float u = Vector3.Dot(ac, moment) / facing, v = -Vector3.Dot(ab, moment) / facing;
            float hitDistance = Vector3.Dot(toOrigin, normal) / facing;
            if (u < 0 || v < 0 || u + v > 1 || hitDistance < 0 || hitDistance > limit) return limit;
            triangle = item;
            distance = hitDistance;
            weights = new Vector2(u, v);
            return hitDistance;
        }
    }
}
