/*
 * Lets one unit request sounds and measures how loud the output is. Run sets up the audio and the
 * entities, ties the sound items to the unit through a label, and hands the test two functions
 * that queue a request. A queued sound is heard as time advances, which happens in Listen. Tests
 * thus alternate between requests and Listen, and the number of steps tells how long a sound
 * lasted.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Tests.Content;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Sounds of units. Time advances in steps of 1/8 second.</summary>
public class BattleSoundTests
{
    const UnitData.Animation ATTACK = UnitData.Animation.ATTACK, ATTACK_2 = UnitData.Animation.ATTACK_2;
    const UnitData.Animation ATTACK_3 = UnitData.Animation.ATTACK_3, SKILL = UnitData.Animation.SKILL;

    /// <param name="act">Receives two functions: the first requests a sound at a position, the second causes a hit there.</param>
    static void Run(Func<AudioMixerGroup, UnitAudioData.Item[]> items,
        Action<Action<UnitData.Animation, Vector3>, Action<UnitData.Animation, Vector3>> act) => AudioSystemTests.Run((_, music) =>
    {
        // The default world and entity used below are set up here. The sound items are built by a
        // function because the mixer group isn't available before this point.
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        world.Add<FrameworkStarted>(Framework.DefaultEntity);
        var sounds = new UnitAudioData { items = items(music) };
        var assets = world.System<AssetHandleSystem>();
        Handle<AssetLabel> label = assets.CreateLabel(sounds);
        assets.SetAssetReference(label, sounds);
        // The label leads to the sounds and to the unit's data alike. The name "Archer" from here
        // appears in the log message about a missing channel.
        assets.SetAssetReference(label, new UnitData { name = "Archer" });
        Entity unit = world.Create(world.Archetype(typeof(LocalTransform), typeof(Unit)));
        world.Get<Unit>(unit).data = label;
        void Do(Action<CommandBuffer> what)
        {
            using CommandBuffer commands = world.Commands();
            what(commands);
            commands.Playback();
        }
        act((animation, at) => Do(commands =>
        {
            // MAX serves as a signal for stopping here, so that the rows of a theory can ask for
            // it like for an animation.
            if (animation == UnitData.Animation.MAX) AttackEventSystem.StopSoundEffects(commands, unit);
            else AttackEventSystem.SoundEffects(commands, unit, at, label, animation);
        }), (animation, at) => Do(commands => AttackEventSystem.Hit(commands, unit, Entity.Null, at, animation, 0, sputtering: false)));
    });

    /// <summary>Returns the peak volume of the last step: 1 for a clip at full volume.</summary>
    static float Listen(int steps)
    {
        // Peaks of earlier steps are overwritten, so a sound that ended before the last step
        // counts as silence. A tone at full volume has a peak of 0.5, hence the factor 2.
        float peak = 0;
        for (int i = 0; i < steps; i++) peak = AudioSystemTests.PeakAfterStep();
        return MathF.Round(peak * 2, 2);
    }

    [Theory]
    [InlineData(ATTACK_2, 0)] // the sound item for ATTACK_2 has no clip, but still stops the long sound of ATTACK
    [InlineData(UnitData.Animation.MAX, 0)] // makes the test call StopSoundEffects, which stops the long sound
    [InlineData(SKILL, 1)] // there is no sound item for SKILL, so the long sound of ATTACK continues
    public void A_units_next_sound_stops_a_long_one(UnitData.Animation next, float after) =>
        Run(music =>
        [
            new() { animation = ATTACK, clip = AudioSystemTests.Tone(2), channel = music },
            new() { animation = ATTACK_2, channel = music },
        ], (ask, _) =>
        {
            ask(ATTACK, default);
            // The tone lasts 2 seconds. It is checked after 0.5 seconds, and again after 1.25,
            // when it sounds unless it was stopped. After 2.5 seconds it must have ended by
            // itself.
            Assert.Equal(1, Listen(4));
            ask(next, default);
            Assert.Equal(after, Listen(6));
            Assert.Equal(0, Listen(10));
        });

    [Fact]
    public void Short_sounds_play_to_their_end_even_if_another_one_fails() =>
        Run(music =>
        [
            new() { animation = ATTACK, clip = AudioSystemTests.Tone(0.75f), channel = music },
            new() { animation = ATTACK_2, clip = AudioSystemTests.Tone(0.5f) },
            new() { animation = ATTACK_3, hit = AudioSystemTests.Tone(0.5f), channel = music },
        ], (ask, strike) =>
        {
            using var log = new LogLines();
            ask(ATTACK_2, default); // isn't played, because its sound item has no channel
            ask(ATTACK, default);
            // This item has a sound for hits but no clip, so the request adds nothing and leaves
            // the sound of ATTACK alone.
            ask(ATTACK_3, default);
            // After 0.625 seconds the tone of 0.75 seconds still plays, and after 1.25 seconds it
            // is over.
            Assert.Equal(1, Listen(5));
            Assert.Equal(0, Listen(5));
            // The second request for the item without a channel must not log a second line.
            ask(ATTACK_2, default);
            strike(ATTACK_2, default);
            strike(ATTACK_3, default);
            Assert.Equal(1, Listen(3));
            Assert.Equal("[UnitAudioData] Archer's sound for ATTACK_2 isn't played: it has no channel.", Assert.Single(log));
        });

    /// <summary>
    /// The position is given in parts of the screen, with 0.5, 0.5 as the centre. Halfway to the
    /// corner the volume is about halfway between 1 and 0.35. Outside the screen or behind the
    /// camera it doesn't fall below 0.35.
    /// </summary>
    [Theory]
    [InlineData(0.5f, 0.5f, 5, 1)]
    [InlineData(0, 1, 5, 0.35f)]
    [InlineData(0.75f, 0.25f, 5, 0.67f)]
    [InlineData(3, 0.5f, 5, 0.35f)]
    [InlineData(0.5f, 0.5f, -5, 0.35f)]
    public void Sounds_are_loudest_at_the_centre_of_the_screen(float x, float y, float depth, float volume) =>
        Run(music => [new() { animation = ATTACK, hit = AudioSystemTests.Tone(0.75f), channel = music }], (_, strike) =>
        {
            Camera camera = new SceneObject("camera").AddComponent<Camera>();
            // The camera must be known before the hit, because the volume depends on where the hit
            // appears in its view.
            Framework.Camera.Camera = camera;
            strike(ATTACK, camera.ViewportToWorldPoint(new Vector3(x, y, depth)));
            Assert.Equal(volume, Listen(4), 0.011f);
        });

    [Fact]
    public void Death_sounds_are_chosen_at_random()
    {
        HashSet<float> heard = [];
        // The three clips last 0.25, 0.5 and 0.75 seconds, so the length of a sound tells which
        // one was chosen.
        Run(music => [.. UnitAnimationData.Dies[..3].Select((die, i) => new UnitAudioData.Item
        {
            animation = die, clip = AudioSystemTests.Tone(0.25f + i * 0.25f), channel = music,
        })], (ask, _) =>
        {
            for (int i = 0; i < 40; i++)
            {
                ask(UnitData.Animation.DIE_4, default);
                // Counts the steps until silence. The first step counts even if it is silent, and
                // waiting for the end keeps the sounds from overlapping.
                int steps = 0;
                while (Listen(1) > 0 || steps == 0) steps++;
                heard.Add(steps);
            }
        });
        // If the choice is even, the chance that 40 requests miss one of the three is below one in
        // a million.
        Assert.Equal(3, heard.Count);
    }
}
