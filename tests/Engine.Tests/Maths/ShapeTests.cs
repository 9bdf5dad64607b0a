/*
 * Checks rectangles, boxes, rays and frustum planes, mostly at their borders, where the types
 * follow different rules on whether touching counts. The first tests use plain values; the later
 * ones build view volumes from a matrix or a camera and test points, spheres and boxes against
 * them. Only the last test needs a running engine, because it creates a camera object. The
 * expected numbers follow from simple geometry, so they can be recalculated when a case is added.
 */
using System.Collections.Generic;
using Xunit;

namespace Engine.Tests;

public class ShapeTests
{
    [Fact]
    public void Setting_an_edge_of_a_rectangle_resizes_it_and_setting_its_position_does_not()
    {
        var r = new Rect(0, 0, 10, 10) { x = 5 };
        Assert.Equal(new Rect(5, 0, 10, 10), r);
        // Setting xMin keeps the right edge at 10, so the width shrinks to 5; setting x above
        // moved the whole rectangle.
        r = new Rect(0, 0, 10, 10) { xMin = 5, yMax = 4 };
        Assert.Equal(new Rect(5, 0, 5, 4), r);
        r.min = new Vector2(1, 1);
        Assert.Equal(new Rect(1, 1, 9, 3), r);
        r.center = new Vector2(0, 0);
        Assert.Equal(new Rect(-4.5f, -1.5f, 9, 3), r);
    }

    [Fact]
    public void Rectangles_with_negative_size_contain_points_only_if_that_is_allowed()
    {
        // The rectangle starts at 10 and extends left to 0. When negative sizes are allowed, the
        // starting edge at 10 is inside and the far edge at 0 is not; z is ignored.
        var r = new Rect(10, 0, -10, 5);
        Assert.False(r.Contains(new Vector2(5, 1)));
        Assert.True(r.Contains(new Vector3(5, 1, 9), true));
        Assert.True(r.Contains(new Vector3(10, 1, 9), true));
        Assert.False(r.Contains(new Vector3(0, 1, 9), true));
        Assert.True(r.Overlaps(new Rect(0, 0, 1, 1), true));
        Assert.False(new Rect(0, 0, 1, 1).Overlaps(new Rect(1, 0, 1, 1)));
    }

    [Theory]
    [InlineData(0, 3), InlineData(3, -3)]
    public void An_integer_rectangle_enumerates_its_cells(int x, int width)
    {
        var r = new RectInt(x, 5, width, 2);
        Assert.Equal((0, 3), (r.xMin, r.xMax));
        Assert.True(r.Contains(new Vector2Int(0, 5)) && r.Contains(new Vector2Int(2, 6)) && !r.Contains(new Vector2Int(3, 6)));
        var cells = new List<Vector2Int>();
        foreach (Vector2Int cell in r.allPositionsWithin) cells.Add(cell);
        // Cells come row by row with x running fastest, and the maximum is exclusive.
        Assert.Equal([new(0, 5), new(1, 5), new(2, 5), new(0, 6), new(1, 6), new(2, 6)], cells);
        foreach (Vector2Int _ in new RectInt(0, 0, 0, 4).allPositionsWithin) Assert.Fail("an empty rectangle has no cells");
    }

    [Fact]
    public void Setting_a_side_of_a_box_keeps_the_opposite_one()
    {
        // The box spans (0, 0, 0) to (2, 4, 6). Moving its maximum to x = 4 leaves the minimum in
        // place and shifts the centre to x = 2.
        var box = new Bounds(new Vector3(1, 2, 3), new Vector3(2, 4, 6)) { max = new Vector3(4, 4, 6) };
        Assert.Equal((Vector3.zero, new Vector3(2, 2, 3)), (box.min, box.center));
        // This box begins at x = 4, exactly where the other ends: unlike rectangles, boxes that
        // touch do intersect.
        Assert.True(box.Intersects(new Bounds(new Vector3(5, 2, 3), new Vector3(2, 2, 2))));
        Assert.False(box.Intersects(new Bounds(new Vector3(2, 2, 8), new Vector3(2, 2, 2))));
        box.Encapsulate(new Vector3(-1, 9, 3));
        Assert.Equal((new Vector3(-1, 0, 0), new Vector3(4, 9, 6)), (box.min, box.max));
    }

