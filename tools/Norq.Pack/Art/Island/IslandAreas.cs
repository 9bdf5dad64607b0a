using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using static Norq.TerrainAreaOfInterests;

namespace Norq.Pack;

/// <summary>
/// Makes the data about the island's owners and objects: six regions, two countries, and the objects in map/Town with their areas.
/// </summary>
static class IslandAreas
{
    /// <summary>Types of map objects, in the same order as in scripts/Places.lua. A scene object's name determines its type.</summary>
    enum Kind { Village, House, Circle, Monolith, Lighthouse, Gallery, Lamp, Boat }

    /// <summary>Centres and owners of the regions: country 1 is the player's, 2 the enemy's.</summary>
    static readonly (float x, float z, byte country)[] s_regions = [(95, 178, 1), (150, 152, 2), (192, 168, 2), (190, 106, 2), (130, 70, 1), (66, 112, 1)];

    public static TerrainAreaOfInterests Make(SceneObject town, Func<float, float, bool> canWalk)
    {
        var maker = new AreasMaker();
        int last = 0;
        foreach (Transform child in town.transform) Add(maker.Things, child, 0, ref last);
        maker.Chunks.AddRange(s_regions.Select(static (_, i) => new TerrainAreaOfInterests.Chunk { name = $"REGION_{i + 1}" }));
        for (int i = 0; i < maker.Things.Count; i++)
        {
            MapObject thing = maker.Things[i];
            int region = RegionAt(thing.position.x, thing.position.z);
            thing.chunk = region - 1;
            thing.country = CountryAt(thing.position.x, thing.position.z);
            maker.Things[i] = thing;
        }
        maker.Regions.AddRange(RegionMaker.Make(Island.SIZE, RegionAt, BorderHeight));
        foreach (WonderChunk region in maker.Regions)
        {
            (float x, float z, region.country) = s_regions[region.id - 1];
            region.position = new Vector3(x, Island.Height(x, z), z);
        }
        // A single leaf keeps houses before their village, so that their cells belong to them.
        return maker.Make("Areas", Island.SIZE, CountryAt, RegionAt, static (x, z) => Island.Pieces[1].Depth(x, z) > 3, canWalk,
            leafSize: maker.Things.Count);
    }

    /// <summary>
    /// Returns the height of borders, a little above the ground. It rises gently at terraces, because the border's ribbon would break at a
    /// vertical edge.
    /// </summary>
    static float BorderHeight(float x, float z)
    {
        float sum = 0;
        for (int i = 0; i < 49; i++) sum += Island.Height(x + (i % 7 - 3) * 1.5f, z + (i / 7 - 3) * 1.5f);
        return sum / 49 + 0.3f;
    }

    /// <summary>Returns the id of the region that contains a point, or 0 if none does.</summary>
    static int RegionAt(float x, float z)
    {
        if (Island.Pieces[1].Depth(x, z) < 2) return 0;
        // Distorts the position, so that the borders between regions are wavy instead of straight.
        (x, z) = (x + 5 * MathF.Sin(z * 0.11f), z + 5 * MathF.Sin(x * 0.09f));
        return 1 + Array.IndexOf(s_regions, s_regions.MinBy(region => (region.x - x) * (region.x - x) + (region.z - z) * (region.z - z)));
    }

    static byte CountryAt(float x, float z) => RegionAt(x, z) is > 0 and int region ? s_regions[region - 1].country : (byte)0;

    /// <summary>Adds the map objects for a transform and its children. Returns the ids of the topmost ones.</summary>
    static int[] Add(List<MapObject> things, Transform transform, int parent, ref int last)
    {
        bool isThing = Enum.TryParse(transform.sceneObject.name, out Kind kind);
        int id = isThing ? ++last : parent, first = things.Count;
        List<int> parts = [];
        // Children are added first, because the area of a village depends on those of its houses.
        foreach (Transform child in transform) parts.AddRange(Add(things, child, id, ref last));
        if (!isThing) return [.. parts];
        Vector3 at = transform.position;
        int reach = kind switch { Kind.House => 2, Kind.Lighthouse or Kind.Boat => 3, Kind.Monolith => 1, _ => 0 };
        var area = new RectInt((int)at.x - reach, (int)at.z - reach, 2 * reach, 2 * reach);
        if (kind is Kind.Village or Kind.Circle)
        {
            IEnumerable<RectInt> areas = things.Skip(first).Select(static part => part.area);
            int left = areas.Min(static a => a.x), right = areas.Max(static a => a.x + a.width);
            int low = areas.Min(static a => a.y), high = areas.Max(static a => a.y + a.height);
            area = new RectInt(left, low, right - left, high - low);
            at = new Vector3((left + right) / 2f, 2.5f, (low + high) / 2f);
        }
        things.Add(new MapObject { id = id, type = (int)kind, parent = parent, children = parts.Count > 0 ? [.. parts] : null, position = at, area = area });
        return [id];
    }
}
