/*
 * Runs a whole fight of many shooters to check that it works steadily and cleans up after itself.
 * It waits until hits and visible effects exist, measures garbage over further frames, then ends
 * the fight and looks for leftover entities.
 */
using System.Linq;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Units, their shots and all effects together.</summary>
public class FightTests
{
    const int SHOOTERS = 100;

    [Fact]
    public void A_steady_fight_hits_and_leaves_no_garbage_and_nothing_afterwards() => TestEngine.Run(() =>
    {
        var fight = new ShooterFight(SHOOTERS, isSeen: true);
        World world = Framework.DefaultWorld;
        Query instances = world.Query().All<TemplateEntitySystem.TemplateInstance>().Build();
        // Waits until effects are visible: on a busy machine, their scene objects are created later than the hits.
        for (int i = 0; i < 2000 && (fight.hits < SHOOTERS || instances.IsEmpty); i++) ShooterFight.Frame();
        // The upper bound catches shots that hit far too often.
        Assert.InRange(fight.hits, SHOOTERS, SHOOTERS * 10);
        Assert.False(instances.IsEmpty);
        // Measured only after the warm-up, so that first-time allocations do not count.
        Assert.Equal(0, Memory.Garbage(static () =>
        {
            for (int i = 0; i < 40; i++) ShooterFight.Frame();
        }));

        fight.End();
        // Gives shots and effects that are still running time to end before the entities are
        // counted.
        for (int i = 0; i < 40; i++) ShooterFight.Frame();
        Query[] left =
        [
            instances,
            world.Query().Any<EffectSystem.Effect, EffectSystem.EffectState, EffectSystem.EffectBinderState>().Build(),
            world.Query().Any<EffectContainer, UnitEffectChild, UnitEffectSystem.UnitEffectNode>().Build(),
            world.Query().Any<HitEvent, AttackEventSystem.SoundEffectEvent>().Build(),
        ];
        Assert.Equal([0, 0, 0, 0], left.Select(static query => query.Count));
    });
}
