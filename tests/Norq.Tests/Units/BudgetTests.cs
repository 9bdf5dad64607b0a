/*
 * Checks which parts of a unit are culled when there are more units than a quality level allows.
 * Begin selects level 0 of the given settings and creates a world with the fallback and persistent
 * effects systems, and Add puts units into it. After World.Update, the tests read the results from
 * each unit's Unit.Fallback mask and Unit.PersistentEffects.
 */
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;
using CullMask = Norq.Unit.Fallback.CullMask;

namespace Norq.Tests.Units;

/// <summary>How the drawing budget is distributed among units.</summary>
public class BudgetTests
{
    /// <summary>
    /// ALL without three flags: other bits of ALL are expected to stay set even on a unit that is
    /// drawn completely.
    /// </summary>
    const CullMask NOTHING_CULLED = CullMask.ALL & ~(CullMask.MODEL | CullMask.ATTACK_EFFECT | CullMask.EFFECT);

    static World Begin(params AdaptiveQuality.DetailsLevelSettings[] levels)
    {
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        quality.Attach(0, new AdaptiveQuality { lods = levels });
        quality.SetLevel(0);
        var world = new World("test");
        world.Add(world.Create(), new FrameworkStarted());
        world.System<Unit.FallbackSystem>();
        world.System<Unit.PersistentEffectsSystem>();
        return world;
    }

    static Entity Add(World world, byte priority, byte alpha = 255, params int[] effects)
    {
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), null, 1)
            .InitializePriority(priority).InitializeRenderer(Color.white, true).Build(LocalTransform.Identity);
        world.Get<GPUAnimationColor>(unit).value.a = alpha;
        foreach (int id in effects) world.Buffer<EffectContainer>(unit).Add(new EffectContainer { id = id });
        return unit;
    }

    [Fact]
    public void Drawing_budgets_go_to_units_with_the_highest_priority() => TestEngine.Run(() =>
    {
        using World world = Begin(new AdaptiveQuality.DetailsLevelSettings
        {
            maxUnitMeshes = 2, maxUnitAttackEffects = 1, maxUnitPersistentEffects = 1, // budgets can be exceeded by one unit
        });
        // Expected shares: first, second and third keep their models (budget 2, plus one), while
        // first and second keep their attack effects (budget 1, plus one). Priority 5 occurs
        // twice, and the unit that was added earlier wins.
        Entity last = Add(world, 1), second = Add(world, 5, 255, 1, 2, 3, 4, 2000), first = Add(world, 6, 100);
        Entity third = Add(world, 5), unseen = Add(world, 9);
        // A negative radius puts this unit out of view, so its priority of 9 must not take a share
        // from the others.
        world.Get<VisibilityBounds>(unseen).visibleRadius = -1;
        for (int i = 0; i < 2; i++) world.Update(0.1f);
        CullMask[] seen = [.. new[] { first, second, third, last, unseen }.Select(unit => world.Get<Unit.Fallback>(unit).mask)];
        // The first unit is too transparent for a persistent effect. The third unit has no effects, because their budgets are used up.
        Assert.Equal(
        [
            NOTHING_CULLED | CullMask.EFFECT, NOTHING_CULLED, NOTHING_CULLED | CullMask.ATTACK_EFFECT | CullMask.EFFECT,
            CullMask.ALL, CullMask.ALL,
        ], seen);
        Assert.Equal([false, true, false],
            new[] { first, second, last }.Select(unit => world.Get<Unit.PersistentEffects>(unit).HasPersistent));
        // An alpha of 255 allowed the persistent effect above. 127, just below half, must remove
        // it again.
        world.Get<GPUAnimationColor>(second).value.a = 127;
        world.Update(0.1f);
        Assert.False(world.Get<Unit.PersistentEffects>(second).HasPersistent);
    });

    [Fact]
    public void Without_quality_settings_all_units_are_culled() => TestEngine.Run(() =>
    {
        using World world = Begin();
        Entity unit = Add(world, 1);
        world.Update(0.1f);
        Assert.Equal(CullMask.ALL, world.Get<Unit.Fallback>(unit).mask);
    });
}
