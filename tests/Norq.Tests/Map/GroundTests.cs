using Engine;
using Norq.Pack;
using Xunit;

namespace Norq.Tests.Terrain;

public class GroundTests
{
    [Fact]
    public void The_ground_has_no_gaps_between_squares_of_different_sizes() => TestEngine.Run(() =>
    {
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        byte level = TerrainRuntimeData.EncodeSurfaceAltitude(0);
        byte? LevelOf(int x, int z, int side) => side > 32 || side > 1 && (x + 2 * z) / side % 3 > 0 ? null : level;
        map.surface.altitudes = QuadTreeMaker.Make<byte>(TestMap.SIZE, 1, LevelOf, static _ => (0, 0));
        map.surface.shaderVirtualTextureSurface = Shader.Find("Engine/Unlit");
        using var test = new TestMap(map);
        test.camera.backgroundColor = Color.black;
        var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
        int gaps = 0;
        for (int i = 0; i < 60; i++)
        {
            test.camera.transform.SetPositionAndRotation(new Vector3(128, 40, 128), Quaternion.Euler(60, i * 5.7f, 0));
            test.Step();
            TestEngine.Frame();
            GraphicsDevice.screen.colors[0].Read<Color32>(pixels, area: new RectInt(0, 0, TestEngine.WIDTH, TestEngine.HEIGHT));
            foreach (Color32 pixel in pixels)
                if (pixel.r < 222) gaps++; // white ground is 227; a gap in a quarter of a pixel makes it darker than 222
        }
        Assert.Equal(0, gaps);
    });

    [Fact]
    public void Transparent_water_shows_no_lines_between_its_squares() => TestEngine.Run(() =>
    {
        Color32[] whole = Render(TestMap.SIZE), parts = Render(2);
        int lines = 0;
        for (int i = 0; i < whole.Length; i++)
            if (parts[i].r > whole[i].r + 4) lines++;
        Assert.InRange(lines, 0, 20);

        static Color32[] Render(int square)
        {
            TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
            map.specialSurface.materials = [new Material(Shader.Find("Engine/UnlitTransparent")) { color = new Color(1, 1, 1, 0.5f) }];
            map.specialSurface.altitudes = [TerrainRuntimeData.EncodeSpecialSurfaceAltitude(1)];
            map.specialSurface.nodes =
                QuadTreeMaker.Make<byte>(TestMap.SIZE, 1, (_, _, side) => side > square ? null : (byte)0, static _ => (1, 1));
            using var test = new TestMap(map);
            test.camera.backgroundColor = Color.black;
            test.Step();
            TestEngine.Frame();
            var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
            GraphicsDevice.screen.colors[0].Read<Color32>(pixels, area: new RectInt(0, 0, TestEngine.WIDTH, TestEngine.HEIGHT));
            return pixels;
        }
    });
}
