/*
 * Checks how units become GPU records, and how these records look on the screen. Parade holds a
 * world with the GPUAnimationSystem, and its Add builds a visible unit that a callback can change.
 * After an update, the tests inspect animation state, draws and record rows, or render a frame and
 * read pixels. Box supplies figures with a mesh and materials for the rendering tests, while the
 * others use Walker, which has neither. Components must be set before World.Update, and the update
 * must precede the rendered frame.
 */
using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Tests.Content;
using Norq.Tests.Terrain;
using Norq.Utils;
using Xunit;
using Animation = Norq.UnitData.Animation;

namespace Norq.Tests.Units;

/// <summary>The records that the GPU draws units from, and the rendered result.</summary>
public class DrawingTests
{
    /// <summary>An entity world for drawing units, which don't move or act.</summary>
    sealed class Parade : IDisposable
    {
        /// <summary>
        /// Created before the constructor body runs, which needs it to get the drawing system.
        /// </summary>
        public readonly World world = new("parade");
        public readonly GPUAnimationSystem drawing;

        public Parade() => drawing = world.System<GPUAnimationSystem>();

        public Entity Add(UnitData? data, Action<EntityRow>? change = null)
        {
            Entity unit = new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), data, 1)
                .InitializeRenderer(Color.white, drawBehind: true).Build(LocalTransform.Identity);
            // Set by hand, because this world isn't given a system that determines what is in
            // view.
            world.Get<Visibility>(unit).value = true;
            // Runs last, so a test can override everything set above, including the visibility.
            change?.Invoke(world.Entities[unit]);
            return unit;
        }

        public void Dispose() => world.Dispose();
    }

    /// <summary>
    /// Each access creates new data, so a test can modify one figure without affecting another. The
    /// clips start at frames 1, 61 and 121.
    /// </summary>
    static UnitData Walker => new()
    {
        animation = Figures.Moving(("Idle", 60), ("Run", 60), ("Attack", 3)),
        animator = new UnitAnimationData { speeds = [new() { animation = Animation.RUN, value = 2 }] },
    };

    [Fact]
    public void Clips_loop_and_start_with_a_transition_from_the_previous_pose() => TestEngine.Run(() =>
    {
        using var parade = new Parade();
        Entity unit = parade.Add(Walker);
        UnitAnimatorBlob clips = parade.world.Get<Unit>(unit).animation.Value;
        // The test keeps these refs across updates, so they must stay valid: don't add or remove
        // units or components below.
        ref GPUAnimationController controller = ref parade.world.Get<GPUAnimationController>(unit);
        ref GPUAnimationTransition fade = ref parade.world.Get<GPUAnimationTransition>(unit);
        // Local functions can't capture ref locals, so Play and Steps get the components from the
        // world again.
        void Play(Animation animation) => parade.world.Get<GPUAnimationController>(unit).TryPlay(clips.clips[(int)animation], 0);
        List<float> Steps(int count)
        {
            List<float> values = [];
            for (int i = 0; i < count; i++)
            {
                parade.world.Update(0.1f);
                values.Add(MathF.Round(parade.world.Get<GPUAnimationTransition>(unit).value, 3));
            }
            return values;
        }

        Play(Animation.IDLE);
        Assert.Equal([1], Steps(1)); // no transition from the rest pose
        // Clips play at 30 frames per second: 0.1 seconds after its start at frame 1, Idle is at
        // frame 1 + 3 = 4.
        Assert.Equal((4, 0.1f), (fade.frame, controller.times));
        Play(Animation.RUN);
        // The update after a change shows the transition at 0. Later updates add 0.4 per 0.1
        // seconds, so a full transition takes a quarter of a second.
        Assert.Equal([0, 0.4f], Steps(2));
        Play(Animation.IDLE);
        Assert.Equal([0.4f, 0.8f, 1], Steps(3)); // another change of clips doesn't restart the transition
        // The transition still starts from frame 4, the pose that was shown when RUN replaced
        // IDLE.
        Assert.Equal(4, fade.lastFrame);
        Play(Animation.ATTACK); // a tenth of a second long
        // The transition is complete after 0.1 seconds instead of 0.25, as the clip itself is no
        // longer than that.
        Assert.Equal([0, 1], Steps(2));

        // The animation RUN has double speed, so the playback time advances by 0.2 seconds here. It wraps around at 2048 seconds.
        parade.world.Get<Unit.Animator>(unit).animation = Animation.RUN;
        controller.times = 2047.9f;
        Steps(1);
        // The tolerance is needed because floats just below 2048 are about 0.0001 apart.
        Assert.Equal(0.1f, controller.times, 0.001f);
    });

    [Fact]
    public void Visible_units_have_a_record_for_each_mesh() => TestEngine.Run(() =>
    {
        using var parade = new Parade();
        UnitData soldier = Walker, gun = Walker;
        // With a bone for the second mesh, the gun needs a second draw for its turret. In the list
        // below, its masks are 64 and 64 + 16 = 80.
        gun.animation!.meshBoneIndices = [0, 1];
        gun.animation.disableBlend = true;
        List<(string, int, int)> Draws()
        {
            parade.world.Update(0.1f);
            List<(string, int, int)> draws = [];
            foreach (UnitRecords.Draw draw in parade.drawing.records.Draws)
            {
                // Draws refer to figures by handle. Comparing the resolved objects gives them
                // readable names, and whatever is neither soldier nor gun counts as the peg.
                parade.world.System<AssetHandleSystem>().TryGetAssetReference(draw.Figure, out GPUAnimationData? figure);
                string name = figure == soldier.animation ? "soldier" : figure == gun.animation ? "gun" : "peg";
                draws.Add((name, draw.Renderer.mask, draw.count));
            }
            return draws;
        }

        // An invisible unit must not appear in the list. The same goes for the fully dissolved and
        // the fully transparent soldier below.
        parade.Add(soldier, static unit => unit.Get<Visibility>().value = false);
        for (int i = 0; i < 200; i++) parade.Add(soldier);
        parade.Add(soldier, static unit => unit.Get<GPUAnimationTransition>().dissolve = 0.5f);
        // Replacing the whole component also clears DrawBehind, so this mask is 128 + 1 without
        // 64.
        parade.Add(soldier, static unit => unit.Get<GPUAnimationRenderer>() = new() { Outline = true });
        // Although its model is culled, the gun is expected with both draws at first, because no
        // fallback figure has been set yet.
        Entity last = parade.Add(gun, static unit => unit.Get<Unit.Fallback>().CullModel = true);
        parade.Add(soldier, static unit => unit.Get<GPUAnimationTransition>().dissolve = 1);
        parade.Add(soldier, static unit => unit.Get<GPUAnimationColor>().value.a = 0);
        parade.Add(soldier, static unit => unit.Get<GPUAnimationColor>().value.a = 100);
        // Each entry has a figure, a renderer mask and the number of units. Transparent and dissolving units come last.
        // Bits of the mask: 1 = normal material, 16 = turret, 64 = DrawBehind, 128 = Outline.
        Assert.Equal(
        [
            ("gun", 64, 1), ("gun", 80, 1),
            ("soldier", 64, 200), ("soldier", 129, 1), ("soldier", 64, 1), ("soldier", 65, 1),
        ], Draws());
        ReadOnlySpan<Vector4> record = parade.drawing.records.Slice(parade.drawing.records.Draws[0], 0, 1);
        Assert.Equal((1f, 1f), (record[4].z, record[5].w)); // fully in the current pose, and opaque

        var peg = new GPUAnimationData();
        Handle<AssetLabel> label = parade.world.System<AssetHandleSystem>().CreateLabel(peg);
        parade.drawing.SetFallbackResource(label);
        parade.world.Get<VisibilityBounds>(last).radius = 3;
        // With a fallback figure, a single peg replaces both draws of the culled gun. The soldiers
        // aren't affected.
        Assert.Equal([("peg", 0, 1), ("soldier", 64, 200), ("soldier", 129, 1), ("soldier", 64, 1), ("soldier", 65, 1)], Draws());
        record = parade.drawing.records.Slice(parade.drawing.records.Draws[0], 0, 1);
        // The peg is scaled to the radius of the unit that it replaces, here 3.
        Assert.Equal((3f, 0f), (record[0].x, record[3].z));
    });

    [Fact]
    public void A_turret_rotates_around_its_joint() => TestEngine.Run(() =>
    {
        using var parade = new Parade();
        UnitData gun = Walker;
        gun.animation!.meshBoneIndices = [0, 1];
        parade.Add(gun, static unit =>
        {
            // The unit is turned by 90 degrees but its turret by 180, so the test can tell whether
            // the turret's rotation is relative to the unit or to the world.
            unit.Get<LocalToWorld>().Value = Matrix4x4.TRS(new Vector3(10, 0, 0), Quaternion.Euler(0, 90, 0), new Vector3(2, 2, 2));
            unit.Get<GPUAnimationAttachment>().rotation = Quaternion.Euler(0, 180, 0);
            // A clip with a single frame holds the pose. In frame 5, the second bone is 5 above
            // the origin.
            unit.Get<GPUAnimationController>().clip = new() { From = 5, Len = 1 };
        });
        parade.world.Update(0);
        // Draws[0] is the gun's body, Draws[1] its turret. The first three rows of a record form
        // the matrix that At applies to a point.
        ReadOnlySpan<Vector4> record = parade.drawing.records.Slice(parade.drawing.records.Draws[1], 0, 1);
        // The joint is 5 above the figure's origin. The gun is scaled by 2 and stands at x = 10, and its turret faces -z.
        Vector3 At(ReadOnlySpan<Vector4> rows, Vector4 point) =>
            new(Vector4.Dot(rows[0], point), Vector4.Dot(rows[1], point), Vector4.Dot(rows[2], point));
        // The joint lies on the rotation axis, so the turret's rotation must not move it: its
        // height is 2 * 5 = 10.
        Assert.True((At(record, new Vector4(0, 5, 0, 1)) - new Vector3(10, 10, 0)).magnitude < 1e-4f);
        // A point 1 in front of the joint ends up 2 towards -z, so the rotation is in world space.
        // Relative to the unit, it would be at (8, 10, 0).
        Assert.True((At(record, new Vector4(0, 5, 1, 1)) - new Vector3(10, 10, -2)).magnitude < 1e-4f);
    });

    /// <summary>Data for a unit that looks like a box in the palette colour. Its clips move the box to the right by 1 per frame.</summary>
    static UnitData Box(Bundle shaders)
    {
        var mesh = new Mesh();
        mesh.SetVertices(StandardMeshes.cube.vertices);
        mesh.SetNormals(StandardMeshes.cube.normals);
        // These tangents carry the positions of the corners, not directions along the surface.
        mesh.SetTangents(Array.ConvertAll(StandardMeshes.cube.vertices, static corner => new Vector4(corner.x, corner.y, corner.z, 0)));
        mesh.SetColors(new Color32[mesh.vertexCount]);
        // Default weights refer to bone 0, the one that Figures.Moving shifts to the right.
        mesh.SetBoneWeights(new BoneWeight[mesh.vertexCount]);
        mesh.SetIndices(StandardMeshes.cube.GetIndices(0));
        UnitData data = Walker;
        data.animation!.meshes = [mesh];
        // The order matters: the rendering test uses index 1 for a plain MeshRenderer, and sets
        // the outline width at index 2.
        data.animation.materials = Array.ConvertAll(new[] { "Unit", "UnitPlain", "UnitOutline" },
            name => new Material(shaders.LoadAsset<Shader>("units/" + name)!));
        foreach (Material? material in data.animation.materials) material!.SetTexture("_AnimTex", data.animation.animTexture);
        return data;
    }

    [Fact]
    public void Units_are_rendered_as_their_records_say() => TestEngine.Run(() =>
    {
        using var parade = new Parade();
        var camera = new SceneObject("camera").AddComponent<Camera>();
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, Color.black);
        (camera.orthographic, camera.orthographicSize) = (true, 4.5f);
        // Looks along +z. The wall reaches from z = -3.5 to -2.5 and so hides the lower row of
        // boxes, which stand at z = 0.
        camera.transform.position = new Vector3(0, 0, -10);
        var wall = new SceneObject("wall", typeof(MeshFilter), typeof(MeshRenderer));
        (wall.transform.position, wall.transform.localScale) = (new Vector3(0, -3, -3), new Vector3(16, 2, 1));
        wall.GetComponent<MeshFilter>()!.mesh = StandardMeshes.cube;
        wall.GetComponent<MeshRenderer>()!.sharedMaterial = new Material(Shader.Find("Engine/Unlit")) { color = new Color(0, 0, 1) };

        UnitData box = Box(Bundle.Load(ContentFolders.PathIn(DemoGame.Remote, "Assets/units")));
        box.animation!.materials[2]!.SetFloat("_Width", 0.03f);
        // The transition is set to 1, so that boxes appear in their current pose straight away.
        // The change is applied last and can replace any of these values.
        void Add(float x, float y, Action<EntityRow>? change = null) => parade.Add(box, unit =>
        {
            unit.Get<LocalToWorld>().Value = Matrix4x4.Translate(new Vector3(x, y, 0));
            unit.Get<GPUAnimationTransition>().value = 1;
            unit.Get<GPUAnimationColorPalette>().value = new Color32(0, 255, 0, 255);
            change?.Invoke(unit);
        });
        Add(-6, 3);
        Add(-4, 3, static unit => unit.Get<GPUAnimationColor>().value.r = 85);
        Add(-2, 3, static unit => unit.Get<GPUAnimationColor>().value.a = 0);
        Add(0, 3, static unit => unit.Get<GPUAnimationTransition>().dissolve = 1);
        Add(2, 3, static unit => unit.Get<GPUAnimationRenderer>().Outline = true);
        // Blends frames 4 and 2 in equal parts: (4 + 2) / 2 = 3, so the box is expected at x = 4 +
        // 3 = 7.
        Add(4, 3, static unit => unit.Get<GPUAnimationController>() = new() // the pose moves this box 3 to the right
        {
            clip = new() { From = 4, Len = 1 }, blendclip = new() { From = 2, Len = 1 }, blend = 0.5f,
        });
        Add(-6, -3);
        Add(-3, -3, static unit => unit.Get<GPUAnimationRenderer>().DrawBehind = false);
        Add(-3, 0, static unit => (unit.Get<GPUAnimationColor>().value.a, unit.Get<GPUAnimationRenderer>().Outline) = (100, true));
        // Both boxes have the same green, so the pixel must look like a single opaque box. If the
        // rear one were missing, the black background would darken it.
        Add(-6, 0, static unit => unit.Get<GPUAnimationColor>().value.a = 100); // translucent, in front of the next box
        Add(-6, 0, static unit => unit.Get<LocalToWorld>().Value = Matrix4x4.Translate(new Vector3(-6, 0, 3)));
        // Unit materials must also work with an ordinary MeshRenderer, which draws this box at (0, 0).
        var alone = new SceneObject("alone", typeof(MeshFilter), typeof(MeshRenderer));
        alone.GetComponent<MeshFilter>()!.mesh = box.animation.meshes[0];
        alone.GetComponent<MeshRenderer>()!.sharedMaterial = box.animation.materials[1];
        // The first, a middle and the last box are placed in view to show that no part of the
        // batch is lost. The others are far outside the picture.
        for (int i = 0; i < 1300; i++) Add(i switch { 0 => 2, 600 => 4, 1299 => 6, _ => 50 }, 0); // more than fit into one draw call
        // A time step of 0 writes the records without advancing animations. It has to come before
        // the frame that draws them.
        parade.world.Update(0);
        TestEngine.Frame();
        // The boxes in the lower row are behind the wall, so only units with DrawBehind are visible there.
        foreach ((float x, float y, Color32 expected) in new (float, float, Color32)[]
        {
            (-6, 3, new(0, 145, 0, 255)), (-4, 3, new(213, 145, 0, 255)), (-2, 3, new(0, 0, 0, 255)),
            (0, 3, new(0, 0, 0, 255)), (2, 3, new(0, 145, 0, 255)), (2.55f, 3, new(255, 238, 158, 255)),
            (7, 3, new(0, 145, 0, 255)), (-6, -3, new(0, 142, 196, 255)), (-3, -3, new(0, 0, 255, 255)),
            (2, 0, new(0, 145, 0, 255)), (4, 0, new(0, 145, 0, 255)), (6, 0, new(0, 145, 0, 255)),
            (-6, 0, new(0, 145, 0, 255)), (-2.45f, 0, new(168, 156, 101, 255)),
            (0, 0, new(123, 127, 134, 255)),
        })
        {
            Vector3 at = camera.WorldToScreenPoint(new Vector3(x, y, 0));
            Color32 seen = TestEngine.Pixel((int)at.x, (int)at.y);
            // Sums the differences of the three colour channels. The limit leaves room for small
            // differences in shading and rounding.
            int difference = Math.Abs(seen.r - expected.r) + Math.Abs(seen.g - expected.g) + Math.Abs(seen.b - expected.b);
            Assert.True(difference < 12, $"the colour at {x}, {y} is {seen}");
        }
    });

    [Fact]
    public void Drawing_units_leaves_no_garbage() => TestEngine.Run(() =>
    {
        using var test = new TestMap();
        Fill(test.world);
        // Runs some steps before measuring, so that memory allocated once, such as growing
        // buffers, isn't counted as garbage.
        for (int i = 0; i < 20; i++) Step();
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 20; i++) Step();
        }));

        void Step()
        {
            test.Step();
            TestEngine.Frame();
        }

        static void Fill(World world)
        {
            UnitData box = Box(Bundle.Load(ContentFolders.PathIn(DemoGame.Remote, "Assets/units")));
            UnitBuilder builder = new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), box, 1)
                .InitializeSteeringBehaviour(true).InitializeRenderer(Color.white, drawBehind: true);
            // Places the units in 15 rows of 20, at a distance of 1.
            for (int i = 0; i < 300; i++)
                builder.Build(new LocalTransform(new Vector3(120 + i % 20, 0, 120 + i / 20), Quaternion.identity));
        }
    });
}
