using Engine;
using Engine.Entities;
using Norq.Tests.Units;

namespace Norq.Tests.Effects;

/// <summary>Two groups that shoot at each other forever, with a camera above them.</summary>
public sealed class ShooterFight
{
    const float STEP = 0.05f;

    public int hits;
    readonly Entity[] _leaders;

    /// <param name="isSeen">Whether attacks have muzzle, bullet and hit effects. Without these, attacks only cause hits.</param>
    public ShooterFight(int shooters, bool isSeen)
    {
        Framework.InitializeEntities();
        Framework.DefaultWorld.Add<FrameworkStarted>(Framework.DefaultEntity);
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        quality.Attach(0, new AdaptiveQuality { lods = [new() { maxUnitMeshes = shooters, maxUnitAttackEffects = shooters * 10 }] });
        quality.SetLevel(0);
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new Vector3(0, 60, 0), Quaternion.Euler(90, 0, 0));
        Framework.Camera.Camera = camera;

        var groups = Framework.Get<UnitGroupSystem>();
        groups.onAttackEffect!.AddListener(_ => hits++);
        var data = new UnitData { animation = Figures.Moving(("Idle", 10), ("Attack", 12)), effect = new UnitEffectData() };
        if (isSeen) data.effect.atkEffects = [new() { combinations = [Weapon()] }];
        _leaders =
        [
            groups.Create(new Vector3(0, 0, -5), Quaternion.identity),
            groups.Create(new Vector3(0, 0, 5), Quaternion.Euler(0, 180, 0)),
        ];
        for (int i = 0; i < shooters; i++) SoldierUnit.Create(_leaders[i % 2], data, Color.white, invincible: false);
        for (int i = 0; i < 2; i++)
        {
            groups.UpdatePlacementsToSquare(_leaders[i], immediate: true);
            groups.Attack(_leaders[i], _leaders[1 - i]);
        }
        for (int i = 0; i < 100; i++) Frame();
        if (isSeen) ShootAll();
        for (int i = 0; i < 100; i++) Frame();
    }

    /// <summary>
    /// Plays the largest number of attack effects that the units can show at the same time.
    /// Afterwards the pool has enough scene objects for every moment of the fight.
    /// </summary>
    void ShootAll()
    {
        World world = Framework.DefaultWorld;
        using CommandBuffer commands = world.Commands();
        foreach (Entity unit in world.Query().All<Unit, LocalTransform, EffectContainer>().Build().ToEntities(Allocator.Temporary))
            for (int i = 0; i < Unit.EFFECT_SAME_ATTACK_MULTI_COUNT; i++)
            {
                Blob<UnitEffectBlob> effects = world.Get<Unit>(unit).effect;
                if (UnitEffectBlobReference.TryCreate(unit, effects, UnitData.Animation.ATTACK, out UnitEffectBlobReference attack))
                    attack.CreateAttackEffect(commands, world.Get<LocalTransform>(unit), _leaders[0]);
            }
        commands.Playback();
    }

    /// <summary>Removes both groups in the middle of the fight.</summary>
    public void End()
    {
        foreach (Entity leader in _leaders) Framework.Get<UnitGroupSystem>().Remove(leader);
    }

    public static void Frame() => Loop.Frame(STEP);

    static AttackEffectCombination Weapon()
    {
        SceneObject shot = CreateEffect("shot", 0.5f);
        shot.AddComponent<UnitEffectTrajectory>().trajectoryType = BulletType.Bullet;
        shot.AddComponent<UnitEffectBullet>().info.flyTime = 0.2f;
        return new AttackEffectCombination { source = CreateEffect("muzzle", 0.3f), trajectory = shot, hit = CreateEffect("hit", 0.3f) };
    }

    /// <summary>Creates an effect with two parts on the unit's root bone.</summary>
    static SceneObject CreateEffect(string name, float duration)
    {
        SceneObject template = SceneObject.CreateTemplate(name);
        UnitEffectInfo info = template.AddComponent<UnitEffect>().info;
        info.duration = duration;
        for (int i = 0; i < 2; i++)
        {
            SceneObject.CreateTemplate("part").transform.SetParent(template.transform, false);
            info.nodes.Add(new() { bonePath = "Root", localToParent = Matrix4x4.Translate(Vector3.up), localToRoot = Matrix4x4.identity });
        }
        return template;
    }
}
