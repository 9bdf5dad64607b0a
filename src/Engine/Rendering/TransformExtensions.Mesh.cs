using System;

namespace Engine;

public static partial class TransformExtensions
{
    /// <summary>Returns the mesh of the filter on the same object; null if there is none.</summary>
    public static Mesh? GetMesh(this Transform transform) => transform.GetComponent<MeshFilter>()?.sharedMesh;

    /// <summary>
    /// Whether a world position is on the inner side of all triangles of a convex mesh at this transform.
    /// Always true for a mesh without triangles.
    /// </summary>
    public static bool IsPointInsideConvexMesh(this Transform transform, Mesh mesh, Vector3 point)
    {
        Vector3 local = transform.InverseTransformPoint(point);
        ReadOnlySpan<Vector3> vertices = mesh.GetVertices();
        for (int subMesh = 0; subMesh < mesh.subMeshCount; subMesh++)
        {
            ReadOnlySpan<int> indices = mesh.GetIndices(subMesh);
            for (int i = 0; i + 2 < indices.Length; i += 3)
            {
                Vector3 a = vertices[indices[i]];
                Vector3 normal = Vector3.Cross(vertices[indices[i + 1]] - a, vertices[indices[i + 2]] - a).normalized;
                if (Vector3.Dot(local - a, normal) > 0) return false;
            }
        }
        return true;
    }

    /// <summary>Returns a copy of a vertex, converted from the transform's local space to world space.</summary>
    public static Vertex? TransformVertex(this Transform transform, Vertex? vertex) => vertex is null ? null : vertex with
    {
        position = transform.TransformPoint(vertex.position),
        normal = transform.TransformDirection(vertex.normal),
        tangent = Rotated(vertex.tangent, transform.rotation),
    };

    /// <summary>Returns a copy of a vertex, converted from world space to the transform's local space.</summary>
    public static Vertex? InverseTransformVertex(this Transform transform, Vertex? vertex) => vertex is null ? null : vertex with
    {
        position = transform.InverseTransformPoint(vertex.position),
        normal = transform.InverseTransformDirection(vertex.normal),
        tangent = Rotated(vertex.tangent, Quaternion.Inverse(transform.rotation)),
    };

    static Vector4 Rotated(Vector4 tangent, Quaternion turn) => (turn * new Vector3(tangent.x, tangent.y, tangent.z)).xyzw(tangent.w);
}
