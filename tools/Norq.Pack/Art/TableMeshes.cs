using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Makes the meshes of the demo game's toy island and of the objects around it on the table. Most are one unit high.</summary>
static class TableMeshes
{
    public static IEnumerable<(string name, Mesh mesh)> Make()
    {
        yield return ("Box", Box(1, 1));
        yield return ("Roof", Box(0.02f, 1));
        yield return ("Hull", Box(1.5f, 1.35f));
        yield return ("Disc", Revolve(64, null, new(0, 0), new(1, 0), new(1, 1), new(0, 1)));
        yield return ("Land", Revolve(90, Coast, new(1.02f, 0), new(0.99f, 0.9f), new(0.975f, 1), new(0, 1)));
        yield return ("Tree", Revolve(7, null,
            new(0.1f, 0), new(0.1f, 0.25f), new(0.5f, 0.22f), new(0.24f, 0.6f), new(0.36f, 0.57f), new(0, 1)));
        yield return ("FarTree", Revolve(4, null, new(0.42f, 0.05f), new(0, 1)));
        yield return ("Stone", Revolve(6, static angle => 1 + 0.25f * MathF.Sin(angle * 2 + 1),
            new(0, 0), new(0.6f, 0), new(0.5f, 0.4f), new(0.2f, 0.62f), new(0, 0.65f)));
        yield return ("Flag", Flag());
        yield return ("Barrel", Revolve(10, null, new(0, 0), new(0.4f, 0), new(0.5f, 0.5f), new(0.4f, 1), new(0, 1)));
        yield return ("Tower", Revolve(20, null, new(0, 0), new(1, 0), new(0.86f, 1), new(0, 1)));
        yield return ("Soldier", Revolve(12, null, new(0, 0), new(0.5f, 0), new(0.5f, 0.07f), new(0.2f, 0.12f), new(0.3f, 0.5f),
            new(0.12f, 0.62f), new(0.2f, 0.7f), new(0.2f, 0.8f), new(0.16f, 0.82f), new(0.18f, 1), new(0, 1)));
    }

    /// <summary>
    /// Returns the coast's distance from the centre at an angle, as a multiple of the average distance. The water's shader has the same
    /// formula.
    /// </summary>
    public static float Coast(float angle) =>
        1 + 0.11f * MathF.Sin(2 * angle + 1) + 0.07f * MathF.Sin(3 * angle + 2.1f) + 0.035f * MathF.Sin(7 * angle);

    /// <summary>Makes a mesh by rotating a line around the y axis.</summary>
    /// <param name="radius">Optional factor for the distances from the axis, depending on the angle.</param>
    /// <param name="line">Points as (distance from the axis, height).</param>
    static Mesh Revolve(int sides, Func<float, float>? radius, params ReadOnlySpan<Vector2> line)
    {
        Facets facets = new();
        for (int side = 0; side < sides; side++)
        {
            float a = (side + 0.5f) * MathF.Tau / sides, b = (side - 0.5f) * MathF.Tau / sides;
            for (int i = 0; i + 1 < line.Length; i++)
                facets.Add(
                    Around(line[i], a, radius), Around(line[i + 1], a, radius),
                    Around(line[i + 1], b, radius), Around(line[i], b, radius));
        }
        return facets.ToMesh();
    }

    static Vector3 Around(Vector2 point, float angle, Func<float, float>? radius)
    {
        float r = point.x * (radius?.Invoke(angle) ?? 1);
        return new Vector3(r * MathF.Sin(angle), point.y, r * MathF.Cos(angle));
    }

    /// <summary>A box from y = 0 to 1 whose top may be smaller or larger than its bottom, for roofs and hulls.</summary>
    static Mesh Box(float topX, float topZ)
    {
        Facets facets = new();
        Vector3 Low(float x, float z) => new(x * 0.5f, 0, z * 0.5f);
        Vector3 High(float x, float z) => new(x * 0.5f * topX, 1, z * 0.5f * topZ);
        facets.Add(Low(-1, -1), High(-1, -1), High(1, -1), Low(1, -1));
        facets.Add(Low(1, -1), High(1, -1), High(1, 1), Low(1, 1));
        facets.Add(Low(1, 1), High(1, 1), High(-1, 1), Low(-1, 1));
        facets.Add(Low(-1, 1), High(-1, 1), High(-1, -1), Low(-1, -1));
        facets.Add(High(-1, -1), High(-1, 1), High(1, 1), High(1, -1));
        facets.Add(Low(-1, 1), Low(-1, -1), Low(1, -1), Low(1, 1));
        return facets.ToMesh();
    }

    /// <summary>A pole with a pennant, which is visible from both sides.</summary>
    static Mesh Flag()
    {
        Facets facets = new();
        const float w = 0.05f, high = 2.2f;
        for (int i = 0; i < 4; i++)
        {
            Vector3 a = new((i is 0 or 3 ? -w : w), 0, (i < 2 ? -w : w)), b = new((i is 0 or 1 ? w : -w), 0, (i is 1 or 2 ? w : -w));
            facets.Add(a, a + Vector3.up * high, b + Vector3.up * high, b);
        }
        Vector3 top = new(0, high, 0), low = new(0, high - 0.8f, 0), tip = new(1.3f, high - 0.4f, 0.15f);
        facets.Add(low, top, tip, tip);
        facets.Add(top, low, tip, tip);
        return facets.ToMesh();
    }

    sealed class Facets
    {
        readonly List<Vector3> _vertices = [], _normals = [];

        /// <summary>Adds a quad. Its vertices are clockwise when seen from outside.</summary>
        public void Add(Vector3 a, Vector3 b, Vector3 c, Vector3 d)
        {
            Vector3 normal = Vector3.Cross(c - a, d - b).normalized;
            if (b != c) AddHalf(a, b, c, normal); // quads with two equal vertices are triangles
            if (c != d && d != a) AddHalf(a, c, d, normal);
        }

        void AddHalf(Vector3 a, Vector3 b, Vector3 c, Vector3 normal)
        {
            _vertices.AddRange([a, b, c]);
            _normals.AddRange([normal, normal, normal]);
        }

        public Mesh ToMesh()
        {
            var indices = new int[_vertices.Count];
            for (int i = 0; i < indices.Length; i++) indices[i] = i;
            Mesh mesh = new();
            mesh.SetVertices([.. _vertices]);
            mesh.SetNormals([.. _normals]);
            mesh.SetIndices(indices);
            return mesh;
        }
    }
}
