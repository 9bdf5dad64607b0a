using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Norq.Tests.Effects;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>Units that represent objects of the map, such as the guns of towers.</summary>
public class TowerTests
{
    static World Begin()
    {
        Framework.InitializeEntities();
        Framework.DefaultWorld.Add<FrameworkStarted>(Framework.DefaultEntity);
        return Framework.DefaultWorld;
    }

    static TerrainTowerGun Tower(float minTurn, float maxTurn)
    {
        TerrainTowerGun tower = new SceneObject("tower").AddComponent<TerrainTowerGun>();
        (tower.minRotationYInLocal, tower.maxRotationYInLocal) = (minTurn, maxTurn);
        (tower.rotationRoot, tower.deathEffect) = (new SceneObject("barrel"), new SceneObject("smoke"));
        return tower;
    }

    /// <summary>A gun at the origin whose group is attacked by a single unit.</summary>
    sealed class Siege
    {
        public readonly World world = Begin();
        public readonly UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        public readonly TerrainTowerGun tower;
        public readonly Entity leader, gun, enemyLeader, enemy;

        public Siege(Vector3 position, float turn = 60, bool hasTurret = false)
        {
            tower = Tower(-turn, turn);
            leader = groups.Create(default, Quaternion.identity);
            var data = new UnitData { animation = Figures.Moving(("Attack", 15), ("Idle", 1)), maxTurnSpeed = 360 };
            if (hasTurret) data.animation.meshBoneIndices = [0, 1];
            gun = TowerGunUnit.Create(leader, data, default, tower.transform, 2);
            enemyLeader = groups.Create(position, Quaternion.identity);
            enemy = ShadowUnit.Create(enemyLeader, null);
            world.Buffer<UnitGroup.Placement>(enemyLeader)[0].SetIsShadow(false);
            groups.Attack(enemyLeader, leader);
        }

        /// <summary>Updates for some seconds. Returns how many times the gun fired.</summary>
        public int Wait(float seconds)
        {
            int shots = 0;
            for (float time = 0; time < seconds; time += 0.05f)
            {
                float before = world.Get<TowerGunUnit.TowerGun>(gun).attackWaitTime;
                TestEngine.Frame(0.05f);
                if (world.Get<TowerGunUnit.TowerGun>(gun).attackWaitTime > before) shots++;
            }
            return shots;
        }
    }

    [Theory]
    [InlineData(10, 10, 60, true)]
    [InlineData(10, 1, 60, false)]
    [InlineData(0, -10, 60, false)]
    [InlineData(0, -10, 180, true)]
    [InlineData(0, -10, 90, false)]
    [InlineData(0, 10, 100, true)]
    public void Guns_shoot_at_enemies_in_their_sector(float x, float z, float turn, bool isHit) => TestEngine.Run(() =>
    {
        var siege = new Siege(new Vector3(x, 0, z), turn);
        int shots = siege.Wait(5);
        Assert.Equal(isHit, siege.world.Get<Unit.Attack>(siege.gun).tar == siege.enemy);
        Assert.Equal(isHit ? 2 : 0, Math.Min(shots, 2));
        Assert.True(shots <= 3, $"the gun shot {shots} times");
        if (isHit) Assert.True(Vector3.Dot(siege.tower.rotationRoot!.transform.forward, new Vector3(x, 0, z).normalized) > 0.98f);
    });

