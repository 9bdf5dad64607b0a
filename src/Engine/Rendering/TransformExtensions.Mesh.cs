using System;

namespace Engine;

public static partial class TransformExtensions
{
    /// <summary>The mesh of the filter on the same object.</summary>
    public static Mesh? GetMesh(this Transform transform) => transform.GetComponent<MeshFilter>()?.sharedMesh;

    /// <summary>
    /// Whether a point of the world is on the inner side of every triangle of a mesh that stands where the transform does.
    /// A mesh without triangles has no outer side.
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

    /// <summary>A new vertex: the given one of the transform's space in the world.</summary>
    public static Vertex? TransformVertex(this Transform transform, Vertex? vertex) => vertex is null ? null : vertex with
    {
        position = transform.TransformPoint(vertex.position),
        normal = transform.TransformDirection(vertex.normal),
        tangent = Turned(vertex.tangent, transform.rotation),
    };

    /// <summary>A new vertex: the given one of the world in the transform's space.</summary>
    public static Vertex? InverseTransformVertex(this Transform transform, Vertex? vertex) => vertex is null ? null : vertex with
    {
        position = transform.InverseTransformPoint(vertex.position),
        normal = transform.InverseTransformDirection(vertex.normal),
        tangent = Turned(vertex.tangent, Quaternion.Inverse(transform.rotation)),
    };

    static Vector4 Turned(Vector4 tangent, Quaternion turn) => (turn * new Vector3(tangent.x, tangent.y, tangent.z)).xyzw(tangent.w);
}
