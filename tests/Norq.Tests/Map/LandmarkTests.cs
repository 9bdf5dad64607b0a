using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Pack;
using Norq.TerrainEditor;
using Norq.Tests.Content;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Terrain;

/// <summary>Whenever it is enabled, records a point in front of its object. The point depends on position, rotation and scale.</summary>
[Stored]
sealed partial class Sleeper : Engine.Behaviour
{
    public static readonly List<Vector3> woken = [];

    protected override void OnEnable() => woken.Add(transform.TransformPoint(Vector3.forward));
}

/// <summary>Whenever it is enabled, records the number of the current frame, and blocks for 3 ms.</summary>
[Stored]
sealed partial class SlowSleeper : Engine.Behaviour
{
    public static readonly List<int> frames = [];

    protected override void OnEnable()
    {
        frames.Add(Time.frameCount);
        System.Threading.Thread.Sleep(3);
    }
}

/// <summary>Scene objects that are created from a map's records.</summary>
public class LandmarkTests
{
    static readonly Bounds s_box = new(new Vector3(0, 1, 0), Vector3.one * 2);
    static readonly Vector3 s_centre = new(128, 0, 128);

    static SceneObject Template(params Type[] parts)
    {
        Framework.CreateEntityParents(1);
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        var template = new SceneObject("tower", parts);
        var shelf = new SceneObject("shelf");
        shelf.SetActive(false);
        template.transform.SetParent(shelf.transform, false);
        return template;
    }

    static TestMap MapWith(SceneObject? template, params (Vector3 at, float turn, float scale)[] objects)
    {
        var maker = new SceneObjectsMaker();
        int number = maker.AddTemplate(template, s_box, levels: 4);
        foreach ((Vector3 at, float turn, float scale) in objects) maker.Place(number, at, turn, scale);
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        map.sceneObjects = maker.Make(4);
        return new TestMap(map);
    }

    static void Frames(TestMap map, int count = 4)
    {
        for (int i = 0; i < count; i++)
        {
            map.Step();
            TestEngine.Frame();
        }
    }

    /// <summary>All towers. <see cref="Framework.DefaultTransform"/> alternates between two parents, so both are searched.</summary>
    static TerrainTower[] Shown =>
        [.. Enumerable.Range(0, 2).SelectMany(static _ => Framework.DefaultTransform!.GetComponentsInChildren<TerrainTower>())];

    [Fact]
    public void Objects_follow_the_view_and_stay_while_a_script_holds_them() => TestEngine.Run(() =>
    {
        // The second object overlaps four chunks, but is created only once.
        using TestMap map = MapWith(
            Template(typeof(TerrainTower), typeof(TerrainSceneObject)), (s_centre + new Vector3(4, 0, 8), 90, 2), (s_centre, 0, 1));
        TerrainSystem terrain = map.world.System<TerrainSystem>();
        Frames(map);
        Assert.Equal(2, Shown.Length);
        Transform large = Shown.Single(static tower => tower.transform.position.z > 130).transform;
        Assert.Equal((new Vector3(132, 0, 136), 2f, GameLayers.TERRAIN), (large.position, large.localScale.x, large.sceneObject.layer));
        Assert.Equal(90, large.eulerAngles.y, 1e-3f);

        // From (128, 132), the towers are 4 and 5.7 away. The limits below are squared distances.
        var from = new Vector2(128, 132);
        Assert.False(terrain.TryTakeUserdata(typeof(TerrainTower), from, 16, out Handle handle, out Object? taken));
        Assert.Equal((Handle.INVALID, null), (handle, taken));
        Assert.False(terrain.TryTakeUserdata(typeof(TerrainUserdataBase), from, 25, out _, out _));
        Assert.True(terrain.TryTakeUserdata(typeof(TerrainTower), from, 25, out handle, out taken));
        Assert.False(terrain.TryTakeUserdata(typeof(TerrainTower), from, 25, out _, out _)); // the previous call has reserved the tower

        map.Look(new Vector3(20, 20, 20), 90);
        Frames(map);
        Assert.Same(taken, Assert.Single(Shown));
        terrain.ReleaseUserdata(handle);
        terrain.ReleaseUserdata(handle);
        Frames(map);
        Assert.Empty(Shown);

        map.Look(new Vector3(128, 20, 128), 90);
        Frames(map, 1);
        Assert.Contains(taken, Shown); // one frame is enough, because the object comes from the pool
        for (int i = 0; i < 2; i++) Assert.True(terrain.TryTakeUserdata(typeof(TerrainTower), from, 50, out handle, out _));
        terrain.Clear();
        Assert.Empty(Shown);
        Assert.Throws<NullReferenceException>(() => terrain.ReleaseUserdata(handle)); // because there is no map

        // On the next map the old handle is invalid.
        terrain.Init(map.data);
        Frames(map);
        for (int i = 0; i < 2; i++) Assert.True(terrain.TryTakeUserdata(typeof(TerrainTower), from, 50, out _, out _));
        terrain.ReleaseUserdata(handle);
        map.Look(new Vector3(20, 20, 20), 90);
        Frames(map);
        Assert.Equal(2, Shown.Length);
    });

