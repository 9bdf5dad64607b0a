using Engine;

namespace Norq.Pack;

/// <summary>The island's lighthouses, the gate above the harbour road, and the crane at its end.</summary>
static class IslandLandmarks
{
    public static TerrainRuntimeData.TerrainSceneObjects Make(int levels)
    {
        var maker = new SceneObjectsMaker();
        void Place(int template, Vector2 at, float turn, float scale = 1) => maker.Place(template, at.xz(Island.Height(at.x, at.y)), turn, scale);

        int lighthouse = maker.AddTemplate("map/Lighthouse", new Bounds(new Vector3(0, 7, 0), new Vector3(36, 14, 36)), levels); // with its beams
        Place(lighthouse, new Vector2(150, 154), 0);
        Place(lighthouse, new Vector2(38, 150), 90, 0.72f);
        Place(lighthouse, new Vector2(228, 116), 180, 0.72f);

        (Vector2 top, Vector2 down) = Island.Ramps[1].Line;
        float turn = Island.Ramps[1].Angle;
        Place(maker.AddTemplate("map/Gate", new Bounds(new Vector3(0, 3.5f, 0), new Vector3(10, 7, 4)), levels), top - down * 2, turn);
        Island.Piece beach = Island.Pieces[0];
        Place(maker.AddTemplate("map/Crane", new Bounds(new Vector3(0, 3, 0), new Vector3(12, 6, 12)), levels), new Vector2(beach.X, beach.Z) + down * (beach.Reach(turn * Maths.DEG_TO_RAD) - 3), turn);
        return maker.Make(levels);
    }
}
