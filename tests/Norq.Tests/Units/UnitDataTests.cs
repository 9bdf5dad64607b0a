using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;
using Animation = Norq.UnitData.Animation;

namespace Norq.Tests.Units;

/// <summary>Authored unit data, and the blobs that jobs read.</summary>
public class UnitDataTests
{
    static UnitAnimationData.Weight Weight(Animation animation, int value) => new() { animation = animation, value = value };

    [Fact]
    public void Clips_are_converted_to_blobs_for_jobs() => TestEngine.Run(() =>
    {
        var data = new UnitData
        {
            animation = Figures.Moving(("Idle", 10), ("Run", 20), ("Run", 5), ("Attack", 15), ("Attack_3", 15), ("Skill_PreCast", 3)),
            animator = new UnitAnimationData
            {
                speeds = [new() { animation = Animation.RUN, value = 2 }, new() { animation = Animation.RUN, value = 3 }],
                attack = Animation.WALK,
            },
        };
        UnitAnimatorBlob blob = UnitAnimatorBlob.Create(data);
        UnitAnimatorBlob.ClipInfo run = blob.clips[(int)Animation.RUN], attack = blob.clips[(int)Animation.ATTACK];
        Assert.Equal((11, 20, true, 20 / 30f), (run.From, run.Len, run.IsLoop, run.duration));
        Assert.Equal((36, 15, false), (attack.From, attack.Len, attack.IsLoop));
        // ATTACK_3 isn't counted, because ATTACK_2 is missing. The data's attack animation is ignored, because WALK isn't an attack.
        Assert.Equal((1, 0, 1, null), (blob.idles, blob.dies, blob.attacks, blob.attack));
        Assert.Equal((2f, 1f), (blob.speeds[(int)Animation.RUN], blob.speeds[(int)Animation.IDLE]));
        Assert.True(blob.HasPreCast(Animation.SKILL) && !blob.HasPreCast(Animation.SKILL_2) && !blob.HasPreCast(Animation.SKILL_PRECAST));
        Assert.Equal((true, 0), (blob.TryGetMeshRootBone(0, out int body), body));
        Assert.Equal((false, -1), (blob.TryGetMeshRootBone(1, out int turret), turret));

        Assert.Equal(Matrix4x4.Translate(new Vector3(7, 0, 0)), blob.matrices[7 * blob.bones]);
        Assert.Equal(Matrix4x4.Translate(new Vector3(0, 7, 0)), blob.matrices[7 * blob.bones + 1]);
        Assert.Equal(0.5f, UnitBehaviourBlob.Create(data, blob).attackAnimationTime);
    });

    [Theory]
    [InlineData(true, 0.5f, 105)]
    [InlineData(true, 1, 100)]
    [InlineData(false, 1, 109)]
    public void Clips_loop_or_stay_at_their_last_frame(bool loops, float seconds, int frame) =>
        Assert.Equal(frame, new UnitAnimatorBlob.ClipInfo { IsLoop = loops, From = 100, Len = 10 }.GetFrame(seconds));

    [Fact]
    public void Animation_variants_are_chosen_at_random_by_weight() => TestEngine.Run(() =>
    {
        UnitAnimatorBlob Make(params UnitAnimationData.Weight[] weights) => UnitAnimatorBlob.Create(new UnitData
        {
            animation = Figures.Moving(("Idle", 1), ("Idle_2", 1)), animator = new UnitAnimationData { weights = weights },
        });
        var random = new RandomState(0x9E3779B9);
        UnitAnimatorBlob blob = Make(Weight(Animation.IDLE, 3), Weight(Animation.IDLE_2, 1));
        Assert.Equal([Animation.IDLE, Animation.IDLE, Animation.IDLE_2, Animation.IDLE],
            Enumerable.Range(0, 4).Select(_ => blob.GetRandomIdleIndex(ref random)));

        blob = Make();
        Assert.InRange(Enumerable.Range(0, 1000).Count(_ => blob.GetRandomIdleIndex(ref random) == Animation.IDLE_2), 400, 600);
        Assert.Equal((Animation.DIE, Animation.ATTACK), (blob.GetRandomDieIndex(ref random), blob.GetAttackIndex(3)));
    });

    [Fact]
    public void Without_the_first_variant_no_variant_counts() => TestEngine.Run(() =>
        Assert.Equal(0, UnitAnimatorBlob.Create(new UnitData { animation = Figures.Moving(("Idle", 0), ("Idle_2", 9)) }).idles));

