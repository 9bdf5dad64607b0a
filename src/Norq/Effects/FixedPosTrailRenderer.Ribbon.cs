using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

// Builds the mesh of a ribbon from its points, for one camera.
public sealed partial class FixedPosTrailRenderer
{
    public struct Point
    {
        public Vector3 position;
        /// <summary>The right and forward directions that the object had at this point.</summary>
        public Vector3 tangent, normal;
        public Color color;
        public float thickness;
        /// <summary>Seconds until the point expires.</summary>
        public float life;
        /// <summary>Distance along the ribbon from its first point, even if that point has already expired.</summary>
        public float travelLength;

        public static Point operator +(in Point a, in Point b) => new()
        {
            position = a.position + b.position, tangent = a.tangent + b.tangent, normal = a.normal + b.normal, color = a.color + b.color,
            thickness = a.thickness + b.thickness, life = a.life + b.life, travelLength = a.travelLength + b.travelLength,
        };

        public static Point operator *(in Point a, float b) => new()
        {
            position = a.position * b, tangent = a.tangent * b, normal = a.normal * b,
            color = a.color * b, thickness = a.thickness * b,
            life = a.life * b, travelLength = a.travelLength * b,
        };
    }

    // Shared buffers, because only one ribbon is built at a time.
    static readonly List<Point> s_renderable = [];
    static Vector3[] s_vertices = [], s_normals = [];
    static Vector4[] s_tangents = [], s_uv = [];
    static Color32[] s_colors = [];
    static int[] s_indices = [];

    internal void UpdateTrailMesh(Camera camera)
    {
        Vector3 cameraPosition = camera.transform.position;
        if (space == Space.Self && transform.parent is { } parent) cameraPosition = parent.InverseTransformPoint(cameraPosition);
        ReadOnlySpan<Point> points = _points.Count < 2 ? default : GetRenderablePoints();
        int count = points.Length < 2 ? 0 : points.Length * 2;
        _mesh!.Resize(count);
        if (count == 0) return;

        Reserve(count);
        UpdateSegmentMesh(points, cameraPosition);
        _mesh.SetVertices(s_vertices.AsSpan(0, count));
        _mesh.SetNormals(s_normals.AsSpan(0, count));
        _mesh.SetTangents(s_tangents.AsSpan(0, count));
        _mesh.SetCoordinates(0, (ReadOnlySpan<Vector4>)s_uv.AsSpan(0, count));
        _mesh.SetColors(s_colors.AsSpan(0, count));
        _mesh.SetIndices(s_indices.AsSpan(0, (count - 2) * 3));
        _mesh.RecalculateBounds();
    }

    static void Reserve(int vertices)
    {
        if (s_vertices.Length >= vertices) return;
        int size = Math.Max(vertices * 2, 64);
        s_vertices = new Vector3[size];
        s_normals = new Vector3[size];
        s_tangents = new Vector4[size];
        s_uv = new Vector4[size];
        s_colors = new Color32[size];
        // Each point has two vertices. Two triangles connect them with those of the next older point.
        s_indices = new int[(size - 2) * 3];
        for (int i = 0, a = 0; i < s_indices.Length; i += 6, a += 2)
        {
            s_indices[i] = a + 3;
            s_indices[i + 1] = a + 1;
            s_indices[i + 2] = a;
            s_indices[i + 3] = a;
            s_indices[i + 4] = a + 2;
            s_indices[i + 5] = a + 3;
        }
    }

    /// <summary>
    /// Returns the points of the ribbon. If <see cref="smoothness"/> is above 1, adds points between them, on a smooth curve.
    /// </summary>
    ReadOnlySpan<Point> GetRenderablePoints()
    {
        ReadOnlySpan<Point> all = points;
        if (smoothness < 2) return all;
        s_renderable.Clear();
        int end = all.Length - 1;
        for (int a = 0; a < end; a++)
        {
            // The curve also depends on the points before and after a segment. At the ends of the ribbon, these are extrapolated.
            Point before = a > 0 ? all[a - 1] : all[0] * 2 + all[1] * -1;
            Point after = a + 2 <= end ? all[a + 2] : all[end] * 2 + all[end - 1] * -1;
            for (int i = 0; i < smoothness; i++)
            {
                float t = (float)i / smoothness, t2 = t * t, t3 = t2 * t;
                Point point = before * ((2 * t2 - t - t3) * 0.5f)
                    + all[a] * ((2 - 5 * t2 + 3 * t3) * 0.5f)
                    + all[a + 1] * ((t + 4 * t2 - 3 * t3) * 0.5f)
                    + after * ((t3 - t2) * 0.5f);
                if (point.life > 0) s_renderable.Add(point);
            }
        }
        if (all[end].life > 0) s_renderable.Add(all[end]);
        return CollectionsMarshal.AsSpan(s_renderable);
    }

    /// <summary>Writes the vertices, from the newest point to the oldest.</summary>
    void UpdateSegmentMesh(ReadOnlySpan<Point> points, Vector3 cameraPosition)
    {
        float length = 0, passed = 0;
        for (int i = 1; i < points.Length; i++) length += Vector3.Distance(points[i - 1].position, points[i].position);
        length = MathF.Max(length, SMALLEST);
        float lifetime = MathF.Max(time, SMALLEST), age = MathF.Max(0, _lifeTime - beginModifyTime);
        float width = (globalInitialThickness + globalModifyThicknessSpeed * age) * thickness * transform.lossyScale.z;
        float alpha = globalInitialAlpha + globalModifyAlphaSpeed * age;
        Vector3 toNext = default;
        for (int i = points.Length - 1, v = 0; i >= 0; i--, v += 2)
        {
            ref readonly Point p = ref points[i];
            Vector3 segment = i > 0 ? points[i - 1].position - p.position : default, toPrevious = segment.normalized;
            Vector3 tangent = alignment == TrailAlignment.Local ? p.tangent.normalized : (toPrevious + toNext) * 0.5f;
            Vector3 normal = (alignment == TrailAlignment.Local ? p.normal : cameraPosition - p.position).normalized;
            float old = Maths.Clamp01(1 - p.life / lifetime), along = passed / length;
            Vector3 side = Vector3.Cross(tangent, normal).normalized
                * (width * p.thickness * thicknessOverTime.Evaluate(old) * thicknessOverLenght.Evaluate(along));
            Color color = p.color * colorOverTime.Evaluate(old) * colorOverLenght.Evaluate(along);
            color.a *= alpha;

            s_vertices[v] = p.position + side;
            s_vertices[v + 1] = p.position - side;
            s_normals[v] = s_normals[v + 1] = normal;
            s_tangents[v] = s_tangents[v + 1] = tangent.xyzw(1);
            s_colors[v] = s_colors[v + 1] = color;
            s_uv[v] = new Vector4(p.travelLength * uvFactor, 0, 0, 1);
            s_uv[v + 1] = new Vector4(p.travelLength * uvFactor, uvWidthFactor, 0, 1);

            passed += segment.magnitude;
            toNext = toPrevious;
        }
    }
}