    /// <summary>
    /// Components such as obstacles and animals start at their object's position, so it must be set before they are enabled.
    /// This also applies to objects from the pool.
    /// </summary>
    [Fact]
    public void Objects_are_moved_to_their_position_before_they_are_enabled() => TestEngine.Run(() =>
    {
        using TestMap map = MapWith(Template(typeof(Sleeper)), (s_centre, 90, 2));
        Sleeper.woken.Clear();
        foreach (float x in (float[])[128, 20, 128])
        {
            map.Look(new Vector3(x, 20, x), 90);
            Frames(map);
        }
        Assert.Equal(2, Sleeper.woken.Count);
        Assert.All(Sleeper.woken, static point => Assert.Equal(0, (point - s_centre - new Vector3(2, 0, 0)).magnitude, 1e-3f));
    });

    [Fact]
    public void Objects_that_are_slow_to_enable_are_created_one_per_frame() => TestEngine.Run(() =>
    {
        using TestMap map = MapWith(
            Template(typeof(SlowSleeper)), (s_centre, 0, 1), (s_centre + Vector3.right, 0, 1), (s_centre + Vector3.forward, 0, 1));
        SlowSleeper.frames.Clear();
        for (int i = 0; i < 8; i++) TestEngine.Frame();
        Assert.Equal((3, 3), (SlowSleeper.frames.Count, SlowSleeper.frames.Distinct().Count()));
    });

    [Fact]
    public void The_sand_table_has_layers_for_different_kinds_of_objects() => TestEngine.Run(() =>
    {
        SceneObject template = Template(typeof(TerrainTower), typeof(TerrainSceneObject));
        using TestMap map = MapWith(template, (s_centre, 0, 1));
        AreaOfInterestSystem areas = map.world.System<AreaOfInterestSystem>();
        areas.Init(new AreasMaker().Make("Areas", TestMap.SIZE,
            static (_, _) => 0, static (_, _) => 7, static (_, _) => true, static (_, _) => true));
        map.Look(new Vector3(128, 300, 128), 90);
        Frames(map);
        TerrainTower tower = Assert.Single(Shown);
        TerrainSceneObject terrainObject = tower.GetComponent<TerrainSceneObject>()!;
        int LayerOf(TerrainSceneObject.RenderMask mask)
        {
            terrainObject.mask = mask;
            Frames(map, 1);
            return tower.sceneObject.layer - Layers.Find("TerrainMask0");
        }
        Assert.Equal([0, 2, 1, 2, 1], Enum.GetValues<TerrainSceneObject.RenderMask>().Select(LayerOf));
        areas.SetAreaMark(7, 3);
        Assert.Equal(4, LayerOf(TerrainSceneObject.RenderMask.TOWER));
        areas.FocusMark = 3;
        Assert.Equal(3, LayerOf(TerrainSceneObject.RenderMask.WONDER));
    });

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(2)]
    public void Objects_that_are_removed_while_they_are_created_leave_nothing_behind(int frames) => TestEngine.Run(() =>
    {
        SceneObject template = Template(typeof(TerrainTower));
        using TestMap map = MapWith(template, (s_centre, 0, 1));
        map.Step();
        Frames(map, frames);
        map.Look(new Vector3(20, 20, 20), 90);
        Frames(map);
        Assert.Empty(Shown);

        map.Look(new Vector3(128, 20, 128), 90);
        map.Step();
        Object.Destroy(template);
        Frames(map);
        map.world.System<TerrainSystem>().Clear();
        Frames(map);
        Assert.Empty(Shown);
    });

    [Fact]
    public void Named_templates_are_loaded_while_their_objects_are_in_view() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        Framework.CreateEntityParents(1);
        Archive.ArchiveSystem archive = ArchiveSystemTests.Open("d");
        var maker = new SceneObjectsMaker();
        int known = maker.AddTemplate("the template of d", s_box, levels: 4);
        int lost = maker.AddTemplate("unknown", s_box, levels: 4), none = maker.AddTemplate("", s_box, levels: 4);
        foreach (int template in (int[])[known, known, lost, none]) maker.Place(template, s_centre);
        TerrainRuntimeData data = Maps.Flat(TestMap.SIZE);
        data.sceneObjects = maker.Make(4);
        using var log = new LogLines();
        using var map = new TestMap(data);
        void AssertReaches(string usage, params string[] names)
        {
            static string[] Names() => [.. Enumerable.Range(0, 2)
                .SelectMany(static _ => Framework.DefaultTransform!.Cast<Transform>())
                .Select(static thing => thing.sceneObject.name)];
            // Loading and copying run in the background.
            for (int i = 0; i < 1000 && (ArchiveSystemTests.Usage(archive) != usage || Names().Length != names.Length); i++) Step();
            for (int i = 0; i < 4; i++) Step();
            Assert.Equal((usage, string.Join(" ", names)), (ArchiveSystemTests.Usage(archive), string.Join(" ", Names())));
        }
        void Step()
        {
            Frames(map, 1);
            archive.Advance();
        }
        AssertReaches("d1/1, ", "d", "d"); // both objects share one load
        map.Look(new Vector3(20, 20, 20), 90);
        AssertReaches(", d");
        map.Look(new Vector3(128, 20, 128), 90);
        AssertReaches("d1/1, ", "d", "d");
    });
}
