/*
 * Builds a unit quad and cube from code on first access and keeps each in a static field. Later
 * reads return the same instance, so changing a returned mesh changes it for all its users. Both
 * makers list four corners per face, clockwise from the lower left as seen from the front.
 */
using System;

namespace Engine;

/// <summary>Simple meshes of size 1, centred on the origin.</summary>
public static class StandardMeshes
{
    static Mesh? s_cube, s_quad;

    public static Mesh cube => s_cube ??= MakeCube();
    /// <summary>In the x-y plane, facing along negative z.</summary>
    public static Mesh quad => s_quad ??= MakeQuad();

    static Mesh MakeQuad()
    {
        var mesh = new Mesh { name = "quad" };
        mesh.SetVertices([new(-0.5f, -0.5f, 0), new(-0.5f, 0.5f, 0), new(0.5f, 0.5f, 0), new(0.5f, -0.5f, 0)]);
        mesh.SetNormals([Vector3.back, Vector3.back, Vector3.back, Vector3.back]);
        mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)[new(0, 0), new(0, 1), new(1, 1), new(1, 0)]);
        mesh.SetIndices([0, 1, 2, 3], MeshTopology.Quads);
        return mesh;
    }

    static Mesh MakeCube()
    {
        // Six sides with four corners each: cube corners aren't shared between sides, because each
        // side needs its own normal and texture coordinates.
        var vertices = new Vector3[24];
        var normals = new Vector3[24];
        var uv = new Vector2[24];
        var indices = new int[24];
        for (int i = 0; i < 24; i++) indices[i] = i;
        ReadOnlySpan<Vector3> sides = [Vector3.back, Vector3.forward, Vector3.left, Vector3.right, Vector3.up, Vector3.down];
        for (int side = 0; side < 6; side++)
        {
            // Vector3.up is parallel to the normals of the top and bottom, so their cross product
            // would be zero and flatten those sides. They use forward or back instead, which makes
            // right (1, 0, 0) for both.
            Vector3 normal = sides[side], up = side < 4 ? Vector3.up : Vector3.forward * normal.y, right = Vector3.Cross(normal, up);
            for (int corner = 0; corner < 4; corner++)
            {
                // Clockwise from the lower left, viewed from outside.
                float x = corner < 2 ? 0 : 1, y = corner is 1 or 2 ? 1 : 0;
                vertices[side * 4 + corner] = normal * 0.5f + right * (x - 0.5f) + up * (y - 0.5f);
                normals[side * 4 + corner] = normal;
                uv[side * 4 + corner] = new Vector2(x, y);
            }
        }
        var mesh = new Mesh { name = "cube" };
        mesh.SetVertices(vertices);
        mesh.SetNormals(normals);
        mesh.SetCoordinates(0, uv);
        mesh.SetIndices(indices, MeshTopology.Quads);
        return mesh;
    }
}
