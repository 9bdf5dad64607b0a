/*
 * Checks how buff effects follow units and groups, judged by the scene objects that the effects
 * switch on and off. Run builds a world with two templates, disables the systems that move units,
 * and hands the world to the test. The Badge on each template records enabled instances in a
 * static list. A test creates buffs, runs frames, and compares that list with the positions and
 * scales it expects.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Archive;
using Norq.Tests.Content;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Keeps a list of all its active instances.</summary>
[Stored]
public sealed partial class Badge : Component
{
    /// <summary>
    /// Holds badges in the order in which they were enabled. Being static, it carries over from one
    /// test to the next, which is why Run clears it first.
    /// </summary>
    internal static readonly List<Badge> seen = [];

    /// <summary>
    /// An instance that is disabled but not destroyed also leaves the list, so the list stands for
    /// what is shown, not for what exists.
    /// </summary>
    protected override void OnEnable() => seen.Add(this);
    protected override void OnDisable() => seen.Remove(this);

    /// <summary>The positions and scales of all enabled badges, sorted by x.</summary>
    internal static string Positions => string.Join(" ", seen.Select(static badge => badge.transform)
        .OrderBy(static spot => spot.position.x)
        .Select(static spot => $"{spot.position.x},{MathF.Round(spot.position.y, 3)}x{spot.localScale.x}"));
}

/// <summary>Effects that show the buffs of units and groups.</summary>
public class BuffEffectTests
{
    /// <summary>Runs a test with an archive of two buff effects: one appears on the unit's body, the other one on the ground.</summary>
    static void Run(Action<World, UnitGroupSystem> test) => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        Badge.seen.Clear();
        Terrain.Sleeper.woken.Clear();
        SceneObject Template(string name, BuffEffect.BuffPositionType position)
        {
            SceneObject template = SceneObject.CreateTemplate(name);
            template.AddComponent<Badge>();
            template.AddComponent<Terrain.Sleeper>();
            template.AddComponent<BuffEffect>().positionType = position;
            return template;
        }
        // The names given here are the ones that the tests later pass to TryCreate and Create, and
        // the loads below need the archive to be open.
        AudioSystemTests.Open(
            ("body", Template("body", BuffEffect.BuffPositionType.Body)),
            ("ground", Template("ground", BuffEffect.BuffPositionType.Ground)));
        Framework.InitializeEntities();
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        // Loads the templates in advance, so that tests don't have to wait for them.
        foreach (string name in new[] { "body", "ground" }) ArchiveSystem.Instance.Load(name);
        // Disables the systems that would move the units away from the positions that tests give them.
        World world = Framework.DefaultWorld;
        world.System<UnitGroupSystemGroup>().Enabled = false;
        world.System<UnitSystemGroup>().Enabled = false;
        world.System<SteeringBehaviourSystemGroup>().Enabled = false;
        test(world, world.System<UnitGroupSystem>());
    });

    /// <summary>
    /// The soldier stands at height 1 with scale 2, so a wrong use of either shows up in the
    /// expected heights. Its x tells the soldiers apart in Positions.
    /// </summary>
    static Entity AddSoldier(World world, Entity leader, float x)
    {
        Entity unit = SoldierUnit.Create(leader, s_data, Color.white, invincible: false);
        world.Set(unit, new LocalTransform(new Vector3(x, 1, 0), Quaternion.identity, 2));
        return unit;
    }

    /// <summary>
    /// For a soldier at height 1 with scale 2, a body buff appears at 1 + 2 * 1.2 = 3.4. The
    /// expected scale of 1.5 equals shieldScale and is not multiplied by the unit's own scale.
    /// </summary>
    static readonly UnitData s_data = new()
    {
        shieldScale = 1.5f, effect = new UnitEffectData(), hitPoint = new UnitHitPointData { buffHeights = [0, 1.2f, 2.5f] },
    };

    static void Frames(int count)
    {
        for (int i = 0; i < count; i++) TestEngine.Frame(0);
    }

    [Fact]
    public void All_living_members_show_a_buff_at_the_authored_position() => Run((world, groups) =>
    {
        Entity leader = groups.Create(default, Quaternion.identity), other = groups.Create(default, Quaternion.identity);
        Entity[] soldiers =
            [AddSoldier(world, leader, 1), AddSoldier(world, leader, 2), AddSoldier(world, leader, 3), AddSoldier(world, leader, 4)];
        Assert.True(BuffEffectSystem.TryCreate("body", leader, out Handle body));
        // A second buff with the same name on the same target is refused, and the handle is then
        // INVALID rather than that of the first buff.
        Assert.Equal((false, Handle.INVALID), (BuffEffectSystem.TryCreate("body", leader, out Handle again), again));
        Frames(5);
        Assert.Equal("1,3.4x1.5 2,3.4x1.5 3,3.4x1.5 4,3.4x1.5", Badge.Positions);
        Assert.Equal(0, TestEngine.Garbage());
        // Each effect was activated at its final position.
        Assert.Equal([1, 2, 3, 4], Terrain.Sleeper.woken.Select(static point => point.x));

        // One soldier is culled, one dies, and one leaves the group.
        world.Get<Unit.Fallback>(soldiers[0]).CullAttackEffect = true;
        Buffer<UnitGroup.Placement> placements = world.Buffer<UnitGroup.Placement>(leader);
        placements[1].IsAlive = false;
        // Index 2 is still the third soldier, because marking the second one as dead leaves its
        // entry in the buffer.
        placements.RemoveAt(2);
        Frames(1);
        Assert.Equal("4,3.4x1.5", Badge.Positions);

        Handle ground = world.System<BuffEffectSystem>().Create("ground", leader);
        Frames(5);
        // Both effects have the same x, so Positions lists them in the order they were enabled.
        // Sorting the texts removes that dependency. The ground effect is at 0.001 although the
        // soldier stands at height 1.
        Assert.Equal("4,0.001x1.5 4,3.4x1.5", string.Join(" ", Badge.Positions.Split(' ').Order()));
        // No frame runs before the next check, so removal has to take effect at once. The second
        // call must change nothing.
        BuffEffectSystem.Remove(body);
        BuffEffectSystem.Remove(body);
        Assert.Equal("4,0.001x1.5", Badge.Positions);
        BuffEffectSystem.RemoveAll(other);
        // The ground buff is still attached to this group, and destroying the group has to end it
        // without a call to Remove.
        world.Destroy(leader);
        Frames(1);
        Assert.Equal("", Badge.Positions);
        // The effect is already gone, so this checks that an outdated handle does not cause an
        // exception.
        BuffEffectSystem.Remove(ground);
    });

    [Fact]
    public void A_single_unit_shows_a_buff_while_it_is_visible() => Run((world, groups) =>
    {
        Entity unit = AddSoldier(world, groups.Create(default, Quaternion.identity), 1);
        world.Remove<VisibilityBounds>(unit); // so that only the test sets its visibility
        Handle[] handles = [world.System<BuffEffectSystem>().Create("body", unit), world.System<BuffEffectSystem>().Create("ground", unit)];
        Assert.NotEqual(handles[0], handles[1]);
        Frames(5);
        Assert.Equal("", Badge.Positions);
        world.Get<Visibility>(unit).value = true;
        Frames(1);
        Assert.Equal("", Badge.Positions); // effects use the visibility of the previous frame
        Frames(1);
        Assert.Equal(2, Badge.seen.Count);
        // Unlike a change of visibility, which needs two frames, culling has to hide the effects
        // within one frame.
        world.Get<Unit.Fallback>(unit).CullAttackEffect = true;
        Frames(1);
        Assert.Empty(Badge.seen);
        world.Get<Unit.Fallback>(unit).CullAttackEffect = false;
        Frames(1);
        Assert.Equal(2, Badge.seen.Count);
        BuffEffectSystem.RemoveAll(unit);
        Assert.Empty(Badge.seen);
    });

    [Fact]
    public void Buff_effects_need_a_template_and_a_unit() => Run((world, groups) =>
    {
        Entity unit = AddSoldier(world, groups.Create(default, Quaternion.identity), 1), thing = world.Create();
        // The cases are a missing path, an empty one, a name that the archive lacks, an entity
        // that is not a unit, and no entity at all.
        foreach ((string? path, Entity target) in new[] { (null, unit), ("", unit), ("nothing", unit), ("body", thing), ("body", Entity.Null) })
            Assert.Equal((false, Handle.INVALID), (BuffEffectSystem.TryCreate(path, target, out Handle handle), handle));
    });
}