    [Fact]
    public void Effects_become_template_entities() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        SceneObject Effect(UnitEffectInfo info)
        {
            SceneObject made = SceneObject.CreateTemplate("effect");
            made.AddComponent<UnitEffect>().info = info;
            return made;
        }
        SceneObject flash = Effect(new() { delay = 0.5f, duration = 2, nodes = [
            new() { bonePath = "Root/Top", localToParent = Matrix4x4.Translate(Vector3.up) },
            new() { bonePath = "Root/_Turret", localToRoot = Matrix4x4.Translate(Vector3.right) }] });
        var shot = flash.AddComponent<UnitEffectTrajectory>();
        (shot.trajectoryType, shot.fadeTime) = (BulletType.Projectile, 0.3f);
        flash.AddComponent<UnitEffectProjectile>().info = new() { physics = new() { velocity = 9 }, curves = [new() { distance = 4 }] };
        var data = new UnitData
        {
            name = "Archer", animation = Figures.Moving(),
            hitPoint = new()
            {
                points = [new() { bonePath = "Root/Top" }, new() { bonePath = "Root/Top", mesh = -1 }, new() { bonePath = "Tail" }],
                buffHeights = [1, 2],
            },
            effect = new()
            {
                deathFx = flash, deathFxTime = 3, enterFx = flash, enterFxTime = 1, persistent = SceneObject.CreateTemplate("plain"),
                atkEffects = [new(), new() { combinations = [new() { trajectory = flash }] }],
                skillEffects = [new() { combinations = [new() { source = flash }] }, new() { combinations = [new() { hit = flash }] }],
            },
        };
        using var log = new LogLines();
        UnitEffectBlob blob = UnitEffectBlob.Create(world, data, UnitAnimatorBlob.Create(data));

