/*
 * Checks that terrain drawables with missing parts are left out without an exception while
 * complete ones are still drawn. The test builds a map's drawables, removes parts of them and lets
 * IsRed render the map and read the pixel in the middle of the screen.
 */
using Engine;
using Norq.Pack;
using Xunit;

namespace Norq.Tests.Terrain;

public class DrawablesTests
{
    const string PAINT = """
        #shader Test/Paint
        #pass Forward
        #property _Color color 1 1 1 1
        #instance vec4 _MainTex_ST
        #instance float _CrossFade
        #include Common
        #ifdef VERTEX
        void main() { gl_Position = _ViewProjection * objectToWorld() * vec4(vertexPosition, 1); }
        #else
        uniform vec4 _Color;
        out vec4 color;
        void main() { color = _Color; }
        #endif
        """;

    [Fact]
    public void What_lacks_a_part_is_left_out_and_the_rest_is_drawn() => TestEngine.Run(() =>
    {
        var red = new Material(new Shader("paint.glsl", PAINT)) { color = Color.red };
        var maker = new DrawablesMaker();
        // Four cubes share one place. The first has no shader, and the second loses its mesh and
        // the third its material below, so the red can only come from the fourth.
        foreach (Material material in new[] { new Material((Shader?)null), red, red, red })
            maker.Place(maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, material, castsShadows: false)), new Vector3(128, 0, 128), scale: 8);
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        map.drawables = maker.Make(1);
        (map.drawables.meshes[1].mesh, map.drawables.meshes[2].material) = (null, null);
        Assert.True(IsRed(map));

        map = Maps.Flat(TestMap.SIZE);
        map.drawables = maker.Make(1);
        map.drawables.data = null;
        Assert.False(IsRed(map));
    });

    static bool IsRed(TerrainRuntimeData map)
    {
        using var errors = new LogLines();
        using var test = new TestMap(map);
        // A black background has no red, so a high red value means that a cube was drawn.
        test.camera.backgroundColor = Color.black;
        test.Step(2);
        TestEngine.Frame();
        Assert.DoesNotContain(errors, static line => line.Contains("Exception"));
        return TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2).r > 128;
    }
}
