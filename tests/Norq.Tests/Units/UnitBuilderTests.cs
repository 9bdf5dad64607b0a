using System;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Units;

public class UnitBuilderTests
{
    static UnitData Data => new()
    {
        animation = Figures.Moving(("Idle", 10)), scale = 1.5f, radiusScale = 0.5f,
        maxSpeed = 9, maxTurnSpeed = 360, terrainClearance = 4,
    };

    [Fact]
    public void A_unit_is_built_with_the_requested_components() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        Archetype archetype = ArchetypeContext.Get<SoldierUnit.Archetype>(world);
        var pose = new LocalTransform(new Vector3(1, 2, 3), Quaternion.Euler(0, 90, 0), 7);
        Entity plain = new UnitBuilder(world, archetype, Data, 2).Build(pose);
        Entity full = new UnitBuilder(world, archetype, Data, 2).SetCustomRadius(5).SetCustomRadius(0)
            .InitializeSteeringBehaviour(false).InitializePriority(9)
            .InitializeRenderer(new Color(1, 0.5f, 0, 1), drawBehind: true).Build(pose);

        Assert.Equal((pose, 3f), (world.Get<LocalTransform>(full), MathF.Round(world.Get<LocalToWorld>(full).Scale(), 5)));
        VisibilityBounds bounds = world.Get<VisibilityBounds>(full);
        Assert.Equal((3f, 6f, 1f), (bounds.radius, bounds.visibleRadius, bounds.translation.y));
        Assert.Equal(pose.Rotation, world.Get<GPUAnimationAttachment>(full).rotation);
        Assert.InRange(world.Get<Altitude>(full).offset, 3, 5);
        SteeringAgent agent = world.Get<SteeringAgent>(full);
        Assert.Equal((3f, 12f, 360f), (agent.radius, agent.speed, agent.turnspeed));
        SteeringReciprocalCollisionAvoidance sight = world.Get<SteeringReciprocalCollisionAvoidance>(full);
        Assert.Equal((12f, 0.25f), (sight.neighborDistance, sight.timeHorizon));
        Assert.False(world.IsEnabled<SteeringCollisionAvoidance>(full));
        Assert.Equal((9, 64), ((int)world.Get<Unit.Priority>(full).value, (int)world.Get<GPUAnimationRenderer>(full).mask));
        Assert.Equal((new Color32(0, 0, 0, 255), new Color32(255, 128, 0, 255)),
            (world.Get<GPUAnimationColor>(full).value, world.Get<GPUAnimationColorPalette>(full).value));
        Assert.Equal((0f, default), (world.Get<SteeringAgent>(plain).speed, world.Get<GPUAnimationColor>(plain).value));
        Assert.True(world.IsEnabled<SteeringCollisionAvoidance>(plain));
    });

    [Fact]
    public void A_group_has_at_most_256_members() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        var groups = world.System<UnitGroupSystem>();
        Entity leader = groups.Create(new Vector3(10, 0, 0), Quaternion.Euler(0, 90, 0), "Teal");
        UnitBuilder soldier = new(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), Data, 1);
        Entity last = default;
        for (int i = 0; i < 256; i++) last = soldier.Build(leader, new UnitGroup.Placement(new Vector3(0, 0, i), batch: 2));

        LocalTransform pose = world.Get<LocalTransform>(last);
        Assert.True((pose.Position - new Vector3(265, 0, 0)).magnitude < 0.001f, $"the last unit is at {pose.Position}");
        Assert.Equal(1.5f, pose.Scale);
        Assert.Equal((leader, 255), (world.Get<Unit>(last).leader, world.Get<Unit>(last).slot));
        Buffer<UnitGroup.Placement> placements = world.Buffer<UnitGroup.Placement>(leader);
        Assert.Equal((last, 0x201), (placements[255].member, placements[255].mask));
        Assert.Equal(255, world.Buffer<UnitGroup.PlacementRedirectIndex>(leader)[255].value);

        using var log = new LogLines();
        int before = world.Everything.Count;
        Assert.Equal(Entity.Null, soldier.Build(leader, new UnitGroup.Placement(default, 0)));
        Assert.Equal((before, 256), (world.Everything.Count, world.Buffer<UnitGroup.Placement>(leader).Length));
        Assert.Contains("unit to Teal: the group already has 256 members", Assert.Single(log));
    });
}
