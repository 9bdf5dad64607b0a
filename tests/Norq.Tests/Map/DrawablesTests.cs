/*
 * Checks which meshes of a map's drawables reach the screen, and where. DrawablesMaker collects
 * meshes, templates and placements, and Make turns them into data that a test may then damage or
 * rearrange. Most tests hand this data to IsRed, which builds a TestMap, renders it and looks for
 * a red object at the centre of the screen. Where the number of instances matters, a test drives a
 * TerrainDrawablesRenderer itself and reads its count after Update.
 */
using Engine;
using Norq.Pack;
using Xunit;

namespace Norq.Tests.Terrain;

public class DrawablesTests
{
    /// <summary>
    /// Draws a plain colour without light, so the pixel read by IsRed depends only on whether the
    /// object is there. The instance properties are declared but not used in the output.
    /// </summary>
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
    public void Drawables_with_missing_parts_are_skipped_and_the_others_are_drawn() => TestEngine.Run(() =>
    {
        var red = new Material(new Shader("paint.glsl", PAINT)) { color = Color.red };
        var maker = new DrawablesMaker();
        foreach (Material material in new[] { new Material((Shader?)null), red, red, red })
        {
            int cube = maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, material, castsShadows: false));
            maker.Place(cube, new Vector3(128, 0, 128), scale: 8);
        }
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        // The first material has no shader, and the next two entries lose their mesh and their
        // material below. Only the fourth cube stays intact, so a red pixel shows that the loop
        // goes on after a broken entry.
        map.drawables = maker.Make(1);
        (map.drawables.meshes[1].mesh, map.drawables.meshes[2].material) = (null, null);
        Assert.True(IsRed(map));

