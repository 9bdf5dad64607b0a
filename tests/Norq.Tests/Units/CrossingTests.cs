/*
 * Simulates a crowd with steering and collision avoidance, and checks that it neither gets stuck
 * nor overlaps too much. Two leaders get 200 fighters each, whose slots are relative to the
 * leader. Swapping the leaders' positions then gives all fighters a new goal on the other side.
 * The test advances the world by one second at a time, measures the smallest distance, and stops
 * when AreInRanks finds everyone in place.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>Two blocks of 200 units each swap sides, with a rock in between.</summary>
public class CrossingTests
{
    const float RADIUS = 0.25f, GAP = 0.8f, AWAY = 8;
    const int RANKS = 10, FILES = 20;

    static readonly Vector2[] s_rock = [new(2, 0), new(0, 1.5f), new(-2, 0), new(0, -1.5f)];

    /// <summary>
    /// At 4 frames per second, a unit with speed 2 moves by 0.5 per frame, which is its whole
    /// diameter. Avoidance must work with such coarse steps too.
    /// </summary>
    [Theory]
    [InlineData(30)]
    [InlineData(4)]
    public void Two_blocks_of_units_pass_through_each_other_around_a_rock(int framesPerSecond) => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.System<Unit.CollisionAvodianceSystem>();
        world.System<Unit.MovementSystem>();
        world.System<SteeringBehaviourSystem>();
        world.System<ReciprocalCollisionAvoidanceSystem>().CreateObstacle(s_rock);
        Entity[] leaders = [.. new[] { -AWAY, AWAY }
            .Select(x => world.System<UnitGroupSystem>().Create(new Vector3(x, 0, 0), Quaternion.identity))];
        var data = new UnitData { maxTurnSpeed = 360 };
        UnitBuilder fighter = new UnitBuilder(world, ArchetypeContext.Get<PveBattleUnit.Archetype>(world), data, 1);
        fighter.SetCustomRadius(RADIUS).SetCustomSpeed(2).InitializeSteeringBehaviour(collisionAvoidance: true);
        foreach (Entity leader in leaders)
            for (int i = 0; i < RANKS * FILES; i++)
            {
                // Centres the block on its leader: x runs from -4.5 * 0.8 = -3.6 to 3.6, and z
                // from -7.6 to 7.6.
                Vector3 slot = new Vector3(i % RANKS - (RANKS - 1) / 2f, 0, i / RANKS - (FILES - 1) / 2f) * GAP;
                Entity made = fighter.Build(leader, new UnitGroup.Placement(slot, 0));
                world.Get<Unit.StateMachine>(made).ArrivePlacement(0);
                world.Get<Unit.StateMachine>(made).Movement = Unit.Movement.ARRIVE_PLACEMENT;
            }
        // Must come after building, so that the fighters start around the old positions and have
        // to walk to the new ones.
        foreach (Entity leader in leaders) world.Get<LocalTransform>(leader).Position *= -1;

        int seconds = 0;
        for (; !AreInRanks(world, leaders); seconds++)
        {
            Assert.True(seconds < 45, "some units never reached their slots");
            for (int frame = 0; frame < framesPerSecond; frame++) world.Update(1f / framesPerSecond);
            Query fighters = world.Query().All<PveBattleUnit, LocalTransform>().Build();
            float nearest = FindNearest(fighters.ToComponents<LocalTransform>(Allocator.Temporary));
            // Two fighters that just touch are 0.5 apart. The limit of 0.35 tolerates some overlap
            // in the crowd.
            Assert.True(nearest > 0.7f * 2 * RADIUS, $"after {seconds} s the smallest distance is {nearest}");
        }
        // The leaders moved by 16, which takes 8 seconds at speed 2 even without a detour.
        Assert.True(seconds > 8, "they arrived faster than they can run");
    });

    static bool AreInRanks(World world, Entity[] leaders)
    {
        foreach (Entity leader in leaders)
            foreach (ref UnitGroup.Placement placement in world.Buffer<UnitGroup.Placement>(leader))
            {
                Vector3 slot = world.Get<LocalTransform>(leader).TransformPoint(placement.relative);
                if ((world.Get<LocalTransform>(placement.member).Position - slot).magnitude > 0.05f) return false;
            }
        return true;
    }

    static float FindNearest(ReadOnlySpan<LocalTransform> poses)
    {
        float nearest = float.PositiveInfinity;
        // Visits each pair once and compares squares, so one root at the end is enough. With fewer
        // than two poses the result is infinity.
        for (int i = 0; i < poses.Length; i++)
            for (int j = 0; j < i; j++) nearest = MathF.Min(nearest, (poses[i].Position - poses[j].Position).sqrMagnitude);
        return MathF.Sqrt(nearest);
    }
}
