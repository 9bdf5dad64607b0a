/*
 * Mixes orders that normally come one at a time, to find combinations that leave units stuck, lost
 * or transparent. Four groups get 200 random steps, with up to five short frames after each. Then
 * all groups form up, march to goals of their own and get 20 seconds to arrive. The same storm
 * runs for three kinds of units, and the fixed seed makes a failure repeatable.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>Gives groups many random orders. After a final march, all living members must have arrived.</summary>
public class StormTests
{
    static readonly UnitData s_data = new()
    {
        animation = Figures.Moving(("Idle", 30), ("Attack", 18)), radiusScale = 0.125f, maxSpeed = 4, maxTurnSpeed = 540,
    };

    static readonly ArcadeUnitData s_arcade = new() { health = 99, speed = 4, autonomousMoveDistance = 1 };

    /// <summary>
    /// Unknown names fall through to the arcade soldiers, so a new kind needs its own case here as
    /// well as its InlineData.
    /// </summary>
    static Entity Join(string army, Entity leader) => army switch
    {
        "soldiers" => SoldierUnit.Create(leader, s_data, Color.white, invincible: false),
        "a team" => PveBattleUnit.Create(leader, ArcadeTeam.NEUTRAL, s_data, Color.white),
        _ => ArcadeSoldierUnit.Create(leader, s_data, s_arcade, Color.white),
    };

    [Theory]
    [InlineData("soldiers")]
    [InlineData("a team")]
    [InlineData("an arcade")]
    public void No_unit_is_left_behind_after_many_random_orders(string army) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        var random = new Random(11);
        // Coordinates lie between 5 and 59, which keeps the orders away from the edges of the 64
        // by 64 map.
        Vector3 RandomPosition() => new(5 + 54 * random.NextSingle(), 0, 5 + 54 * random.NextSingle());
        Entity[] leaders = [.. Enumerable.Range(0, 4).Select(_ => groups.Create(RandomPosition(), Quaternion.identity))];
        // The slots are copied, since a span can't be kept in a lazy query. Dead, static and
        // destroyed members are left out.
        IEnumerable<Entity> MembersOf(Entity leader) => world.Buffer<UnitGroup.Placement>(leader).AsSpan().ToArray()
            .Where(slot => slot.IsAlive && !slot.IsStatic && world.Exists(slot.member)).Select(static slot => slot.member);
        for (int step = 0; step < 200; step++)
        {
            // Both leaders can be the same, so groups are also told to attack or merge with
            // themselves.
            Entity leader = leaders[random.Next(4)], other = leaders[random.Next(4)], unit = MembersOf(leader).FirstOrDefault();
            // A group without living members can only draw case 0, which adds four units. The
            // other cases may therefore rely on a unit that exists.
            switch (random.Next(unit == Entity.Null ? 1 : 14))
            {
                case 0: for (int i = 0; i < 4; i++) Join(army, leader); break;
                case 1: groups.UpdatePlacementsToSquare(leader, immediate: step % 2 == 0); break;
                case 2: groups.March(leader, RandomPosition()); break;
                case 3: groups.March(leader, 3, RandomPosition(), navigate: false); break;
                case 4: groups.Attack(leader, other); break;
                case 5: groups.Idle(leader, RandomPosition()); break;
                case 6: groups.RemoveMember(leader, unit); break;
                case 7: ArcadeUnit.Merge(leader, other); break;
                case 8: SoldierUnit.KnockBackUnit(world.Entities[unit], 0.5f, new Vector3(2, 0, 1), fly: true); break;
                case 9: Unit.Play(unit, (UnitData.Animation)random.Next(39)); break;
                case 10: groups.SequenceRandomize(leader, 0, 0.7f); groups.SequenceFade(leader, 0, 1, 0.5f); break;
                case 11: groups.SetHealthRatio(leader, 0.5f + random.NextSingle() / 2); break;
                // This frame lasts either no time at all or a whole second.
                case 12: TestEngine.Frame(step % 2); break;
                case 13:
                    Transform tower = new SceneObject("tower").AddComponent<TerrainTowerGun>().transform;
                    tower.GetComponent<TerrainTowerGun>()!.rotationRoot = new SceneObject("barrel");
                    tower.position = RandomPosition();
                    // The tower gets a group of its own, which isn't in leaders and so isn't
                    // checked at the end.
                    TowerGunUnit.Create(groups.Create(tower.position, Quaternion.identity), s_data, default, tower, 1);
                    break;
            }
            for (int i = random.Next(6); i > 0; i--) TestEngine.Frame(0.05f);
        }

        var goals = new Vector3[4];
        for (int i = 0; i < 4; i++)
        {
            // The goals are 14 apart, so a unit within 5 of its goal can't be standing at another
            // group's.
            groups.UpdatePlacementsToSquare(leaders[i]);
            groups.March(leaders[i], 10, goals[i] = new Vector3(10 + 14 * i, 0, 20), navigate: true);
        }
        for (int i = 0; i < 400; i++) TestEngine.Frame(0.05f);
        for (int i = 0; i < 4; i++)
            foreach (Entity unit in MembersOf(leaders[i]))
            {
                float away = (world.Get<LocalTransform>(unit).Position - goals[i]).xz().magnitude;
                // Alpha must be 255 again, so a fade from case 10 may not remain unfinished.
                byte alpha = world.Get<GPUAnimationColor>(unit).value.a;
                Unit.State state = world.Get<Unit.StateMachine>(unit).state;
                Assert.True(away < 5 && alpha == 255, $"{unit} of group {i}: {state}, {away} away, alpha {alpha}");
            }
    });
}
