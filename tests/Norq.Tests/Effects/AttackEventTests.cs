/*
 * Follows hits through a small world of entities. Field creates the world with its systems, adds
 * units, queues hits and collects the events that UnitGroupSystem reports. Nothing happens to a
 * queued hit until the world is updated: one update changes the health, the next one reports the
 * hit. That is why the tests advance by single steps and look at health and reports separately.
 * Field must be disposed, because it owns the world.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>The damage of hits, hits on units around the target, and how hits are reported.</summary>
public class AttackEventTests
{
    const UnitData.Animation ATTACK = UnitData.Animation.ATTACK, MAX = UnitData.Animation.MAX;
    /// <summary>
    /// An eighth of a second is exact in binary, so sums of steps can be compared without a
    /// tolerance.
    /// </summary>
    const float STEP = 0.125f;

    sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly List<HitEvent> reported = [];
        public readonly UnitGroupSystem groups;

        /// <summary>
        /// The listener is added before units exist, so no hit is missed. The first update advances
        /// the time by a whole second, which later shows up in the time of a flash.
        /// </summary>
        public Field()
        {
            world.System<AttackEventSystem>();
            world.Add<FrameworkStarted>(world.Create());
            groups = world.System<UnitGroupSystem>();
            groups.onAttackEffect!.AddListener(reported.Add);
            world.Update(1);
        }

        /// <summary>
        /// Creates a unit that can hit and be hit. The default health of 30 leaves room in both
        /// directions between the limits 5 and 40, and a range of 0 means that its hits don't
        /// spread.
        /// </summary>
        public Entity Add(ArcadeTeam team, Vector3 at, float health = 30, float range = 0)
        {
            Entity unit = world.Create(world.Archetype(
                typeof(LocalTransform), typeof(ArcadeUnit.Behaviour), typeof(ArcadeUnit.Buff), typeof(Unit.UnderAttack)));
            world.Set(unit, new LocalTransform(at, Quaternion.identity));
            world.Set(unit, new ArcadeUnit.Behaviour
            {
                health = health,
                data = new() { health = 40, minHealth = 5, attackMin = 10, attackMax = 20, hitRange = range, team = team },
            });
            return unit;
        }

        public float HealthOf(Entity unit) => world.Get<ArcadeUnit.Behaviour>(unit).health;

        /// <summary>
        /// Queues a hit. A value of 0 lets the damage come from the emitter's attack range and
        /// buffs. The delay is set through the same command buffer before Playback, while the hit
        /// is still a recorded command.
        /// </summary>
        public void Hit(Entity emitter, Entity receiver, UnitData.Animation animation = ATTACK, float value = 0, float delay = 0)
        {
            using CommandBuffer commands = world.Commands();
            Entity hit = AttackEventSystem.Hit(commands, emitter, receiver, Vector3.up, animation, value, sputtering: false);
            AttackEventSystem.WithDelay(commands, hit, delay);
            commands.Playback();
        }

        public void Dispose() => world.Dispose();
    }

    /// <summary>
    /// The factor 1.75 is 1 + 0.5 + 0.25: the two attack buffs are added up, not multiplied, and
    /// the speed buff has no influence. ATTACK_UP does no damage by itself. The last number of a
    /// row is the health before the hit.
    /// </summary>
    [Theory]
    [InlineData(ATTACK, 0, 10 * 1.75f, 20 * 1.75f)]
    [InlineData(UnitData.Animation.SKILL_4, 0, 10 * 1.75f, 20 * 1.75f)]
    [InlineData(UnitData.Animation.ATTACK_UP, 0, 0, 0)]
    [InlineData(ATTACK, 3, 3, 3)] // damage that is passed to Hit isn't changed by buffs
    [InlineData(MAX, 99, 99, 99)] // health doesn't fall below its minimum
    [InlineData(MAX, -99, -99, -99)] // health doesn't rise above its maximum
    [InlineData(MAX, 3, 3, 3, 0)] // dead units keep a health of 0
    [InlineData(MAX, -99, -99, -99, 0)]
    public void Hits_change_health_within_its_limits(
        UnitData.Animation animation, float value, float least, float most, float before = 30) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity attacker = field.Add(ArcadeTeam.PLAYER, default), enemy = field.Add(ArcadeTeam.ENEMY, Vector3.one, before);
        (ArcadeUnit.Buff.Type Type, float Value)[] buffs =
            [(ArcadeUnit.Buff.Type.ATTACK, 0.5f), (ArcadeUnit.Buff.Type.SPEED, 9), (ArcadeUnit.Buff.Type.ATTACK, 0.25f)];
        foreach ((ArcadeUnit.Buff.Type type, float amount) in buffs)
            field.world.Buffer<ArcadeUnit.Buff>(attacker).Add(new() { type = type, value = amount });
        field.Hit(attacker, enemy, animation, value);
        field.world.Update(STEP);
        // The health has changed by now, but the report follows one update later.
        Assert.Empty(field.reported);
        float health = field.HealthOf(enemy);
        field.world.Update(STEP);
        HitEvent hit = Assert.Single(field.reported);
        Assert.InRange(hit.attack, least, most);
        // The report carries the full damage, while the health is limited: 30 - 99 gives 5, and 30
        // + 99 gives 40. A unit with no health isn't touched, not even by healing.
        Assert.Equal(before > 0 ? Math.Clamp(before - hit.attack, 5, 40) : 0, health);
        Assert.Equal((attacker, enemy, Vector3.up), (hit.emitter, hit.receiver, hit.translation));
    });

    [Fact]
    public void Hits_spread_to_enemies_around_the_target_a_frame_later() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity attacker = field.Add(ArcadeTeam.PLAYER, default, range: 2), target = field.Add(ArcadeTeam.ENEMY, new Vector3(5, 0, 0));
        Entity near = field.Add(ArcadeTeam.ENEMY, new Vector3(5, 30, 2)); // the height is ignored, and a distance equal to the range counts
        // The first of them is 2.1 away and so just out of range. The other two are close enough
        // but aren't enemies.
        Entity[] spared =
        [
            field.Add(ArcadeTeam.ENEMY, new Vector3(7.1f, 0, 0)),
            field.Add(ArcadeTeam.ALLY, new Vector3(5, 0, 1)), field.Add(ArcadeTeam.NEUTRAL, new Vector3(5, 0, 1)),
        ];
        Entity dead = field.Add(ArcadeTeam.ENEMY, new Vector3(5, 0, 1), health: 0);
        // Of these three hits the first alone may spread.
        field.Hit(attacker, target);
        field.Hit(attacker, target, value: 1); // a hit with its own damage value causes no splash damage
        field.Hit(attacker, target, UnitData.Animation.ATTACK_UP);
        var frames = new List<string>();
        for (int i = 0; i < 5; i++)
        {
            // The list is emptied so that the counts belong to a single update.
            field.reported.Clear();
            field.world.Update(STEP);
            int directHits = field.reported.Count(hit => !hit.sputtering);
            int splashed = field.reported.Count(hit => hit.sputtering && hit.receiver == near);
            // Describes an update in short: "t" and "n" appear once the target and its neighbour
            // have lost health, followed by the number of direct hits and of splash hits on the
            // neighbour.
            frames.Add($"{(field.HealthOf(target) < 30 ? "t" : "")}{(field.HealthOf(near) < 30 ? "n" : "")}{directHits}{splashed}");
        }
        // The target is hurt first. The next update reports the three direct hits and hurts the
        // neighbour, whose splash hit is reported one update later. Then it stays quiet, so splash
        // damage doesn't spread any further.
        Assert.Equal(["t00", "tn30", "tn01", "tn00", "tn00"], frames);
        Assert.Equal([30f, 30, 30, 0], spared.Append(dead).Select(field.HealthOf));
    });

    [Fact]
    public void Invincible_members_only_flash_and_hits_are_reported_for_groups() => TestEngine.Run(() =>
    {
        using var field = new Field();
        // Creates a group with one member. The group knows the unit through its placement, which
        // also says whether it is invincible, and the unit knows the group through its leader.
        // Both directions must be set. PveBattleUnit marks a unit that is reported as itself.
        Entity Member(bool isInvincible, bool isAlone, out Entity leader)
        {
            leader = field.groups.Create(default, Quaternion.identity);
            Entity unit = field.Add(ArcadeTeam.ENEMY, default);
            field.world.Add(unit, new Unit { leader = leader, data = new(7, 1) });
            if (isAlone) field.world.Add<PveBattleUnit>(unit);
            UnitGroup.Placement slot = new UnitGroup.Placement(default, 0) { member = unit }.SetIsInvincible(isInvincible);
            field.world.Buffer<UnitGroup.Placement>(leader).Add(slot);
            return unit;
        }
        Entity soldier = Member(false, false, out Entity soldierGroup), rock = Member(true, false, out Entity rockGroup);
        Entity loner = Member(false, true, out _);
        field.Hit(soldier, rock, value: 4);
        field.Hit(loner, soldier, value: 4);
        field.world.Update(STEP);
        // The rock keeps its 30 but gets the time of the hit: 1 from Field's first update plus
        // 0.125. The soldier loses 4.
        Assert.Equal((30f, 1.125f, 26f), (field.HealthOf(rock), field.world.Get<Unit.UnderAttack>(rock).time, field.HealthOf(soldier)));
        field.world.Update(STEP);
        // The first hit names the two groups instead of their units. The second names the units,
        // even the soldier that has a group, because the loner takes part in it.
        Assert.Equal([(soldierGroup, rockGroup), (loner, soldier)], field.reported.Select(static hit => (hit.emitter, hit.receiver)));
        Assert.All(field.reported, static hit => Assert.Equal((7, 1), (hit.label.Index, hit.label.Version)));
    });

    [Fact]
    public void Delayed_hits_count_once_even_if_a_listener_fails() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity attacker = field.Add(ArcadeTeam.PLAYER, default), enemy = field.Add(ArcadeTeam.ENEMY, default);
        field.groups.onAttackEffect!.RemoveAllListeners();
        // The failing listener comes first, so the reports that the second one collects show that
        // an exception doesn't stop the others.
        field.groups.onAttackEffect.AddListener(static hit => throw new InvalidOperationException($"no {hit.attack}"));
        field.groups.onAttackEffect.AddListener(field.reported.Add);
        field.Hit(attacker, enemy, value: 1);
        field.Hit(attacker, enemy, value: 2, delay: 0.2f);
        using var log = new LogLines();
        for (int i = 0; i < 6; i++)
        {
            // This hit starts one update later than the delayed one was queued, but it is still
            // reported before it.
            if (i == 1) field.Hit(attacker, enemy, value: 3);
            field.world.Update(STEP);
        }
        Assert.Equal([1f, 3, 2], field.reported.Select(static hit => hit.attack));
        // Takes the exception's message from the first line of a log entry, which is the part
        // after the last colon.
        Assert.Equal(["no 1", "no 3", "no 2"], log.Select(static line => line.Split('\n')[0].Split(": ")[^1]));
        // 30 - 1 - 3 - 2 = 24, so each hit has counted once, although a listener failed.
        Assert.Equal(24, field.HealthOf(enemy));

        // Hits that happen while the event is null are dropped. They aren't reported later, when there is an event again.
        field.Hit(attacker, enemy, value: 1);
        field.groups.onAttackEffect = null;
        // In the first update the hit does its damage, in the second it would be reported.
        field.world.Update(STEP);
        field.world.Update(STEP);
        field.groups.onAttackEffect = new();
        field.groups.onAttackEffect.AddListener(field.reported.Add);
        field.world.Update(STEP);
        Assert.Equal(3, field.reported.Count);
        // No event may remain in the world, or it would reach the new listener later.
        Assert.True(field.world.Query().All<HitEvent>().Build().IsEmpty);
    });
}
