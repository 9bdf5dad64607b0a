using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.TerrainEditor;

namespace Norq.Pack;

/// <summary>The island's lighthouses, the gate on the harbour road, and the crane on the shore.</summary>
static class IslandLandmarks
{
    /// <param name="Footprints">Outlines of the ground that a landmark covers, relative to its position.</param>
    sealed record Kind(string Template, Bounds Box, Polygon[] Footprints, params (Vector2 At, float Turn, float Scale)[] Places);

    static readonly Kind[] s_kinds = Kinds();
    static readonly List<Vector2>[] s_footprints = [.. s_kinds.SelectMany(static kind => kind.Places.SelectMany(place =>
    {
        Matrix4x4 stand = Matrix4x4.TRS(place.At.xz(), Quaternion.Euler(0, place.Turn, 0), Vector3.one * place.Scale);
        return kind.Footprints.Select(foot => foot.GetLine(stand));
    }))];

    public static TerrainRuntimeData.TerrainSceneObjects Make(int levels)
    {
        var maker = new SceneObjectsMaker();
        foreach (Kind kind in s_kinds)
        {
            int template = maker.AddTemplate(kind.Template, kind.Box, levels);
            foreach ((Vector2 at, float turn, float scale) in kind.Places)
                maker.Place(template, at.xz(Island.Height(at.x, at.y)), turn, scale);
        }
        return maker.Make(levels);
    }

    /// <summary>Returns whether a landmark covers that point.</summary>
    public static bool Covers(float x, float z) => s_footprints.Any(foot => GeometryUtils.PolygonContains(foot, new Vector2(x, z)));

    static Kind[] Kinds()
    {
        (Vector2 top, Vector2 down) = Island.Ramps[1].Line;
        Island.Piece beach = Island.Pieces[0];
        // Direction from the island's centre to the crane, in degrees. The crane mustn't overlap the gate when both are enlarged for
        // distant cameras.
        const float quay = 336;
        (float x, float z) = MathF.SinCos(quay * Maths.DEG_TO_RAD);
        Vector2 shore = new Vector2(beach.X, beach.Z) + new Vector2(x, z) * (beach.Reach(quay * Maths.DEG_TO_RAD) - 3);
        return
        [
            new("map/Lighthouse", new Bounds(new Vector3(0, 7, 0), new Vector3(36, 14, 36)), [Square(0, 6)], // the bounds include its beams
                (new(150, 154), 0, 1), (new(38, 150), 90, 0.72f), (new(228, 116), 180, 0.72f)),
            new("map/Gate", new Bounds(new Vector3(0, 3.5f, 0), new Vector3(12, 7, 4)), [Square(-4.1f, 3), Square(4.1f, 3)],
                (top - down * 2, Island.Ramps[1].Angle, 1)),
            new("map/Crane", new Bounds(new Vector3(0, 3, 0), new Vector3(12, 6, 12)), [Square(0, 3)], (shore, quay, 1)),
        ];
    }

    static Polygon Square(float x, float side)
    {
        float left = x - side / 2, right = x + side / 2, back = side / 2;
        return new([new(left, 0, -back), new(right, 0, -back), new(right, 0, back), new(left, 0, back)]);
    }
}