        Assert.Equal(["[UnitEffect] plain is never shown: it has no UnitEffect.",
            "[UnitEffectData] Archer can't hit with ATTACK: none of its effects has a trajectory.",
            "[UnitEffectData] Archer can't hit with SKILL_2: none of its effects has a trajectory."], log);
        Assert.Equal((3f, 2f, 0.5f), (blob.deathFx.duration, blob.enterFx.duration, blob.deathFx.delay));
        Assert.Equal(blob.deathFx.template, blob.enterFx.template);
        Assert.Same(flash, world.Get<TemplateEntitySystem.TemplateEntity>(blob.deathFx.template).value);
        Assert.Equal(Entity.Null, blob.presistentFx.template);
        Assert.Equal([(1, 0, 1f, 0f), (-1, 1, 0f, 1f)],
            blob.deathFx.nodes.Select(node => (node.boneIndex, node.mesh, node.localToParent.m13, node.localToParent.m03)));
        Assert.Equal([Animation.ATTACK, Animation.ATTACK_2, Animation.SKILL, Animation.SKILL_2],
            Enum.GetValues<Animation>().Where(a => a < Animation.MAX && blob.animationFxs[(int)a].init));
        UnitAtkEffectBlob attack = Assert.Single(blob.animationFxs[(int)Animation.ATTACK_2].atks);
        Assert.Equal((BulletType.Projectile, 0.3f), (attack.trajectoryType, attack.trajectoryFadeTime));
        Assert.Equal((9f, 4f), (attack.projectilePhysics.velocity, attack.projectileCurves[0].distance));
        Assert.Equal([1, 2, 0], blob.buffHeights);
        data.animator.attack = Animation.ATTACK_2; // the unit no longer attacks with ATTACK, so ATTACK isn't reported
        UnitEffectBlob.Create(world, data, UnitAnimatorBlob.Create(data));
        Assert.Single(log, static line => line.Contains("can't hit with ATTACK"));
        Assert.Equal([1, -1, -1], UnitHitPointCollectionBlob.Create(data).points.Select(point => point.boneIndex));
    });

    [Fact]
    public void An_effect_for_a_missing_bone_starts_at_the_units_feet() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        SceneObject shot = SceneObject.CreateTemplate("shot");
        shot.AddComponent<UnitEffect>().info.nodes = [new() { bonePath = "Root/Barrel", localToParent = Matrix4x4.Translate(Vector3.up) }];
        var wolf = new UnitData { name = "Wolf", animation = new GPUAnimationData { bonePaths = ["Root", "Root/Arm"] } };
        using var log = new LogLines();
        Assert.Equal(Matrix4x4.identity, UnitEffectTemplateBlob.Convert(world, wolf, shot).nodes[0].localToParent);
        Assert.Equal(["[UnitEffect] shot starts at the feet of Wolf, which has no bone Root/Barrel (nearest: Root/Arm, Root)."], log);
    });

    [Fact]
    public void A_unit_without_data_has_empty_blobs() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        foreach (UnitData? data in (UnitData?[])[null, new UnitData()])
        {
            UnitResources made = UnitResources.Create(world, data);
            Assert.Equal((0, 0, 0), (made.animator.Value.idles, made.animator.Value.matrices.Length, made.hitPoint.Value.points.Length));
            UnitEffectBlob effect = made.effect.Value;
            Assert.Equal((0.3f, 1f, Entity.Null), (effect.shieldOffset, effect.buffScale, effect.deathFx.template));
            Assert.Equal((0f, data == null ? 0 : 0.5f), (made.behaviour.Value.radius, made.behaviour.Value.deathEffectIdleDuration));
        }
    });

    [Fact]
    public void Blobs_are_shared_and_freed_with_their_data() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.AddSystems();
        var data = new UnitData { audio = new UnitAudioData() };
        UnitResources first = UnitResources.Create(world, data), second = UnitResources.Create(world, data);
        UnitResources none = UnitResources.Create(world, null);
        Assert.Equal((first.label, first.animator), (second.label, second.animator));
        Assert.NotEqual(first.label, none.label);
        var assets = world.System<AssetHandleSystem>();
        Assert.True(assets.TryGetAssetReference(first.label, out UnitAudioData? audio) && audio == data.audio);
        assets.SetBlobAssetReference(first.label, first.animator); // the same blob again
        Assert.True(first.animator.IsCreated);

        Object.DestroyNow(data);
        for (int i = 0; i < 3; i++) world.Update(1 / 60f);
        Assert.Equal((false, false), (first.animator.IsCreated, assets.TryGetAssetReference<UnitAudioData>(first.label, out _)));
        Assert.Equal((true, 1, 2), (none.animator.IsCreated, assets.Count, assets.Capacity));
        var label = UnitResources.Create(world, new UnitData()).label;
        Assert.Equal((first.label.Index, first.label.Version + 2), (label.Index, label.Version));
    });

    [Fact]
    public void The_fallback_figure_keeps_a_single_label() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        var peg = new GPUAnimationData();
        for (int i = 0; i < 3; i++) Gameplay.InitializeUnits(peg);
        Assert.Equal(1, Framework.Get<AssetHandleSystem>().Count);
    });

    [Theory]
    [InlineData("clip", "its clip Run uses frames 11 to 99, but its texture has 31 frames")]
    [InlineData("bone", "its mesh Body uses bone index 2, but there are only 2 bones")]
    [InlineData("texture", "its clip Run uses frames 11 to 30, but its texture has 11 frames")]
    public void A_damaged_figure_is_rejected_and_named(string part, string fault) => TestEngine.Run(() =>
    {
        GPUAnimationData figure = Figures.Moving(("Idle", 10), ("Run", 20));
        var body = new Mesh { name = "Body" };
        body.SetVertices([default]);
        body.SetBoneWeights([new BoneWeight { bone0 = (byte)(part == "bone" ? 2 : 1), weight0 = 1 }]);
        figure.meshes = [body, null];
        if (part == "clip") figure.clips[1].len = 89;
        if (part == "texture") figure.animTexture = new Texture2D(6, 11, GpuFormat.RGBA16F);
        using var folder = new TempFolder();
        var set = new BundleSet();
        set.Add(1, "units/Moving", figure);
        set.Add(1, "units/Body", body);
        set.Add(1, "units/Soldier", new UnitData { animation = figure });
        System.IO.File.WriteAllBytes(folder["units"], set.Write()[1].Bytes);

        using var log = new LogLines();
        Assert.Equal(0, Bundle.Load(folder["units"]).LoadAsset<UnitData>("units/Soldier")!.Radius);
        Assert.Contains(log, line => line.Contains("Moving") && line.Contains(fault));
    });

    [Fact]
    public void A_clip_with_an_unknown_name_is_reported() => TestEngine.Run(() =>
    {
        using var log = new LogLines();
        ((IStoredHooks)Figures.Moving(("Idle", 1), ("run", 1))).AfterLoad();
        Assert.Equal(["[Units] Clip run of figure Moving is never played: no unit animation has this name" +
            " (nearest: Run, Run_Left, Run_Right)."], log);
    });

    [Fact]
    public void Formations_are_found_by_key() => TestEngine.Run(() =>
    {
        using var folder = new TempFolder();
        var set = new BundleSet();
        set.Add(1, "troops", new TroopPlacementConfigs
        {
            configs = [new() { key = "wedge" }, null, new() { key = "" }, new() { key = "wedge", positions = [Vector3.up] }],
        });
        System.IO.File.WriteAllBytes(folder["troops"], set.Write()[1].Bytes);
        TroopPlacementConfigs read = Bundle.Load(folder["troops"]).LoadAsset<TroopPlacementConfigs>("troops")!;
        Assert.Equal([Vector3.up], read.GetConfig("wedge")!.positions!);
        Assert.Null(read.GetConfig(""));
    });

    [Fact]
    public void Testudo_formations_are_arranged_in_rows() => TestEngine.Run(() =>
    {
        static string Text(IEnumerable<Vector3> positions) =>
            string.Join(" ", positions.Select(position => FormattableString.Invariant($"{position.x:0.###},{position.z:0.###}")));
        var data = new UnitData { animation = Figures.Moving(), scale = 0.5f };
        UnitGroupUtils.GetTestudoPlacements(data, 5, out List<Vector3> positions, out List<Quaternion> rotations, max: 4);
        Assert.Equal(("-2.15,1.075 0,1.075 2.15,1.075 -1.075,-1.075 1.075,-1.075", 5), (Text(positions), rotations.Count));
        UnitGroupUtils.GetTestudoPlacements(new UnitData(), 3, out positions, out _, max: 2);
        Assert.Equal(2, positions.Count);

        UnitGroupUtils.GetTestudoPlacements([2, 9], [1, 1, 1], positions);
        Assert.Equal("-1.575,1.075 0.575,1.075 -0.5,-1.075", Text(positions));
    });
}