        map = Maps.Flat(TestMap.SIZE);
        map.drawables = maker.Make(1);
        map.drawables.data = null;
        Assert.False(IsRed(map));
    });

    [Fact]
    public void The_shader_of_plants_works_without_a_map() => TestEngine.Run(() =>
    {
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, Color.red);
        var thing = new SceneObject("thing", typeof(MeshFilter), typeof(MeshRenderer));
        thing.transform.position = new Vector3(0, 0, 3);
        thing.GetComponent<MeshFilter>()!.mesh = StandardMeshes.cube;
        thing.GetComponent<MeshRenderer>()!.sharedMaterial =
            new Material(new Shader("Plant.glsl", Repository.MapShader("Plant")!, Repository.MapShader)) { color = Color.blue };
        TestEngine.Frame();
        // The background is red and the cube is blue, so a red value of 0 means that the shader
        // compiled and covered the centre.
        Assert.Equal(0, TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2).r);
    });

    [Theory]
    [InlineData(50)]
    [InlineData(90)]
    public void Only_objects_near_the_view_or_with_shadows_in_it_are_drawn(float sun) => TestEngine.Run(() =>
    {
        var maker = new DrawablesMaker();
        int thing = maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, new Material(Shader.Find("Engine/Unlit")), castsShadows: true));
        // Fills the map with 64 x 64 cubes, 4 units apart, so there is one cube per 16 square
        // units.
        for (int i = 0; i < 4096; i++) maker.Place(thing, new Vector3(2 + i % 64 * 4, 0, 2 + i / 64 * 4));
        using var drawables = new TerrainDrawablesRenderer(default, maker.Make(1));
        using var test = new TestMap();
        new SceneObject("sun", typeof(Light)).transform.rotation = Quaternion.Euler(sun, 30, 0);
        test.Step();
        drawables.Update(test.view.View, 1, []);
        // About 59 cubes fit into that area. The upper limit leaves room for cubes whose shadows
        // reach into the view, but is far below the 4096 that exist.
        Assert.InRange(drawables.visible, 60, 250); // 23 x 41 units are in view
    });

    [Fact]
    public void Shaders_can_ignore_instance_values() => TestEngine.Run(() =>
    {
        var maker = new DrawablesMaker();
        var red = new Material(Shader.Find("Engine/Unlit")) { color = Color.red };
        int cube = maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, red, castsShadows: false));
        maker.Place(cube, new Vector3(128, 0, 128), scale: 8);
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        map.drawables = maker.Make(1);
        Assert.True(IsRed(map)); // this shader reads the instance's matrix, but none of its other values
    });

    [Theory]
    [InlineData(0, 0, 1, 1)]
    [InlineData(0, 1, 0.25f, 2)] // while the level of detail changes, the trees' old and new meshes are both drawn
    [InlineData(1, 2, 0.25f, 2)]
    [InlineData(2, 3, 0.25f, 1)] // the trees have only three meshes, and none for the fourth level of detail
    [InlineData(3, 2, 0.25f, 1)]
    [InlineData(3, 3, 1, 0)]
    public void Each_level_of_detail_shows_its_variant(int level, int last, float fade, int variants) => TestEngine.Run(() =>
    {
        var material = new Material(Shader.Find("Engine/Unlit"));
        var maker = new DrawablesMaker();
        int AddVariant() => maker.AddMesh(StandardMeshes.cube, material, castsShadows: false);
        int tree = maker.AddTemplate(AddVariant(), AddVariant(), AddVariant());
        // The trees stand in ten columns and five rows, one unit apart, all in view of the camera
        // above them.
        for (int i = 0; i < 50; i++) maker.Place(tree, new Vector3(i % 10, 0, i / 10), turn: i, scale: 0.5f);
        using var drawables = new TerrainDrawablesRenderer(default, maker.Make(4));
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new Vector3(5, 30, 3), Quaternion.Euler(90, 0, 0));
        // The view is filled by hand instead of by the camera system, so that the levels and the
        // fade are exactly those of the test case.
        MapView view = default;
        view.Update(FrustumPlanes.FromCamera(camera), default, default, (DetailsLevel)level, (DetailsLevel)last, fade, Vector3.down);
        drawables.Update(view, 1, []);
        Assert.Equal(50 * variants, drawables.visible);
        // The radius of 1.1 covers neighbours at distance 1 but not the diagonal ones at 1.41. The
        // second obstacle has a radius of 0 at the origin, where the first tree stands, and must
        // not hide it.
        drawables.Update(view, 2, [new TerrainDrawableObstacle { position = new Vector3(3, 0, 2), radius = 1.1f }, default]);
        Assert.Equal(45 * variants, drawables.visible); // the obstacle hides the tree at its centre and the four trees next to it
    });

    [Fact]
    public void Meshes_that_only_cast_shadows_are_not_visible() => TestEngine.Run(() =>
    {
        var red = new Material(new Shader("paint.glsl", PAINT)) { color = Color.red };
        var maker = new DrawablesMaker();
        maker.Place(maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, red, castsShadows: true)), new Vector3(128, 0, 128), scale: 8);
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        map.drawables = maker.Make(1);
        Assert.True(IsRed(map));
        // Each call of IsRed(map) builds a new TestMap, so this change to the same data takes
        // effect in the next call.
        map.drawables.meshes[0].shadow = ShadowCastingMode.OnlyShadow;
        Assert.False(IsRed(map));
    });

    [Theory]
    [InlineData(1)]
    [InlineData(-1)]
    public void A_mirrored_part_shows_its_front_faces(float side) => TestEngine.Run(() =>
    {
        var roof = new Mesh();
        roof.SetVertices([new(-0.5f, 0, -0.5f), new(-0.5f, 0, 0.5f), new(0.5f, 0, 0.5f), new(0.5f, 0, -0.5f)]);
        roof.SetIndices([0, 1, 2, 3], MeshTopology.Quads);
        var maker = new DrawablesMaker();
        int house = maker.AddTemplate(maker.AddMesh(roof, new Material(Shader.Find("Engine/Unlit")) { color = Color.red }, castsShadows: false));
        maker.Place(house, new Vector3(128, 0.5f, 128), scale: 8);
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        map.drawables = maker.Make(1);
        // A scale of -1 reverses the winding of the quad. Unless the renderer makes up for that,
        // the camera would look at the back of the roof and see nothing.
        map.drawables.templateItems[0].scale = new Vector3(side, 1, 1);
        Assert.True(IsRed(map));
    });

    [Fact]
    public void Parts_of_a_group_are_placed_relative_to_it() => TestEngine.Run(() =>
    {
        var red = new Material(new Shader("paint.glsl", PAINT)) { color = Color.red };
        var maker = new DrawablesMaker();
        int cube = maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, red, castsShadows: false));
        // The cube is 4 units beside the centre of the view, so it isn't seen until the group
        // moves it there.
        maker.Place(cube, new Vector3(124, 0, 128), turn: 90);
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        TerrainRuntimeData.TerrainDrawables drawables = map.drawables = maker.Make(1);
        Assert.False(IsRed(map));
        // Replaces the cube by a group that contains it.
        drawables.templates = [new() { ptr = 1, len = 1, Lod = 1, IsNested = true }, .. drawables.templates];
        // The new group is template 0, which the existing placement refers to, and the cube has
        // become template 1. The group's ptr selects this part, appended as item 1, and the part's
        // Ptr selects the cube. Because the placement is turned by 90 degrees, the translation
        // along z points along x: 124 + 4 = 128.
        var part = new TerrainRuntimeData.DrawableTemplateItem { Ptr = 1, translation = new Vector3(0, 0, 4), scale = Vector3.one };
        drawables.templateItems = [.. drawables.templateItems, part];
        Assert.True(IsRed(map));
    });

    [Fact]
    public void Obstacles_end_with_their_map_and_their_handles_are_invalid_on_the_next() => TestEngine.Run(() =>
    {
        var red = new Material(new Shader("paint.glsl", PAINT)) { color = Color.red };
        var maker = new DrawablesMaker();
        var position = new Vector3(128, 0, 128);
        maker.Place(maker.AddTemplate(maker.AddMesh(StandardMeshes.cube, red, castsShadows: false)), position, scale: 8);
        TerrainRuntimeData data = Maps.Flat(TestMap.SIZE);
        data.drawables = maker.Make(1);
        using var map = new TestMap(data);
        TerrainSystem terrain = map.world.System<TerrainSystem>();
        Norq.Utils.Handle old = terrain.CreateObstacle(position, 1);
        Assert.False(IsRed(map));
        // Initializing with the same data still counts as a new map, so the obstacle must be gone
        // and the cube visible again.
        terrain.Init(data);
        Assert.True(IsRed(map));
        terrain.CreateObstacle(position, 1);
        // The old handle must not match the new obstacle, even if that one occupies the same place
        // in the list. Otherwise the cube would reappear.
        terrain.RemoveObstacle(old);
        Assert.False(IsRed(map));
    });

    static bool IsRed(TerrainRuntimeData map)
    {
        // The map is disposed after each check, so a test can call this repeatedly with changed
        // data.
        using var test = new TestMap(map);
        return IsRed(test);
    }

    static bool IsRed(TestMap test)
    {
        using var errors = new LogLines();
        test.camera.backgroundColor = Color.black;
        test.Step(2);
        TestEngine.Frame();
        // A skipped drawable could also be explained by an error that was merely logged, so the
        // log has to be free of exceptions before the pixel counts.
        Assert.DoesNotContain(errors, static line => line.Contains("Exception"));
        return TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2).r > 128;
    }
}
