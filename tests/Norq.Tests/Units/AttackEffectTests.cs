/*
 * Checks where the hit events and the hit effect of a shot appear, and when none appear. Each test
 * builds a Field, which owns a world with one emitter, one aim and five copies of the same attack
 * effect, and then calls Land for a single shot. Land plays back what the shot recorded and turns
 * the events and the effect's position into one string, so a test compares both at once.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>The hits and hit effects that the shots of an attack cause.</summary>
public class AttackEffectTests
{
    /// <summary>A unit with five attack effects for one animation, and a target.</summary>
    sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly Entity emitter, aim;
        public readonly Blob<UnitEffectBlob> effects;
        readonly Entity _template;
        readonly Query _units;

        public Field(UnitData.Animation animation, float duration, bool hitsShields)
        {
            _template = world.Create();
            UnitEffectTemplateBlob Effect(Entity template) => new() { template = template, duration = duration };
            var atk = new UnitAtkEffectBlob { init = true, hit = Effect(_template), shieldHit = hitsShields ? Effect(_template) : new() };
            var blob = new UnitEffectBlob();
            (blob.animationFxs[(int)animation].init, blob.animationFxs[(int)animation].atks) = (true, [atk, atk, atk, atk, atk]);
            effects = new Blob<UnitEffectBlob>(blob);
            emitter = world.Create(world.Archetype(typeof(LocalTransform), typeof(Unit)));
            aim = world.Create(world.Archetype(typeof(LocalTransform)));
            world.Set(aim, new LocalTransform(new Vector3(9, 9, 9), Quaternion.identity));
            // Matches the emitter but not the aim, which has no Unit component.
            _units = world.Query().All<Unit, LocalTransform>().Build();
        }

        /// <summary>Lets a shot hit. Returns the positions of the reported hits, and that of the hit effect if one was created.</summary>
        public string Land(UnitData.Animation animation, int index, bool isShield = false)
        {
            using CommandBuffer commands = world.Commands();
            Assert.True(UnitEffectAtkBlobReference.TryCreate(emitter, effects, animation, index, out UnitEffectAtkBlobReference shot));
            var hit = new UnitEffectHitInfo { aim = aim, source = new Vector3(0, 0, -5), isShield = isShield };
            // The y coordinate tells which destination was used: 1 for the normal one, 2 for the
            // shield. There are five effects but three points, and index 4 is expected at x = 1,
            // which is 4 modulo 3.
            UnitEffectHitPoint[] points = [.. Enumerable.Range(0, 3).Select(static i => new UnitEffectHitPoint
            {
                destination = new Vector3(i, 1, 0), shieldDestination = new Vector3(i, 2, 0),
            })];
            bool isSeen = shot.TryCreateHitEffect(commands, _units, hit, points, 1, lifetime: true, out Entity fx);
            // What the shot recorded reaches the world only here, so the events and the effect
            // must be read afterwards.
            commands.Playback();
            string reported = "";
            // Events and effect are separate results: with a duration of 0 the hit is still
            // reported, but the string ends with "unseen".
            foreach (HitEvent one in world.Query().All<HitEvent>().Build().ToComponents<HitEvent>(Allocator.Temporary))
                reported += $"{one.translation} ";
            return reported + (isSeen ? $"seen at {world.Get<LocalTransform>(fx).Position}" : "unseen");
        }

        public void Dispose()
        {
            world.Dispose();
            effects.Dispose();
        }
    }

    const UnitData.Animation SKILL = UnitData.Animation.SKILL, SKILL_4 = UnitData.Animation.SKILL_4;

    [Theory]
    [InlineData(SKILL, 4, false, 2, "(1.00, 1.00, 0.00) seen at (1.00, 1.00, 0.00)")]
    [InlineData(SKILL, 2, true, 2, "(2.00, 1.00, 0.00) seen at (2.00, 1.00, 0.00)")] // SKILL ignores shields, but SKILL_4 doesn't
    [InlineData(SKILL_4, 2, true, 2, "(2.00, 2.00, 0.00) seen at (2.00, 2.00, 0.00)")]
    [InlineData(SKILL, 0, false, 0, "(0.00, 1.00, 0.00) unseen")]
    public void Shots_land_on_the_hit_points_of_their_effect(
        UnitData.Animation animation, int index, bool isShield, float duration, string landed) => TestEngine.Run(() =>
    {
        using var field = new Field(animation, duration, hitsShields: true);
        Assert.Equal(landed, field.Land(animation, index, isShield));
    });

    [Fact]
    public void Shots_of_a_destroyed_unit_hit_nothing() => TestEngine.Run(() =>
    {
        using var field = new Field(SKILL_4, 1, hitsShields: true);
        // The reference to the effect can still be created, as Land asserts, but a string without
        // any position means that neither an event nor an effect followed.
        field.world.Destroy(field.emitter);
        Assert.Equal("unseen", field.Land(SKILL_4, 1));
    });
}
