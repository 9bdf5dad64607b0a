/*
 * Drives TerrainMarchLineRenderer and UnitGroupCustomRenderer as a script would, and compares what
 * they show. The test of the line builds a small tree of terrain heights, calls the renderer
 * directly, and reads the points of the child LineRenderer back as text. The test of the markers
 * needs a started game, a camera and frames, and records the callbacks init and dispose in a list.
 * In both tests, a path, filter or template stays in force until a later step replaces it.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Tests.App;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>What scripts can show for groups: a line for the march, and markers over members.</summary>
public class MarchLineTests
{
    /// <summary>Terrain that rises by nearly 1 at x = 5.</summary>
    static NativeQuadTree<TerrainRuntimeData.NavAltitude> Step()
    {
        // Gives the four corners of a cell the same height, so the height is the same everywhere
        // in the cell.
        static TerrainRuntimeData.NavAltitude Flat(byte height) => new() { bl = height, br = height, ul = height, ur = height };
        QuadTreeNode leaf = new() { children = -1, maxh = 2 };
        TerrainRuntimeData.NavAltitude low = Flat(GROUND), high = Flat(GROUND + 18);
        // The area begins at x = -5 and is 20 wide, so its middle is x = 5. The root's four
        // children begin at index 1, and each height belongs to the node with the same index. The
        // second and the fourth child, to the right of the middle, are the high ones.
        return new NativeQuadTree<TerrainRuntimeData.NavAltitude>(new Vector2(-5, -10), new Vector2(20, 20),
            [new QuadTreeNode { children = 1, parent = -1, maxh = 2 }, leaf, leaf, leaf, leaf],
            [low, low, high, low, high], Allocator.Persistent);
    }

    const byte GROUND = 100;

    [Fact]
    public void March_lines_follow_the_terrain() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        using NativeQuadTree<TerrainRuntimeData.NavAltitude> heights = Step();
        world.Add(world.Create(), new TerrainAltitude { altitudes = heights });
        var marchLine = new SceneObject("way").AddComponent<TerrainMarchLineRenderer>();
        LineRenderer line = new SceneObject("line").AddComponent<LineRenderer>();
        // The renderer draws with a line among its children, so the line has to be attached before
        // Setup.
        line.transform.SetParent(marchLine.transform);
        float low = TerrainRuntimeData.DecodeAltitude(GROUND);
        // The path has 4.5 units on low ground, a slope that is 0.5 wide and as high as the step,
        // and 5 units on high ground. The flat parts add up to 9.5, and the root is the length of
        // the slope.
        float rise = TerrainRuntimeData.DecodeAltitude((byte)(GROUND + 18)) - low, length = 9.5f + MathF.Sqrt(0.25f + rise * rise);
        // Lists the points as x/height. The height is relative to the low ground, without the 0.05
        // by which the line floats above it. Adding 0 turns a negative zero into a plain one,
        // which would otherwise appear as "-0".
        string Shown()
        {
            var points = new Vector3[line.positionCount];
            line.GetPositions(points);
            return string.Join(' ', points.Select(point =>
                FormattableString.Invariant($"{MathF.Round(point.x, 2)}/{MathF.Round(point.y - 0.05f - low) + 0f}")));
        }

        marchLine.sceneObject.SetActive(false); // a march may begin while the map is hidden
        marchLine.Setup([new(0, 0), new(10, 0)]);
        marchLine.UpdateLineWithDistancePercent(1);
        Assert.Equal("0/0 4.5/0 5/1 10/1", Shown());
        // Leaves out the last 3 units. They are on flat ground, so the line ends at x = 10 - 3 =
        // 7.
        marchLine.UpdateLineWithDistancePercent((length - 3) / length);
        Assert.Equal("0/0 4.5/0 5/1 7/1", Shown());
        // With true, the points run from the current position back to the start.
        marchLine.UpdateLineWithDistancePercent(2 / length, true);
        Assert.Equal("2/0 0/0", Shown());
        marchLine.UpdateLineWithDistancePercent(0);
        Assert.Equal("", Shown());
        marchLine.UpdateLine(0, default);
        Assert.Equal("10/1 5/1 4.5/0 0/0", Shown());
        // The line leads from the destination back to the given position, which lies on the slope
        // between 4.5 and 5. With index 2, there is no corner left, and the line is empty.
        marchLine.UpdateLine(1, new Vector2(4.7f, 0));
        Assert.Equal("10/1 5/1 4.7/0", Shown());
        marchLine.UpdateLine(2, new Vector2(4.7f, 0));
        Assert.Equal("", Shown());

        // Fills the line with 4 points again, so that the next step can show that they stay.
        marchLine.UpdateLine(0, default);
        marchLine.Setup([new(1, 1)]);
        marchLine.UpdateLine(2, default);
        Assert.Equal(4, line.positionCount); // there is no path any more, and the line doesn't change
        marchLine.Setup([new(1, 1), new(1e9f, 1), new(float.PositiveInfinity, 1)]); // very long segments must not be sampled step by step
        // Two equal points make a path without length, of which no percentage can be shown.
        marchLine.Setup([new(1, 1), new(1, 1)]);
        marchLine.UpdateLineWithDistancePercent(0.5f);
        Assert.Equal(0, line.positionCount);
    });

    [Fact]
    public void Members_of_tracked_groups_have_markers() => TestEngine.Run(() =>
    {
        Game.Start();
        var camera = new SceneObject("camera").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new Vector3(0, 20, 0), Quaternion.Euler(90, 0, 0));
        Framework.Camera.Camera = camera;
        var groups = Framework.Get<UnitGroupSystem>();
        Entity leader = groups.Create(default, Quaternion.identity), other = groups.Create(default, Quaternion.identity);
        foreach (Entity group in (Entity[])[leader, leader, other]) SoldierUnit.Create(group, null, Color.white, false);
        groups.SetColor(leader, new Color(1, 0, 0, 1));
        // Moves the second member 3 units aside, so that the positions of the two markers can be
        // told apart.
        groups.SetPlacement(leader, Framework.DefaultWorld.Buffer<UnitGroup.Placement>(leader)[1].member, false, new Vector3(3, 0, 0));
        var markers = new SceneObject("markers").AddComponent<UnitGroupCustomRenderer>();
        List<string> calls = [];
        markers.indicator = SceneObject.CreateTemplate("ring");
        markers.init = (body, radius, color, isFirst) => calls.Add($"+{color.r} {color.g} {isFirst}");
        markers.dispose = _ => calls.Add("-");
        // Only this group is tracked, so the single member of the other group must not get a
        // marker.
        markers.Track(leader, true);
        for (int i = 0; i < 4; i++) TestEngine.Frame();
        // Four frames have run, but each member got its marker only once.
        Assert.Equal(["+1 0 True", "+1 0 True"], calls);
        Assert.Equal([0f, 3f], Enumerable.Range(0, 2).Select(i => MathF.Round(markers.transform.GetChild(i).position.x)).Order());

        // There is no fog of war, so the filter INSIDE removes all markers, and the filter OUTSIDE creates new ones.
        markers.warMaskFilter = UnitGroupCustomRenderer.WarMaskFilter.INSIDE;
        TestEngine.Frame();
        markers.warMaskFilter = UnitGroupCustomRenderer.WarMaskFilter.OUTSIDE;
        markers.positionMode = UnitGroupCustomRenderer.PositionMode.CANVAS;
        TestEngine.Frame();
        Assert.Equal(["-", "-", "+1 0 False", "+1 0 False"], calls[2..]); // "False", because the members had markers before
        // In this mode, z holds the distance from the camera, which hangs 20 above the ground.
        Assert.Equal(20, markers.transform.GetChild(0).position.z, 0.5f);
        calls.Clear();
        markers.indicator = null;
        TestEngine.Frame();
        Assert.Equal(["-", "-"], calls);
    });
}
