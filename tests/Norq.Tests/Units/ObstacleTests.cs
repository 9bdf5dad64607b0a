/*
 * Tests how polygon obstacles are stored, searched and walked around. The first two tests build an
 * ObstacleTree through Sort and check the edges that Find returns, once against positions worked
 * out by hand and once against a brute-force search. The others go through the avoidance object of
 * a Field fixture, which makes obstacles from points or colliders and removes them by Handle. The
 * y of a 2D point is the z of the world.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Units;

public class ObstacleTests
{
    /// <summary>
    /// The corners run counterclockwise, so the outside lies to the right of each edge. Edge i
    /// starts at corner i: edge 0 is the side y = 1, edge 3 the side x = 1.
    /// </summary>
    static readonly Vector2[] s_square = [new(1, 1), new(-1, 1), new(-1, -1), new(1, -1)];

    static ObstacleTree Sort(params ReadOnlySpan<Vector2[]> polygons)
    {
        var tree = new ObstacleTree(Allocator.Temporary);
        foreach (Vector2[] polygon in polygons) tree.Add(polygon);
        tree.Sort();
        return tree;
    }

    [Fact]
    public void Only_edges_that_face_an_agent_are_found() => TestEngine.Run(() =>
    {
        ObstacleTree square = Sort(s_square);
        Assert.Equal([(true, new Vector2(-1, 0)), (true, new Vector2(0, -1)), (true, new Vector2(1, 0)), (true, new Vector2(0, 1))],
            square.edges.AsSpan().ToArray().Select(edge => (edge.isConvex, edge.direction)));
        // The range is 0.5 + 2 * 0.25 = 1. From (1.9, 0) edge 3 is 0.9 away, from (3, 0) it is 2
        // away, and (0.5, 0) is inside, where no edge faces the agent. (1.5, 1.4) lies beyond a
        // corner, 0.64 from both edge 0 and edge 3.
        int[] From(float x, float z) => AvoidanceTests.Ids(square.Find(new Vector2(x, z), 0.5f + 2 * 0.25f));
        Assert.Equal([3], From(1.9f, 0));
        Assert.Empty(From(3, 0));
        Assert.Empty(From(0.5f, 0));
        Assert.Equal([0, 3], From(1.5f, 1.4f).Order());

        // Two points make two opposite edges, so an agent on either side finds exactly one.
        ObstacleTree wall = Sort(new Vector2[] { new(0, 0), new(3, 0) });
        Assert.True(wall.edges[0].isConvex && wall.edges[1].isConvex);
        foreach (float side in (float[])[0.5f, -0.5f]) Assert.Single(AvoidanceTests.Ids(wall.Find(new Vector2(1, side), 1)));
    });

    [Fact]
    public void The_tree_finds_the_four_nearest_edges() => TestEngine.Run(() =>
    {
        var random = new Random(3);
        ObstacleTree tree = Sort([.. Enumerable.Range(0, 60).Select(i =>
        {
            var center = new Vector2(random.NextSingle() * 30, random.NextSingle() * 30);
            float turn = random.NextSingle(), size = 0.5f + random.NextSingle() * 2;
            return Enumerable.Range(0, 3 + i % 4)
                .Select(corner => center + size * Direction(turn + corner * MathF.Tau / (3 + i % 4))).ToArray();
        })]);
        ObstacleEdge[] edges = tree.edges.AsSpan().ToArray();
        // Polygons with 3, 4, 5 and 6 corners, 15 of each, have 15 * 18 = 270 edges. A higher
        // count proves that split edges are part of the search below.
        Assert.True(edges.Length > 270, "the tree should have split some edges");
        for (int i = 0; i < 500; i++)
        {
            var position = new Vector2(random.NextSingle() * 30, random.NextSingle() * 30);
            float Distance(ObstacleEdge edge)
            {
                // An edge ends where its next one starts. The clamp keeps the nearest point on the
                // edge, so past an end the distance is that to the corner.
                Vector2 from = edge.point, direction = edges[edge.next].point - from;
                return (position - from
                    - Math.Clamp(Vector2.Dot(position - from, direction) / direction.sqrMagnitude, 0, 1) * direction).magnitude;
            }
            // A negative cross product means that the position is to the right of the edge, on its
            // outer side.
            float[] expected = [.. edges
                .Where(edge => Vector2.Cross(edges[edge.next].point - edge.point, position - edge.point) < 0)
                .Select(Distance).Where(distance => distance < 3).Order().Take(4)];
            // Distances are compared instead of ids because edges that share a corner can be
            // equally near. Find has to return the nearest first.
            float[] found = [.. AvoidanceTests.Ids(tree.Find(position, 3)).Select(edge => Distance(edges[edge]))];
            Assert.Equal(expected.Length, found.Length);
            for (int j = 0; j < found.Length; j++) Assert.Equal(expected[j], found[j], 0.0001f);
        }
    });

    static Vector2 Direction(float angle) => new(MathF.Cos(angle), MathF.Sin(angle));

    [Theory]
    [InlineData("points")]
    [InlineData("box")]
    [InlineData("box", -2)]
    [InlineData("box", 2, 90)]
    [InlineData("sheet", 2, -60)]
    [InlineData("sphere")]
    [InlineData("sphere", -2)]
    public void Agents_walk_around_an_obstacle_until_it_is_removed(string shape, float width = 2, float lean = 0) => TestEngine.Run(() =>
    {
        using var field = new AvoidanceTests.Field();
        var thing = new SceneObject("rock");
        thing.transform.position = new Vector3(4, 2, 4.4f);
        thing.transform.localScale = new Vector3(width, 2, 2);
        thing.transform.eulerAngles = new Vector3(lean, 0, 0);
        BoxCollider Box(float depth)
        {
            var box = thing.AddComponent<BoxCollider>();
            // With depth 0 and a lean of -60 degrees, the height of 2 still covers 2 * sin 60° =
            // 1.73 along z, so the sheet blocks the way.
            box.size = new Vector3(1, 1, depth);
            return box;
        }
        Handle rock = shape switch
        {
            "points" => field.avoidance.CreateObstacle([.. s_square.Select(corner => corner + new Vector2(4, 4.4f))]),
            "box" => field.avoidance.CreateObstacle(Box(1)),
            "sheet" => field.avoidance.CreateObstacle(Box(0)),
            _ => field.avoidance.CreateObstacle(thing.AddComponent<SphereCollider>()),
        };
        Entity agent = field.Add(0, 0, radius: 0.4f);
        float Walk(float target)
        {
            float nearest = 99;
            for (int frame = 0; frame < 600; frame++)
            {
                field.Send(agent, new Vector3(target, 0, target));
                field.Update();
                // The larger of the two axis distances is 1 everywhere on the outline of the 2 x 2
                // square.
                nearest = MathF.Min(nearest, MathF.Max(MathF.Abs(field.At(agent).x - 4), MathF.Abs(field.At(agent).z - 4.4f)));
            }
            Assert.True((field.At(agent) - new Vector3(target, 0, target)).magnitude < 0.1f, $"the agent stopped at {field.At(agent)}");
            return nearest;
        }
        // An agent of radius 0.4 that touches a corner diagonally is at 1 + 0.4 * 0.71 = 1.28,
        // just above the limit. The upper limit rules out a wide detour.
        Assert.InRange(Walk(8), lean == 0 ? 1.27f : 0.6f, 2);
        field.avoidance.RemoveObstacle(rock);
        // A second removal with the same handle must be tolerated.
        field.avoidance.RemoveObstacle(rock);
        // On the straight way back x equals z, and the smallest distance is 0.2 at 4.2. A result
        // up to 0.5 shows that the agent crosses the freed place.
        Assert.InRange(Walk(0), 0, 0.5f);
    });

    [Fact]
    public void Invalid_polygons_are_rejected_as_obstacles() => TestEngine.Run(() =>
    {
        using var field = new AvoidanceTests.Field();
        Assert.Equal((Handle.INVALID, Handle.INVALID), (field.avoidance.CreateObstacle([]), field.avoidance.CreateObstacle([new(1, 1)])));
        Assert.Equal(Handle.INVALID, field.avoidance.CreateObstacle([new(1, 1), new(float.NaN, 2), new(0, 0)]));
        Assert.NotEqual(Handle.INVALID, field.avoidance.CreateObstacle([new(1, 1), new(2, 2)]));
    });
}
