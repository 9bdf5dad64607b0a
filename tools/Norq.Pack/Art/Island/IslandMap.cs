using System.Collections.Generic;
using System.Linq;
using Engine;

namespace Norq.Pack;

/// <summary>The map of the island.</summary>
static class IslandMap
{
    const int CONTROL = 512;

    /// <summary>Kinds of special surfaces: the lake, what is seen between the steps of meadow and rock, and nothing outside the lake.</summary>
    const byte WATER = 0, SHADE = 1, ROCK_SHADE = 2, NOTHING = 255;

    public static IEnumerable<(string name, Object asset)> Make(SourceSet sources)
    {
        Texture2D control = Control();
        yield return ("Control", control);
        TerrainRuntimeData map = Maps.Make("Island", Island.SIZE, Island.Height, Island.IsLand);
        var paint = (Material)sources["map/Paint"];
        paint.SetTexture("_Control", control);
        map.surface.materials = [paint];
        map.surface.shaderVirtualTextureSurface = (Shader)sources["map/Ground"];
        map.specialSurface.materials = [(Material)sources["map/Water"], (Material)sources["map/Shade"], (Material)sources["table/Slate"]];
        byte water = TerrainRuntimeData.EncodeSpecialSurfaceAltitude(Island.WATER), shade = TerrainRuntimeData.EncodeSpecialSurfaceAltitude(Island.WATER + 0.5f);
        map.specialSurface.altitudes = [water, shade, shade];
        byte[] kinds = [.. Enumerable.Range(0, Island.SIZE * Island.SIZE).Select(static i => KindAt(i % Island.SIZE + 0.5f, i / Island.SIZE + 0.5f))];
        map.specialSurface.nodes = QuadTreeMaker.Make(Island.SIZE, 1, QuadTreeMaker.Same(kinds, Island.SIZE), static _ => Maps.Same(Island.WATER));
        yield return ("Island", map);
    }

    static byte KindAt(float x, float z)
    {
        if (Island.Height(x, z) > Island.WATER + 0.5f) return Island.Cover(x, z).rock > 0.3f ? ROCK_SHADE : SHADE;
        return (x - 128) * (x - 128) + (z - 128) * (z - 128) < Island.LAKE * Island.LAKE ? WATER : NOTHING;
    }

    /// <summary>A picture of the whole map that says what covers it: felt in red, sand in green, rock in blue.</summary>
    static Texture2D Control()
    {
        var picture = new Texture2D(CONTROL, CONTROL, GpuFormat.RGBA8) { name = "Control", wrap = GpuWrap.Clamp };
        System.Span<Color32> pixels = picture.GetPixels<Color32>();
        for (int i = 0; i < pixels.Length; i++)
        {
            const float step = (float)Island.SIZE / CONTROL;
            (float felt, float sand, float rock) = Island.Cover((i % CONTROL + 0.5f) * step, (i / CONTROL + 0.5f) * step);
            pixels[i] = new Color32((byte)(felt * 255), (byte)(sand * 255), (byte)(rock * 255), 255);
        }
        return picture;
    }
}