    [Fact]
    public void Rays_are_normalized_and_intersect_boxes()
    {
        var ray = new Ray(Vector3.one, Vector3.up) { direction = new Vector3(0, 0, 5) };
        Assert.Equal(new Vector3(1, 1, 3), ray.GetPoint(2));
        // A direction this short can't be normalized and counts as zero, so each point of the ray
        // is its origin.
        ray.direction = new Vector3(0, 0, 0.000001f);
        Assert.Equal(Vector3.one, ray.GetPoint(100));

        var hit = new RaycastHit { barycentricCoordinate = new Vector3(0.2f, 0.3f, 9) };
        // Only the first two numbers are stored. The getter puts 1 - 0.2 - 0.3 = 0.5 in front of
        // them, and the 9 is lost.
        Assert.True(hit.barycentricCoordinate == new Vector3(0.5f, 0.2f, 0.3f));

        var unit = new Bounds(Vector3.zero, Vector3.one * 2);
        Assert.True(new Ray(new Vector3(-5, 0, 0), Vector3.right).Intersection(unit));
        // A ray that starts inside the box hits it, but a box behind the origin is missed.
        Assert.True(new Ray(Vector3.zero, Vector3.right).Intersection(unit));
        Assert.False(new Ray(new Vector3(5, 0, 0), Vector3.right).Intersection(unit));
        Assert.False(new Ray(new Vector3(0, 2, 0), Vector3.right).Intersection(unit));
    }

    [Fact]
    public void A_frustum_only_rejects_shapes_that_are_behind_one_of_its_planes()
    {
        // The identity gives a cube from -1 to 1 on each axis, which keeps the distances below
        // easy to follow.
        FrustumPlanes cube = FrustumPlanes.FromWorldToViewMatrix(Matrix4x4.identity);
        // The sphere touches the plane at x = 1. Touching shapes are neither outside nor inside,
        // so the two methods are not opposites.
        Assert.False(cube.IsOutside(new Vector3(2, 0, 0), 1));
        Assert.True(cube.IsOutside(new Vector3(2, 0, 0), 0.999f));
        Assert.True(cube.IsInside(Vector3.zero, 0.5f));
        Assert.False(cube.IsInside(Vector3.zero, 1));

        var touching = new Bounds(Vector3.zero, Vector3.one * 2);
        Assert.False(cube.IsInside(touching));
        Assert.False(cube.IsOutside(touching));
        Assert.True(cube.IsOutside(new Bounds(new Vector3(0, 0, 3), Vector3.one)));

        // A position that is not a number is neither outside nor inside, so culling by IsOutside
        // keeps such an object.
        var lost = new Bounds(new Vector3(float.NaN, 0, 0), Vector3.one);
        Assert.False(cube.IsOutside(lost));
        Assert.False(cube.IsInside(lost));

        // A long, thin box reaches into the frustum only if it is rotated.
        var beam = new Bounds(new Vector3(3, 0, 0), new Vector3(0.2f, 0.2f, 6));
        // Unrotated, the box spans x from 2.9 to 3.1; turned about y, its long side spans x from 0
        // to 6.
        Assert.True(cube.IsOutside(beam, Quaternion.identity));
        Assert.False(cube.IsOutside(beam, Quaternion.Euler(0, 90, 0)));

        FrustumPlanes swept = cube;
        // Only the side opposite to the movement is extended, here from x = 1 to 3: a point at 2.9
        // that moves by -2 arrives at 0.9, within the cube. The left side stays at -1.
        swept.Expand(new Vector3(-2, 0, 0));
        Assert.False(swept.IsOutside(new Vector3(2.9f, 0, 0), 0));
        Assert.True(swept.IsOutside(new Vector3(-1.1f, 0, 0), 0));
        Assert.False(swept.Equals(cube));
        swept = cube;
        swept.Expand(Vector3.zero);
        Assert.True(swept.Equals(cube));
    }

