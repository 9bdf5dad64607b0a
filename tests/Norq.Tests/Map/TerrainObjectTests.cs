using System;
using Engine;
using Norq.Pack;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Terrain;

/// <summary>Objects that scripts register on a map and that have no scene object.</summary>
public class TerrainObjectTests
{
    [Fact]
    public void Each_object_has_the_height_of_the_ground_and_its_visibility() => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        TerrainObjectSystem things = map.world.System<TerrainObjectSystem>();
        map.Step();
        (float, bool) Of(Handle thing) => (MathF.Round(things.GetAltitude(thing), 1), things.GetVisible(thing));
        Handle here = things.Create(128, 128, 1), away = things.Create(20, 20, 1);
        Assert.Equal(((0f, true), (0f, false)), (Of(here), Of(away)));

        // Visibility depends on the displayed position, not on the server's. It is updated in the next frame, or immediately on request.
        things.UpdatePosition(here, 20, 20, server: true);
        things.UpdatePosition(away, 128, 130);
        Assert.False(things.GetVisible(away));
        map.Step();
        Assert.Equal((true, true), (things.GetVisible(here), things.GetVisible(away)));
        things.UpdatePosition(away, 20, 20);
        things.RefreshVisibleImmdiate(away);
        Assert.False(things.GetVisible(away));
        map.Look(new Vector3(20, 20, 20), 90);
        map.Step();
        Assert.Equal((false, true), (things.GetVisible(here), things.GetVisible(away)));

        // The map is replaced while the view stays the same.
        map.world.System<TerrainSystem>().Init(Maps.Make("Slope", TestMap.SIZE, static (x, _) => x < 64 ? 2 : 4, static (_, _) => true));
        map.Step();
        Assert.Equal(((4f, false), (2f, true)), (Of(here), Of(away)));

        things.Remove(away);
        things.Remove(away);
        things.UpdatePosition(away, 128, 128);
        things.RefreshVisibleImmdiate(away);
        Assert.Equal((0f, false), Of(away));
        Assert.Equal(new Handle(away.Index, away.Version + 2), things.Create(20, 20, 1));
        things.Clear();
        Assert.Equal((0f, false), Of(here));
        Assert.Equal(new Handle(0, 1), things.Create(20, 20, 1));
        map.world.System<TerrainSystem>().Clear();
        Assert.Equal((0f, true), Of(things.Create(20, 20, 1)));
    });
}
