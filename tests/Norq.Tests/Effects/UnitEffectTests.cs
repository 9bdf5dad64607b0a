/*
 * Checks where unit effects and their parts are placed, how long they follow their unit and when
 * they appear or vanish. The simpler tests build a world of their own with just the systems they
 * need, and compare entity transforms after single updates. The others use the default world with
 * a scene object pool and run whole engine frames, because scene objects take some frames to
 * appear. AddUnit supplies a unit with known bone data, and Record plays back the commands that
 * create an effect. The caller of AddUnit owns the animation data it hands out and disposes of it
 * last.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Effects whose parts are attached to a unit's bones.</summary>
public class UnitEffectTests
{
    /// <summary>
    /// Differs from the origin, so that an effect which ignores its unit's position is noticed.
    /// </summary>
    static readonly Vector3 s_here = new(10, 0, 0);

    /// <summary>Creates a unit whose only bone is at (0, 1, 1). If the unit has a turret, that uses the same bone.</summary>
    static Entity AddUnit(World world, float degrees, float scale, bool hasTurret, out Blob<UnitAnimatorBlob> clips)
    {
        // The second root belongs to the turret; -1 means that there is none.
        clips = new Blob<UnitAnimatorBlob>(new UnitAnimatorBlob
        {
            bones = 1, roots = hasTurret ? [0, 0] : [0, -1], matrices = [Matrix4x4.Translate(new Vector3(0, 1, 1))],
        });
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), new UnitData(), 1)
            .InitializeRenderer(Color.white, true).Build(LocalTransform.Identity);
        world.Get<Unit>(unit).animation = clips;
        // Replaces the pose from Build, so the unit's position, rotation and scale are set here.
        world.Set(unit, new LocalTransform(s_here, Quaternion.Euler(0, degrees, 0), scale));
        // Turns the turret by 90 degrees relative to the unit. Units without a turret get the same
        // rotation, which the fourth case of Effect_parts_stay_on_their_bones depends on.
        world.Get<GPUAnimationAttachment>(unit).rotation = Quaternion.Euler(0, 90, 0);
        return unit;
    }

    /// <summary>
    /// Runs the given commands at once, so the returned entity can be used right away.
    /// </summary>
    static Entity Record(World world, Func<CommandBuffer, Entity> what)
    {
        using CommandBuffer commands = world.Commands();
        Entity made = what(commands);
        commands.Playback();
        return made;
    }

    /// <summary>
    /// All cases use a unit at (10, 0, 0) with a scale of 2. In the first, (0, 1, 3) is scaled to
    /// (0, 2, 6) and turned by 90 degrees to (6, 2, 0), which ends at (16, 2, 0). With ignoreScale,
    /// the part starts unscaled at (13, 1, 0), but the update scales its offset and leaves just its
    /// size at 1.
    /// </summary>
    [Theory]
    // The last argument lists the effect part's position when it is created, its position after an update, and its scale.
    [InlineData(90, -1, 0, false, true, 0, 1, 3, "(16, 2, 0) (16, 2, 0) 2")]
    [InlineData(90, -1, 0, true, true, 0, 1, 3, "(13, 1, 0) (16, 2, 0) 1")]
    [InlineData(0, -1, 1, false, true, 0, 1, 2, "(10, 2, 4) (12, 2, 2) 2")] // attached to the turret, which rotates around its joint
    [InlineData(0, -1, 1, false, false, 0, 1, 2, "(10, 2, 4) (14, 2, 0) 2")]
    [InlineData(0, 0, 0, false, true, 0, 0, 1, "(10, 0, 2) (10, 2, 4) 2")] // attached to the unit's bone
    public void Effect_parts_stay_on_their_bones(float degrees, int bone, int mesh, bool ignoreScale, bool hasTurret,
        float x, float y, float z, string expected) => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.System<UnitEffectSystem>();
        Entity unit = AddUnit(world, degrees, 2, hasTurret, out Blob<UnitAnimatorBlob> clips);
        var node = new UnitEffectNodeBlob
        {
            boneIndex = bone, localToParent = Matrix4x4.Translate(new Vector3(x, y, z)), mesh = mesh, ignoreScale = ignoreScale,
        };
        var effect = new UnitEffectTemplateBlob { nodes = [node] };
        Entity fx = Record(world, commands => UnitEffectSystem.Create(commands, unit, effect, world.Get<LocalTransform>(unit)));
        Entity part = world.Buffer<UnitEffectChild>(fx)[0].value;
        // Rounding a tiny negative error gives -0, which would otherwise be printed with its sign.
        static string Round(Vector3 v) => $"({MathF.Round(v.x, 3)}, {MathF.Round(v.y, 3)}, {MathF.Round(v.z, 3)})".Replace("-0", "0");
        string first = Round(world.Get<LocalTransform>(part).Position);
        // No time passes, so the difference to the first position comes from the attachment alone.
        world.Update(0);
        LocalTransform pose = world.Get<LocalTransform>(part);
        Assert.Equal(expected, $"{first} {Round(pose.Position)} {MathF.Round(pose.Scale, 3)}");

        world.Destroy(fx);
        // Parts are separate entities. They are removed by the update after the effect's
        // destruction, not by Destroy itself.
        world.Update(0);
        Assert.Equal((false, false), (world.Exists(part), world.Everything.Matches(fx)));
        clips.Dispose();
    });

    /// <summary>
    /// The unit is at 10, 20 and 30 in the three updates, so the final position tells which update
    /// moved the effect last. A delay of 0.2 runs out during the second update, at 0.3 seconds, and
    /// the one frame of following is the third.
    /// </summary>
    [Theory]
    [InlineData(UnitEffectTranslateType.Follow, 0, 30)]
    [InlineData(UnitEffectTranslateType.FollowOneFrame, 0, 10)]
    [InlineData(UnitEffectTranslateType.FollowOneFrame, 0.2f, 30)] // after its delay, the effect follows the unit for one frame
    [InlineData(UnitEffectTranslateType.None, 0, 0)]
    public void Effects_follow_their_unit_as_authored(UnitEffectTranslateType type, float delay, float end) => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.System<EffectSystem>();
        world.System<UnitEffectSystem>();
        Entity unit = AddUnit(world, 0, 1, false, out Blob<UnitAnimatorBlob> clips);
        var effect = new UnitEffectTemplateBlob { template = unit, translateType = type, delay = delay };
        // The effect is created at the origin, away from the unit, so 0 means that it never
        // followed.
        Entity fx = Record(world, commands => UnitEffectSystem.Create(commands, unit, effect, LocalTransform.Identity));
        for (int i = 1; i <= 3; i++)
        {
            world.Get<LocalTransform>(unit).Position.x = i * 10;
            world.Update(0.15f);
        }
        Assert.Equal(end, world.Get<LocalTransform>(fx).Position.x);
        clips.Dispose();
    });

    [Fact]
    public void Children_of_an_effects_scene_object_follow_its_parts() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        SceneObject template = SceneObject.CreateTemplate("flash");
        foreach (string name in new[] { "left", "right" }) SceneObject.CreateTemplate(name).transform.SetParent(template.transform, false);
        // The nodes are in the order of the template's children: left first, then right.
        template.AddComponent<UnitEffect>().info.nodes =
        [
            new() { bonePath = "", localToRoot = Matrix4x4.Translate(Vector3.left) },
            new() { bonePath = "", localToRoot = Matrix4x4.Translate(Vector3.right), ignoreScale = true },
        ];
        UnitEffectTemplateBlob effect = UnitEffectTemplateBlob.Convert(world, new UnitData(), template);
        Entity unit = AddUnit(world, 0, 2, false, out Blob<UnitAnimatorBlob> clips);
        Entity fx = Record(world, commands =>
        {
            Entity fx = UnitEffectSystem.Create(commands, unit, effect, world.Get<LocalTransform>(unit));
            // Marks the effect for destruction if its unit culls attack effects, which the end of
            // this test triggers.
            UnitEffectSystem.DestroyAfterFallback(commands, fx);
            return fx;
        });

        // Runs some frames, then lists the x position and scale of both children, or "none" while
        // the effect has no scene object.
        string Children(int frames)
        {
            for (int i = 0; i < frames; i++) TestEngine.Frame();
            if (!EffectSystem.TryGetInstanceSceneObject(world, fx, out SceneObject? instance)) return "none";
            return string.Join(" ", Enumerable.Range(0, 2).Select(i => instance.transform.GetChild(i))
                .Select(static child => $"{child.position.x}x{child.localScale.x}"));
        }
        Assert.Equal("none", Children(1));
        // The unit is at 10 with a scale of 2, so the offsets of -1 and 1 become 8 and 12. The
        // right child ignores the scale for its size, but not for its position.
        Assert.Equal("8x2 12x1", Children(5));
        world.Get<LocalTransform>(unit).Position.x = 50;
        Assert.Equal("48x2 52x1", Children(2));

        // Hides the effect, which keeps following its unit. When shown again, its scene object must appear at the unit's new position.
        world.Get<UnitEffectSystem.UnitEffectFollowUnit>(fx).always = 1;
        world.Remove<UnitEffectSystem.UnitEffectDestroyAfterFallback>(fx);
        // A new Visibility has the value false, so adding it hides the effect.
        world.Add(fx, new Visibility());
        Assert.Equal("none", Children(3));
        // Parts mustn't stay linked to the children of a scene object that the effect no longer
        // has.
        Assert.False(world.Has<CompanionLink>(world.Buffer<UnitEffectChild>(fx)[0].value));
        world.Get<Visibility>(fx).value = true;
        world.Get<LocalTransform>(unit).Position.x = 20;
        Assert.Equal("18x2 22x1", Children(4));

        // The effect is destroyed if its unit mustn't show attack effects.
        world.Add<UnitEffectSystem.UnitEffectDestroyAfterFallback>(fx);
        world.Get<Unit.Fallback>(unit).CullAttackEffect = true;
        // Unlike the hidden effect above, this one doesn't just lose its scene object: the entity
        // itself is gone.
        Assert.Equal("none", Children(3));
        Assert.False(world.Exists(fx));
        clips.Dispose();
    });

    [Fact]
    public void A_scene_object_without_parts_follows_its_effect() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        Entity template = TemplateEntitySystem.GetEntity(world, SceneObject.CreateTemplate("glow"));
        Entity unit = AddUnit(world, 0, 1, false, out Blob<UnitAnimatorBlob> clips);
        // This effect has no nodes, so the scene object has to follow the effect entity itself.
        var effect = new UnitEffectTemplateBlob { template = template };
        Entity glow = Record(world, commands => UnitEffectSystem.Create(commands, unit, effect, LocalTransform.Identity));
        // This effect belongs to no unit, so the loop below moves it by hand.
        Entity plain = Record(world, commands => EffectSystem.Play(commands, template, default, Quaternion.identity, 1));
        for (int x = 10; x < 50; x += 10)
        {
            world.Get<LocalTransform>(unit).Position.x = world.Get<LocalTransform>(plain).Position.x = x;
            // Several frames are needed in the first round, because the scene objects must be
            // created first.
            for (int i = 0; i < 5; i++) TestEngine.Frame();
            foreach (Entity fx in new[] { glow, plain })
            {
                Assert.True(EffectSystem.TryGetInstanceSceneObject(world, fx, out SceneObject? instance));
                Assert.Equal(x, instance.transform.position.x);
            }
        }
        clips.Dispose();
    });

    [Fact]
    public void Units_have_effects_for_entering_living_attacking_and_dying() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        Framework.Camera.Camera = new SceneObject("camera").AddComponent<Camera>();
        static SceneObject Effect(string name)
        {
            SceneObject template = SceneObject.CreateTemplate(name);
            template.AddComponent<UnitEffect>().info.duration = 2;
            return template;
        }
        var effects = new UnitEffectData { enterFx = Effect("dust"), persistent = Effect("halo"), deathFx = Effect("soul") };
        effects.atkEffects = [new() { combinations = [new() { source = Effect("flash") }] }];
        Entity leader = Framework.Get<UnitGroupSystem>().Create(new Vector3(0, 0, 10), Quaternion.identity);
        Entity unit = SoldierUnit.Create(leader, new UnitData { effect = effects }, Color.white, invincible: false);
        // Runs frames until exactly the named effects are visible. The names must be in the order
        // of the list in Visible. Other combinations on the way are passed over, and after 300
        // frames, or 15 seconds, the test fails.
        void Until(string visible)
        {
            string Visible() =>
                string.Join(" ", new[] { "dust", "flash", "halo", "soul" }.Where(static name => SceneObject.Find(name) is not null));
            for (int i = 0; Visible() != visible; i++)
            {
                Assert.True(i < 300, $"{Visible()} instead of {visible}");
                TestEngine.Frame(0.05f);
            }
        }
        // The persistent effect appears without being played.
        Until("halo");
        world.Get<Unit.Fallback>(unit).CullEffect = true;
        Until("");
        // The halo is part of what the next steps wait for, so culling must end before them.
        world.Get<Unit.Fallback>(unit).CullEffect = false;
        Unit.Play(unit, UnitData.Animation.ENTER);
        Until("dust halo");
        // The entrance effect ends by itself after its 2 seconds, while the halo stays.
        Until("halo");
        Unit.PlayEffect(unit, UnitData.Animation.ATTACK);
        Until("flash halo");
        Until("halo");
        world.Get<Unit.StateMachine>(unit).Die(immediate: false);
        // The halo outlasts the death effect and vanishes together with the unit.
        Until("halo soul");
        Assert.Equal(world.Get<LocalTransform>(unit).Position, SceneObject.Find("soul")!.transform.position);
        Until("halo");
        Until(""); // the dead unit is removed
    });
}