    [Fact]
    public void Guns_tilt_look_around_and_die_with_their_slot() => TestEngine.Run(() =>
    {
        var siege = new Siege(new Vector3(0, 10, 10));
        siege.Wait(2);
        Vector3 aim = siege.tower.rotationRoot!.transform.forward;
        Assert.True((aim - new Vector3(0, 0.7071f, 0.7071f)).magnitude < 0.1f, $"the gun aims at {aim}");
        Assert.False(siege.tower.deathEffect!.activeSelf);

        siege.world.Destroy(siege.enemy);
        siege.Wait(6);
        aim = siege.tower.rotationRoot.transform.forward;
        float angle = MathF.Atan2(aim.x, aim.z) * Maths.RAD_TO_DEG;
        Assert.True(angle is > 29 and < 71 && MathF.Abs(aim.y) < 0.01f, $"the gun faces {aim}");

        TowerGunUnit.SetTowerGunEnabled(siege.gun, false);
        siege.groups.SetHealthRatio(siege.leader, 0);
        siege.Wait(0.2f);
        Assert.False(siege.tower.deathEffect.activeSelf);
        TowerGunUnit.SetTowerGunEnabled(siege.gun, true);
        siege.Wait(0.2f);
        Assert.True(siege.tower.deathEffect.activeSelf);
        Object.Destroy(siege.tower.sceneObject);
        siege.Wait(0.2f);
        Assert.True(siege.world.Exists(siege.gun));
    });

    [Fact]
    public void Guns_with_a_turret_follow_their_target() => TestEngine.Run(() =>
    {
        var siege = new Siege(new Vector3(0, 0, 10), hasTurret: true);
        Assert.Equal(1, siege.Wait(1.5f));
        siege.world.Get<LocalTransform>(siege.enemyLeader).Position = new Vector3(8, 0, 8);
        siege.Wait(0.25f);
        Vector3 aim = siege.tower.rotationRoot!.transform.forward;
        Assert.True((aim - new Vector3(0.7071f, 0, 0.7071f)).magnitude < 0.05f, $"the gun aims at {aim}");
    });

    [Fact]
    public void Guns_are_not_pushed_off_their_towers() => TestEngine.Run(() =>
    {
        var siege = new Siege(new Vector3(0, 0, 10));
        var data = new UnitData { animation = Figures.Moving(("Idle", 1)), maxSpeed = 2 };
        Entity other = TowerGunUnit.Create(siege.leader, data, Vector3.left, Tower(-60, 60).transform, 2);
        Entity passer = PveBattleUnit.Create(siege.leader, ArcadeTeam.NEUTRAL, data, Color.white);
        siege.Wait(0.1f);
        Unit.SetPositionAndRotation(passer, new Vector3(1, 0, 0), Quaternion.identity);
        siege.Wait(1);
        Assert.Equal((Vector3.zero, Vector3.left), (TowerGunUnit.GetTranslation(siege.gun), TowerGunUnit.GetTranslation(other)));
        Assert.True(TowerGunUnit.GetTranslation(passer).x > 2); // a unit that isn't on a tower moves aside
    });

    [Fact]
    public void A_gun_without_a_tower_is_reported() => TestEngine.Run(() =>
    {
        World world = Begin();
        Entity leader = Framework.Get<UnitGroupSystem>().Create(default, Quaternion.identity);
        using var log = new LogLines();
        Assert.NotEqual(Entity.Null, TowerGunUnit.Create(leader, null, default, new SceneObject("bare").transform, 1));
        Transform stiff = new SceneObject("stiff").AddComponent<TerrainTowerGun>().transform;
        Assert.NotEqual(Entity.Null, TowerGunUnit.Create(leader, null, default, stiff, 1, virtualGunPoint: true));
        Assert.Collection(log,
            static line => Assert.EndsWith("AsTowerGun: transform has no TerrainTowerGun component", line),
            static line => Assert.EndsWith("AsTowerGun: verticalRotationRoot is null", line));
        Buffer<UnitGroup.Placement> slots = world.Buffer<UnitGroup.Placement>(leader);
        Assert.Equal((1 | 8, 1 | 2 | 4 | 8), (slots[0].mask, slots[1].mask));
        Assert.Throws<ArgumentNullException>(() => TowerGunUnit.Create(leader, null, default, null!, 1));
        Assert.Equal(2, world.Buffer<UnitGroup.Placement>(leader).Length);
    });

