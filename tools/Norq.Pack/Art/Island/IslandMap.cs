/*
 * Assembles the island's runtime map and yields it with the textures, meshes and data that go with
 * it. A single walking rule, made from Island's ground plus blocked squares around houses and the
 * barn, is handed to the map, the forest and the areas, so that they agree on where units can go.
 * Surfaces come first, then cliffs, plants and landmarks are attached to the same map object, and
 * only then is it yielded. As an iterator, it does each step only when the caller asks for the
 * next asset.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;

namespace Norq.Pack;

/// <summary>The map of the island.</summary>
static class IslandMap
{
    const int CONTROL = 512, LEVELS = 5;
    /// <summary>Units can't walk within this distance of a house's centre, in x and z.</summary>
    const float HOUSE = 2.5f;
    /// <summary>Units can't walk within these distances of the barn's centre, in x and z. The barn is longer from west to east.</summary>
    static readonly Vector2 BARN = new(4, 3.5f);
    /// <summary>Position of a narrow gap in which units would get stuck. The gap is blocked as if a house stood there.</summary>
    static readonly Vector3 GAP = new(140.3f, 6.5f, 174.6f);

    public static IEnumerable<(string name, Object asset)> Make(SourceSet sources)
    {
        Texture2D control = Control();
        yield return ("Control", control);
        var town = (SceneObject)sources["map/Town"];
        // Houses are found by the exact name "House", so renaming one in the town makes its ground
        // walkable. GAP joins the list and so also reaches IslandEdges.
        Vector3[] houses = [.. town.GetComponentsInChildren<Transform>(true)
            .Where(static thing => thing.sceneObject.name == "House").Select(static house => house.position), GAP];
        Vector3 barn = ((SceneObject)sources["map/Harbour"]).transform.Find("Barn")!.position;
        bool IsBarn(float x, float z) => MathF.Abs(x - barn.x) < BARN.x && MathF.Abs(z - barn.z) < BARN.y;
        // The larger of the two offsets makes this a square, not a circle: a house at x = 100
        // blocks from 97.5 to 102.5, both ends excluded.
        bool IsHouse(float x, float z) => houses.Any(house => MathF.Max(MathF.Abs(x - house.x), MathF.Abs(z - house.z)) < HOUSE);
        bool CanWalk(float x, float z) => Island.CanWalk(x, z) && !IsBarn(x, z) && !IsHouse(x, z);
        TerrainRuntimeData map = Maps.Make("Island", Island.SIZE, Island.Height, CanWalk, Island.TileHeight);
        var paint = (Material)sources["map/Paint"];
        paint.SetTexture("_Control", control);
        map.surface.materials = [paint];
        map.surface.shaderVirtualTextureTable = (Shader)sources["map/PageTable"];
        map.surface.shaderVirtualTextureSurface = (Shader)sources["map/Ground"];
        map.specialSurface.materials = [(Material)sources["map/Water"]];
        map.specialSurface.altitudes = [TerrainRuntimeData.EncodeSpecialSurfaceAltitude(Island.WATER)];
        // One byte per tile, row by row along x and sampled at the tile's centre. Lake tiles get
        // 0, the index of the only water material and altitude above; the others get 255.
        byte[] kinds = [.. Enumerable.Range(0, Island.SIZE * Island.SIZE)
            .Select(static i => (byte)(IsLake(i % Island.SIZE + 0.5f, i / Island.SIZE + 0.5f) ? 0 : 255))];
        map.specialSurface.nodes = QuadTreeMaker.Make(Island.SIZE, 1, QuadTreeMaker.Same(kinds, Island.SIZE), static _ => Maps.Same(Island.WATER));
        map.wind = new Vector4(1, 0, 0.3f, 0.05f);

        var cliffs = new DrawablesMaker();
        foreach ((Mesh mesh, Vector3 at) in IslandCliffs.Make())
        {
            yield return (mesh.name, mesh);
            // The same mesh fills all five slots of the template, so a cliff has no simpler look.
            int number = cliffs.AddMesh(mesh, (Material)sources["map/Cliff"], castsShadows: true);
            cliffs.Place(cliffs.AddTemplate(number, number, number, number, number), at);
        }
        map.terraces = cliffs.Make(LEVELS);

        var plants = new DrawablesMaker();
        int AddPlantMesh(string mesh, string material) =>
            plants.AddMesh((Mesh)sources[$"table/shapes/{mesh}"], (Material)sources[$"map/{material}"], castsShadows: true);
        // The detailed tree takes the first slot and the simple one the other two. Plant picks
        // among these three templates at random, for the leaf colours.
        int[] trees = [.. new[] { "Leaf", "LeafDark", "LeafLight" }
            .Select(leaf => (near: AddPlantMesh("Tree", leaf), far: AddPlantMesh("FarTree", leaf)))
            .Select(look => plants.AddTemplate(look.near, look.far, look.far))];
        int stone = AddPlantMesh("Stone", "Stone");
        IslandForest.Plant(plants, trees, plants.AddTemplate(stone, stone), CanWalk);
        // Must come after Plant, which fills the maker with the placed trees and rocks.
        map.drawables = plants.Make(LEVELS);
        map.sceneObjects = IslandLandmarks.Make(LEVELS);
        yield return ("Island", map);
        yield return ("Plots", IslandTown.Make());
        yield return ("Edges", IslandEdges.Make(houses));
        yield return ("Areas", IslandAreas.Make(town, CanWalk));
    }

    /// <summary>
    /// The circle around the map's centre keeps low ground farther out from counting as lake.
    /// Squares are compared, which needs no root.
    /// </summary>
    static bool IsLake(float x, float z) => Island.TileHeight(x, z) < Island.WATER && (x - 128) * (x - 128) + (z - 128) * (z - 128) < Island.LAKE * Island.LAKE;

    /// <summary>Makes a texture that says how much of each material covers the ground: red = felt, green = sand, blue = rock.</summary>
    static Texture2D Control()
    {
        var texture = new Texture2D(CONTROL, CONTROL, GpuFormat.RGBA8) { name = "Control", wrap = GpuWrap.Clamp };
        Span<Color32> pixels = texture.GetPixels<Color32>();
        for (int i = 0; i < pixels.Length; i++)
        {
            // The cast prevents an integer division, which would drop the fraction. Adding 0.5
            // samples each pixel at its centre.
            const float step = (float)Island.SIZE / CONTROL;
            (float felt, float sand, float rock) = Island.Cover((i % CONTROL + 0.5f) * step, (i / CONTROL + 0.5f) * step);
            // Converting to byte cuts off decimals, so 0.5 becomes 127. Shares must stay within 0
            // to 1 to fit.
            pixels[i] = new Color32((byte)(felt * 255), (byte)(sand * 255), (byte)(rock * 255), 255);
        }
        return texture;
    }
}
