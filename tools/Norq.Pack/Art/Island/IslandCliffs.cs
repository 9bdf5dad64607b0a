using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>
/// Makes meshes for the vertical edges of the island's pieces and for the ramps between them. They have the colours of the ground nearby.
/// </summary>
static class IslandCliffs
{
    /// <summary>
    /// The edge of an island piece is divided into meshes of about SPAN units, and these into facets of about FACET units.
    /// </summary>
    const float SPAN = 40, FACET = 2;
    /// <summary>
    /// Width of the rim: a flat strip along the edge of an island piece. It covers the jagged edge that the square ground tiles have there.
    /// </summary>
    const float RIM = 2.2f;
    /// <summary>
    /// Height of a rim above the ground of its island piece. Ramps start at the same height, because a step would look like a dark line.
    /// </summary>
    const float ABOVE = 0.02f;
    /// <summary>Cliffs get the colour of the ground above them, at about this distance from the edge.</summary>
    const float INSIDE = 1.2f;

    /// <summary>Returns each mesh with its position, whose height is 0 and whose other coordinates are whole numbers.</summary>
    public static IEnumerable<(Mesh mesh, Vector3 at)> Make()
    {
        foreach (Island.Piece piece in Island.Pieces)
        {
            int spans = (int)MathF.Ceiling(piece.Radius * MathF.Tau / SPAN);
            for (int i = 0; i < spans; i++) yield return MakeEdge(piece, MathF.Tau * i / spans, MathF.Tau * (i + 1) / spans);
        }
        foreach (Island.Ramp ramp in Island.Ramps) yield return MakeRamp(ramp);
    }

    static (Mesh, Vector3) MakeEdge(in Island.Piece piece, float from, float to)
    {
        var mesh = new Facets(piece, (from + to) / 2);
        int facets = (int)MathF.Ceiling((to - from) * piece.Radius / FACET);
        for (int i = 0; i < facets; i++)
        {
            float a = from + (to - from) * i / facets, b = from + (to - from) * (i + 1) / facets;
            Vector3 rimA = piece.At(a, 0, ABOVE), rimB = piece.At(b, 0, ABOVE);
            mesh.Add(piece.At(a, -RIM, ABOVE), rimA, rimB, piece.At(b, -RIM, ABOVE), Vector3.up, Vector2.zero);
            Vector3 footA = piece.At(a, 0.35f, 0), footB = piece.At(b, 0.35f, 0);
            footA.y = Foot(footA);
            footB.y = Foot(footB);
            var outward = new Vector3(MathF.Sin((a + b) / 2), 0.25f, MathF.Cos((a + b) / 2));
            mesh.Add(rimA, footA, footB, rimB, outward.normalized, new Vector2(-outward.x, -outward.z) * INSIDE);
        }
        return mesh.End();
    }

    /// <summary>Returns the height of a cliff's lower end: slightly below the ground, so that there is no gap.</summary>
    static float Foot(Vector3 at)
    {
        float foot = -2.2f;
        foreach (Island.Piece piece in Island.Pieces)
            if (piece.Height < at.y && piece.Depth(at.x, at.z) > 0) foot = Math.Max(foot, piece.Height);
        return foot - 0.05f;
    }

    static Vector3 At(this in Island.Piece piece, float angle, float outward, float above)
    {
        float reach = piece.Reach(angle) + outward;
        return new Vector3(piece.X + MathF.Sin(angle) * reach, piece.Height + above, piece.Z + MathF.Cos(angle) * reach);
    }

    static (Mesh, Vector3) MakeRamp(in Island.Ramp ramp)
    {
        (Vector2 top, Vector2 direction) = ramp.Line;
        var side = new Vector2(direction.y, -direction.x) * (ramp.Width / 2);
        Vector3 Point(Vector2 at, float height) => new(at.x, height, at.y);
        Island.Piece piece = Island.Pieces[ramp.Piece];
        float high = piece.Height + ABOVE, low = ramp.Foot - 0.02f;
        Vector2 foot = top + direction * ramp.Length;
        Vector2 landing = top - direction * Island.LANDING;
        Vector3 a = Point(top - side, high), b = Point(top + side, high), c = Point(foot + side, low), d = Point(foot - side, low);
        var mesh = new Facets(a);
        Vector3 up = Vector3.Cross(b - a, d - a).normalized;
        mesh.Add(a, d, c, b, up.y < 0 ? -up : up, Vector2.zero);
        mesh.Add(Point(landing - side, high), a, b, Point(landing + side, high), Vector3.up, Vector2.zero);
        foreach (Vector2 edge in (ReadOnlySpan<Vector2>)[-side, side])
        {
            Vector3 outward = Point(edge, 0).normalized, rim = Point(top + edge, high), below = Point(top + edge, low);
            mesh.Add(below, Point(foot + edge, low), Point(foot + edge, low), rim, outward, Vector2.zero);
            // There may be a gap between the ramp's top and the island piece. Finds the gap's end, because the gap needs a side wall, too.
            Vector2 end = top + edge;
            for (float inward = 0; inward < Island.LANDING && piece.Depth(end.x, end.y) < 0; inward += 0.25f) end -= direction * 0.25f;
            if (end != top + edge) mesh.Add(below, rim, Point(end, high), Point(end, low), outward, Vector2.zero);
        }
        return mesh.End();
    }

    sealed class Facets
    {
        readonly List<Vector3> _vertices = [], _normals = [];
        /// <summary>For each vertex, the horizontal offset to the point whose ground colour it has, in units.</summary>
        readonly List<Vector2> _paintOffsets = [];
        readonly Vector3 _origin;

        public Facets(in Island.Piece piece, float angle) : this(piece.At(angle, 0, 0)) { }

        public Facets(Vector3 near) => _origin = new Vector3(MathF.Round(near.x), 0, MathF.Round(near.z));

        /// <summary>Adds a quad that is visible from the side to which the normal points. Reverses its vertices if necessary.</summary>
        public void Add(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector3 normal, Vector2 paint)
        {
            if (Vector3.Dot(Vector3.Cross(c - a, d - b), normal) < 0) (b, d) = (d, b);
            foreach (Vector3 corner in (ReadOnlySpan<Vector3>)[a, b, c, a, c, d])
            {
                _vertices.Add(corner - _origin);
                _normals.Add(normal);
                _paintOffsets.Add(paint);
            }
        }

        public (Mesh, Vector3) End()
        {
            var mesh = new Mesh { name = $"Cliff {_origin.x} {_origin.z} {_vertices.Count}" };
            mesh.SetVertices([.. _vertices]);
            mesh.SetNormals([.. _normals]);
            mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)System.Runtime.InteropServices.CollectionsMarshal.AsSpan(_paintOffsets));
            var indices = new int[_vertices.Count];
            for (int i = 0; i < indices.Length; i++) indices[i] = i;
            mesh.SetIndices(indices);
            return (mesh, _origin);
        }
    }
}
