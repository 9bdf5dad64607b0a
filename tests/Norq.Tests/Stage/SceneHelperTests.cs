/*
 * Tests scene components by creating objects in code, advancing frames of a chosen length and
 * reading back transforms, materials or active states. Expected values depend on those frame
 * lengths, so changing a step means working out the numbers again. Several tests switch components
 * or objects on and off on purpose, because registration, markers and effects react to these
 * moments. Others call a component directly and need no frame at all.
 */
using System.Linq;
using Engine;
using Xunit;

namespace Norq.Tests.Stage;

/// <summary>Tests small components that scenes use, such as billboards and material effects.</summary>
public class SceneHelperTests
{
    [Fact]
    public void A_billboard_faces_the_cameras_final_position_in_each_frame() => TestEngine.Run(() =>
    {
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        AxialBillboard sign = new SceneObject("sign").AddComponent<AxialBillboard>();
        // With this lock the sign stays upright, which is why the height is removed from the
        // direction below. The sign stands at the origin, so the camera's position is also the
        // direction to it.
        sign.lockX = true;
        Tweener.move(camera.sceneObject, new Vector3(20, 10, 0), 1);
        for (int i = 0; i < 4; i++)
        {
            // The tween moves the camera within this frame. The sign must turn after that, or it
            // would face the place where the camera was one frame earlier.
            TestEngine.Frame(0.25f);
            Vector3 direction = camera.transform.position;
            direction.y = 0;
            Assert.Equal(0, Vector3.Angle(sign.transform.forward, direction), 0.1f);
        }
    });

    [Fact]
    public void Identifiers_are_found_while_active_or_registered() => TestEngine.Run(() =>
    {
        SceneObjectIdentifier on = new SceneObject("on").AddComponent<SceneObjectIdentifier>();
        SceneObjectIdentifier off = new SceneObject("off").AddComponent<SceneObjectIdentifier>();
        (on.value, off.value) = ("harbour", "hill");
        off.sceneObject.SetActive(false);
        Assert.Equal((on.sceneObject, null), (SceneObjectIdentifier.Get("harbour"), SceneObjectIdentifier.Get("hill")));

        SceneObjectIdentifierRegister first = new SceneObject("first").AddComponent<SceneObjectIdentifierRegister>();
        SceneObjectIdentifierRegister second = new SceneObject("second").AddComponent<SceneObjectIdentifierRegister>();
        // Both registers are disabled before their lists are filled, so that switching them on
        // later is what registers the entries.
        first.enabled = second.enabled = false;
        // The list mixes an identifier that is already known because it is active, an empty entry
        // and an inactive identifier that can be found only through a register.
        first.identifiers = [on, null!, off];
        second.identifiers = [off];
        using var log = new LogLines();
        first.enabled = true;
        second.enabled = true;
        second.enabled = false;
        // Switching the registers logs exactly two lines, and just the first one reports something
        // that is "already" there.
        Assert.Equal([true, false], log.Select(line => line.Contains("already")));
        // "hill" is still found although the second register was disabled, because the first one
        // still holds it. The empty entry has been dropped from the list, which shrinks from 3 to
        // 2.
        Assert.Equal((off.sceneObject, 2), (SceneObjectIdentifier.Get("hill"), first.identifiers.Count));
        // A component whose object was never active isn't notified when it is destroyed.
        var unseen = new SceneObject("unseen");
        unseen.SetActive(false);
        SceneObjectIdentifier never = unseen.AddComponent<SceneObjectIdentifier>();
        never.value = "cave";
        second.identifiers = [never];
        second.enabled = true;
        Assert.Same(unseen, SceneObjectIdentifier.Get("cave"));
        Object.DestroyNow(unseen);
        // The register is still enabled and the identifier got no notice of its end, so the lookup
        // itself has to notice that the object is gone.
        Assert.Null(SceneObjectIdentifier.Get("cave"));
        first.enabled = false;
        // "harbour" stays because its own object is active. "hill" was kept by the register alone
        // and disappears with it.
        Assert.Equal((on.sceneObject, null), (SceneObjectIdentifier.Get("harbour"), SceneObjectIdentifier.Get("hill")));
        Object.DestroyNow(on.sceneObject);
        Assert.Null(SceneObjectIdentifier.Get("harbour"));
    });