    /// <summary>
    /// Looking straight down from 20 with a 60 degree view shows 20 * tan(30°) = 11.547 to each
    /// side, so the left edge is 10 - 11.547. In the last case the upper rays point 5 degrees above
    /// the horizon and never meet the ground, which leaves an empty rectangle.
    /// </summary>
    [Theory]
    [InlineData(10, 20, 5, 90, 60, 1, true, -1.547f, -6.547f, 23.094f, 23.094f)]
    [InlineData(0, 20, 0, 45, 40, 16 / 9f, true, -28.775f, 9.326f, 57.549f, 33.564f)]
    [InlineData(0, 20, 0, 15, 40, 16 / 9f, false, 0, 0, 0, 0)]
    public void The_visible_rectangle_of_the_ground_is_calculated(
        float x, float y, float z, float pitch, float fov, float aspect, bool hits, float left, float bottom, float width, float height)
    {
        // The scale of -1 turns the view around, because the projection looks along -z and the
        // pose along +z.
        Matrix4x4 pose = Matrix4x4.TRS(new Vector3(x, y, z), Quaternion.Euler(pitch, 0, 0), new Vector3(1, 1, -1));
        Matrix4x4 clipToWorld = (Matrix4x4.Perspective(fov, aspect, 0.3f, 1000) * pose.inverse).inverse;
        // Unprojects a corner of the near plane, at depth -1, and aims a ray from the camera
        // through it.
        Ray Corner(float cx, float cy) => new(new Vector3(x, y, z), clipToWorld.MultiplyPoint(new Vector3(cx, cy, -1)) - new Vector3(x, y, z));

        Assert.Equal(hits, CameraExtensions.TryGetVisibleRect(Corner(-1, -1), Corner(-1, 1), Corner(1, 1), Corner(1, -1), 0, out Rect rect));
        Assert.Equal(left, rect.x, 0.01f);
        Assert.Equal(bottom, rect.y, 0.01f);
        Assert.Equal(width, rect.width, 0.01f);
        Assert.Equal(height, rect.height, 0.01f);
    }

    [Fact]
    public void The_planes_of_a_camera_enclose_what_it_shows() => TestEngine.Run(() =>
    {
        var camera = new SceneObject("camera").AddComponent<Camera>();
        (camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane) = (90, 1, 100);
        // The near and far planes end up at x = 6 and x = 105. At x = 15, 10 in front of the
        // camera, a 90 degree view reaches 10 up and down.
        camera.transform.SetPositionAndRotation(new Vector3(5, 0, 0), Quaternion.Euler(0, 90, 0)); // along x
        FrustumPlanes planes = FrustumPlanes.FromCamera(camera);
        (float x, float y, bool isVisible)[] points =
        [
            (15, 9.9f, true), (15, 10.1f, false), (15, -10.1f, false), (5.9f, 0, false),
            (104.9f, 0, true), (105.1f, 0, false), (-15, 0, false),
        ];
        foreach ((float x, float y, bool isVisible) in points)
            Assert.Equal((x, y, isVisible), (x, y, !planes.IsOutside(new Vector3(x, y, 0), 0)));

        WorldToScreen screen = WorldToScreen.Create(camera, 2);
        Assert.True(screen.Forward == Vector3.right && screen.Right == Vector3.back
            && screen.Up == Vector3.up && screen.Position == camera.transform.position);
        Assert.Equal((TestEngine.WIDTH, TestEngine.HEIGHT, 2), (screen.PixelWidth, screen.PixelHeight, screen.ScaleFactor));
        Assert.Equal(camera.projectionMatrix, screen.ProjectionMatrix);
    });
}