    [Fact]
    public void Towers_can_be_destroyed_even_if_their_ruins_create_entities() => TestEngine.Run(() =>
    {
        World world = Begin();
        Entity leader = Framework.Get<UnitGroupSystem>().Create(default, Quaternion.identity);
        List<SceneObject> ruins = [];
        List<Entity> units = [];
        for (int i = 0; i < 2; i++)
        {
            TerrainTowerGun tower = Tower(-60, 60);
            TerrainPlaceholder gate = new SceneObject("gate").AddComponent<TerrainPlaceholder>();
            gate.deathEffect = new SceneObject("dust");
            ruins.AddRange([tower.deathEffect!, gate.deathEffect]);
            units.Add(TowerGunUnit.Create(leader, null, default, tower.transform, 1));
            units.Add(PlaceholderUnit.Bind(PlaceholderUnit.Create(leader, null, default), gate.transform));
        }
        TestEngine.Frame();
        foreach (SceneObject ruin in ruins) ruin.AddComponent<Breeder>();
        foreach (Entity unit in units) world.Get<Unit.StateMachine>(unit).Die(false);
        TestEngine.Frame();
        Assert.All(ruins, static ruin => Assert.True(ruin.activeSelf));
    });

    [Fact]
    public void Placeholders_follow_their_unit_and_show_its_death() => TestEngine.Run(() =>
    {
        World world = Begin();
        Entity leader = Framework.Get<UnitGroupSystem>().Create(new Vector3(5, 0, 0), Quaternion.identity);
        TerrainPlaceholder body = new SceneObject("gate").AddComponent<TerrainPlaceholder>();
        body.deathEffect = new SceneObject("dust");
        Entity gate = PlaceholderUnit.CreateSteeringBehaviour(leader, new UnitData { maxTurnSpeed = 360 }, new Vector3(0, 0, 2), 1.5f);
        Assert.Equal(gate, PlaceholderUnit.Bind(gate, body.transform, translation: true));
        Assert.Equal(gate, PlaceholderUnit.Bind(gate, body.deathEffect.transform));
        for (int i = 0; i < 3; i++) TestEngine.Frame(0.1f);
        Assert.Equal((new Vector3(5, 0, 2), false, 1.5f),
            (body.transform.position, body.deathEffect.activeSelf, world.Get<SteeringAgent>(gate).radius));

        PlaceholderUnit.LookAt(gate, new Vector3(9, 0, 2));
        for (int i = 0; i < 3; i++) TestEngine.Frame(0.1f); // the unit must not turn back after the first frame
        Assert.True(Quaternion.Angle(PlaceholderUnit.GetRotation(gate), Quaternion.identity) > 10);
        Transform cart = new SceneObject("cart").transform;
        cart.position = new Vector3(7, 7, 7);
        Entity driver = PlaceholderUnit.Create(leader, null, default);
        foreach (Entity unit in new[] { gate, driver })
        {
            PlaceholderUnit.FollowGOInstancePosition(unit, cart);
            world.SetEnabled<Altitude>(unit, false);
            TestEngine.Frame(0.1f);
            PlaceholderUnit.CancelFollowGOInstancePosition(unit);
            Assert.Equal(new Vector3(7, 7, 7), PlaceholderUnit.GetTranslation(unit));
        }
        PlaceholderUnit.FollowGOInstancePosition(gate, null); // allowed, although the unit follows no object any more

        PlaceholderUnit.SetSelector(gate, new Color(1, 0.5f, 0, 1));
        Assert.Equal(new Color32(255, 127, 0, 255), world.Get<GPUAnimationColorPalette>(gate).value);

        world.Get<Unit.StateMachine>(gate).Die(false);
        TestEngine.Frame(0.1f);
        Assert.True(body.deathEffect.activeSelf);
        Object.Destroy(body.sceneObject);
        for (int i = 0; i < 2; i++) TestEngine.Frame(0.1f);
        Assert.Equal(default, PlaceholderUnit.GetTranslation(default));
    });
}