    [Fact]
    public void Objects_whose_unlock_conditions_fail_are_hidden_and_returned() => TestEngine.Run(() =>
    {
        Transform root = new SceneObject("root").transform;
        // Builds a child of root with the given conditions. The active state is set last, so a
        // gate can start hidden.
        UnlockConditionBehaviour Gate(bool isOn, params UnlockCondition[] conditions)
        {
            UnlockConditionBehaviour gate = new SceneObject("gate").AddComponent<UnlockConditionBehaviour>();
            gate.transform.SetParent(root);
            gate.visibleConditions = conditions;
            gate.sceneObject.SetActive(isOn);
            return gate;
        }
        // "has" is met once light is 3. "lacks" is inverted, so it is met until storm is 1.
        UnlockCondition has = new() { name = "light", value = 3 }, lacks = new() { name = "storm", value = 1, inverse = true };
        UnlockConditionBehaviour both = Gate(true, has, lacks), hidden = Gate(false, has), free = Gate(false), asleep = Gate(true, has);
        // A disabled gate is passed over by ValidateChildren: its object stays visible below
        // although light isn't set yet.
        asleep.enabled = false;
        var values = new UnlockValues();
        // Both "both" and "hidden" fail, but the result has just the one that was visible until
        // now. "free" has no conditions and is switched on.
        Assert.Equal([both], UnlockConditionBehaviour.ValidateChildren(root, values));
        Assert.Equal([false, false, true, true], new[] { both, hidden, free, asleep }.Select(gate => gate.sceneObject.activeSelf));
        values.Set("light", 3);
        Assert.Empty(UnlockConditionBehaviour.ValidateChildren(root, values));
        Assert.True(both.sceneObject.activeSelf && hidden.sceneObject.activeSelf);
        values.Set("storm", 1);
        // The storm makes "both" fail again. "asleep" reports false although its condition is met,
        // because the component is disabled.
        Assert.Equal((false, true, false), (both.Validate(values), hidden.Validate(values), asleep.Validate(values)));
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_entrance_switches_its_fog_revealer_and_its_road(bool isShown) => TestEngine.Run(() =>
    {
        DungeonLevelEntrance entrance = new SceneObject("entrance").AddComponent<DungeonLevelEntrance>();
        TerrainWarMaskRevealer revealer = new SceneObject("light").AddComponent<TerrainWarMaskRevealer>();
        revealer.transform.SetParent(entrance.transform);
        revealer.radius = 3;
        // The revealer starts in the opposite state, so the call below has to change it in both
        // cases.
        revealer.sceneObject.SetActive(!isShown);
        entrance.sceneObject.SetActive(isShown);
        // The radius is 8 before the call even if the revealer's object is active. After
        // SetWarMaskActive(true) it is the revealer's own radius of 3.
        Assert.Equal(8, entrance.BoundingRadius);
        entrance.SetWarMaskActive(isShown);
        Assert.Equal((isShown, isShown ? 3 : 8), (revealer.sceneObject.activeSelf, entrance.BoundingRadius));

        Material open = new(Shader.Find("Engine/Lit")), closed = new(open);
        (entrance.road, entrance.roadMaterials) = (new SceneObject("road").AddComponent<LineRenderer>(), [open, closed]);
        // The first road material is for an active road and the second for an inactive one.
        entrance.SetRoadActive(isShown);
        Assert.Same(isShown ? open : closed, entrance.road.sharedMaterial);
    });

    [Theory]
    [InlineData(typeof(HideOnAwake), false, 3)]
    [InlineData(typeof(HideOnPlaying), false, 3)]
    [InlineData(typeof(ResetPositionOnAwake), true, 0)]
    public void Markers_hide_or_move_an_object_only_when_it_is_created(System.Type marker, bool isShown, float x) => TestEngine.Run(() =>
    {
        SceneObject template = SceneObject.CreateTemplate("sign");
        template.AddComponent(marker);
        template.transform.localPosition = new Vector3(3, 0, 0);
        SceneObject sign = Object.Instantiate(template)!;
        // The hiding markers leave x at 3, and the resetting marker leaves the object visible but
        // moves it to 0.
        Assert.Equal((isShown, x), (sign.activeSelf, sign.transform.localPosition.x));
        sign.transform.localPosition = Vector3.one;
        // Switching the object off and on must not trigger the marker again, or the object would
        // vanish or jump back after a script has shown or placed it.
        sign.SetActive(false);
        sign.SetActive(true);
        Assert.Equal((true, 1f), (sign.activeSelf, sign.transform.localPosition.x));
    });

    [Fact]
    public void A_material_effect_lasts_for_its_duration() => TestEngine.Run(() =>
    {
        var body = new SceneObject("body", typeof(MeshRenderer));
        MeshRenderer renderer = body.GetComponent<MeshRenderer>()!;
        Material own = new(Shader.Find("Engine/Lit")), glow = new(Shader.Find("Engine/Lit"));
        renderer.sharedMaterials = [own];
        MaterialEffectPlayer player = body.AddComponent<MaterialEffectPlayer>();
        // The effect lasts 2 seconds and raises "_Glow" from 1 to 3. Each frame of 0.5 seconds
        // adds a quarter of the range: 1.5, 2, 2.5.
        player.SetParams(glow, 2, "_Glow", new Vector2(1, 3));
        // Advances the frames one by one and notes the glow after each. A 0 means that the extra
        // material is gone, whatever value the property block still has.
        float[] Play(int frames)
        {
            var block = new PropertyBlock();
            return [.. Enumerable.Range(0, frames).Select(_ =>
            {
                TestEngine.Frame(0.5f);
                renderer.GetPropertyBlock(block);
                return renderer.sharedMaterials.Length > 1 ? block.GetFloat(Shader.PropertyToID("_Glow")) : 0;
            })];
        }
        player.Play(false, false);
        Assert.Equal([1.5f, 2, 2.5f, 0, 0], Play(5));
        player.Play(false, true); // a held material stays, even if its time ends exactly with a frame
        // The held effect stays at 2.5, the value of the last frame before its end, and doesn't
        // reach 3.
        Assert.Equal([1.5f, 2, 2.5f, 2.5f, 2.5f], Play(5));
        player.Stop(true);
        Assert.Equal([0, 0], Play(2));
        player.Play(true, false);
        // A repeating effect shows 1 in its first frame and returns to 1 after 2.5, so one round
        // takes four frames.
        Assert.Equal([1, 1.5f, 2, 2.5f, 1], Play(5));
        Material frost = new(Shader.Find("Engine/Lit"));
        player.SetParams(frost, 2, "_Glow", new Vector2(1, 3)); // replaces the material "glow"
        // The exchange happens at once, without a frame, and while the effect is running. The
        // renderer must not end up with both materials.
        Assert.Equal([own, frost], renderer.sharedMaterials);
        player.enabled = false;
        Assert.Equal([own], renderer.sharedMaterials);
    });

    [Theory]
    [InlineData(false, 1)]
    [InlineData(true, 2)]
    public void Material_effects_end_correctly_on_recoloured_and_copied_objects(bool holds, int left) => TestEngine.Run(() =>
    {
        var body = new SceneObject("body", typeof(MeshRenderer));
        MeshRenderer renderer = body.GetComponent<MeshRenderer>()!;
        renderer.sharedMaterials = [new(Shader.Find("Engine/Lit"))];
        MaterialEffectPlayer player = body.AddComponent<MaterialEffectPlayer>();
        // The effect lasts 1 second, so the second frame of 0.5 ends exactly on its limit.
        player.SetParams(new(Shader.Find("Engine/Lit")), 1, "_Glow", new Vector2(1, 3));
        player.Play(false, holds);
        TestEngine.Frame(0.5f);
        // Recolouring goes through the renderer's materials while the effect is on. The player
        // must still recognise the one it added, or it could not remove it at the end.
        foreach (Material? material in renderer.materials) material!.color = Color.red;
        // The copy is made halfway, with the extra material already on it. Its own player has to
        // finish the effect, so the same count is expected for both objects.
        MeshRenderer copy = Engine.Object.Instantiate(body)!.GetComponent<MeshRenderer>()!;
        Assert.Equal((2, 2), (renderer.sharedMaterials.Length, copy.sharedMaterials.Length));
        TestEngine.Frame(0.5f);
        Assert.Equal((left, left), (renderer.sharedMaterials.Length, copy.sharedMaterials.Length));
        var values = new PropertyBlock();
        copy.GetPropertyBlock(values);
        // The value is 1 + 0.5 * (3 - 1) = 2, written at half time. The last frame removes or
        // holds the material without writing another value.
        Assert.Equal(2, values.GetFloat(Shader.PropertyToID("_Glow")));
    });

    [Fact]
    public void A_weapon_that_is_put_down_loses_the_glow_of_its_owner() => TestEngine.Run(() =>
    {
        SceneObject body = new("body", typeof(MeshRenderer)), sword = new("sword", typeof(MeshRenderer));
        sword.transform.SetParent(body.transform);
        MaterialEffectPlayer player = body.AddComponent<MaterialEffectPlayer>();
        player.SetParams(new(Shader.Find("Engine/Lit")), 1, "_Glow", new Vector2(1, 3));
        player.Play(true, false);
        // The renderers have no materials of their own, so the count is 1 with the glow and 0
        // without it.
        int[] Count() => [.. new[] { body, sword }.Select(part => part.GetComponent<MeshRenderer>()!.sharedMaterials.Length)];
        TestEngine.Frame();
        Assert.Equal([1, 1], Count());
        sword.transform.SetParent(null);
        // The player must be told about the new hierarchy. It then takes the glow off the sword at
        // once and leaves it on the body.
        player.UpdateRenderers();
        Assert.Equal([1, 0], Count());
    });

    [Fact]
    public void A_metrics_box_snaps_to_whole_units() => TestEngine.Run(() =>
    {
        var box = new SceneObject("box", typeof(MeshFilter), typeof(MetricsBuilder));
        MetricsBuilder size = box.GetComponent<MetricsBuilder>()!;
        (size.x, size.y, size.z) = (3, 2, 1);
        box.transform.position = new Vector3(0.2f, 0.7f, 5.9f);
        TestEngine.Frame();
        Mesh mesh = box.GetComponent<MeshFilter>()!.sharedMesh!;
        // The box's edges land on whole units, so an odd size puts its centre on a half: x = -0.5
        // spans -2 to 1, and z = 5.5 spans 5 to 6.
        Assert.Equal((new Vector3(-0.5f, 0, 5.5f), "Cube_3x2x1", new Vector3(3, 2, 1)), (box.transform.position, mesh.name, mesh.bounds.size));
        // All faces point outwards.
        for (int i = 0; i < 36; i += 3)
        {
            Vector3 a = mesh.vertices[mesh.triangles[i]], b = mesh.vertices[mesh.triangles[i + 1]], c = mesh.vertices[mesh.triangles[i + 2]];
            // The cross product is the triangle's normal, and a + b + c points from the origin
            // inside the box towards the triangle. A positive product means that both point the
            // same way. The 36 indices are 12 triangles, two for each side.
            Assert.True(Vector3.Dot(Vector3.Cross(b - a, c - a), a + b + c) > 0, $"triangle {i / 3}");
        }
    });

    [Fact]
    public void Frame_rates_are_averaged_over_a_range_of_frames() => TestEngine.Run(() =>
    {
        FPSCounter counter = new SceneObject("counter").AddComponent<FPSCounter>();
        counter.frameRange = 4;
        Assert.Equal(0, counter.GetAverageFPS());
        TestEngine.Frame(1 / 60f);
        TestEngine.Frame(1 / 60f);
        // The sum is divided by the whole range even if it isn't filled yet: (60 + 60) / 4 = 30.
        Assert.Equal(30, counter.GetAverageFPS());
        TestEngine.Frame(1 / 30f);
        TestEngine.Frame(0);
        // A frame without duration counts as a rate of 0 and causes no division by zero: (60 + 60
        // + 30 + 0) / 4 = 37.5.
        Assert.Equal(37.5f, counter.GetAverageFPS());
    });

    [Theory]
    [InlineData(5, 0.5f)]
    [InlineData(10, 10)]
    [InlineData(30, 20.5f)]
    [InlineData(50, 21.5f)]
    public void Signs_are_scaled_by_the_curve_for_the_cameras_height(float height, float scale) => TestEngine.Run(() =>
    {
        static AnimationCurve Line(float from)
        {
            // The curve's value is "from" plus the position on the curve, so a result shows which
            // curve was used and where. It runs to 2 because heights above the last limit go
            // beyond 1.
            var line = AnimationCurve.Linear(0, from, 2, from + 2);
            return line;
        }
        var curves = new TerrainHUDScaleCurves
        {
            curveInfoes =
            [
                new() { maxY = 10, curve = Line(0) }, new() { maxY = 20, curve = Line(10) }, new() { maxY = 40, curve = Line(20) },
            ],
        };
        // The position is the height's share of its range. Height 30 is halfway between 20 and 40,
        // giving 20.5. Height 10 equals the first limit and already belongs to the second curve,
        // at 0. Height 50 continues the last curve at (50 - 20) / 20 = 1.5.
        Assert.Equal(scale, curves.GetScale(height), 4);
        // Without curves the signs keep their normal size.
        Assert.Equal(1, new TerrainHUDScaleCurves { curveInfoes = [] }.GetScale(height));
    });
}
