/*
 * Checks the static helpers of GeometryUtils, the bounding sphere and the random number generator
 * against simple shapes with known answers. Besides the plain results, the tests pin down what
 * callers get in border cases, such as touching shapes, parallel lines and the output values after
 * a miss. Random input comes from fixed seeds, so a failure can be repeated.
 */
using Xunit;

namespace Engine.Tests;

public class GeometryTests
{
    [Fact]
    public void Rectangles_intersect_each_other_and_circles()
    {
        // Rectangles that only touch give a rectangle without width at the common edge, whereas
        // separate ones give Rect.zero.
        Assert.Equal(new Rect(1, 0, 0, 1), GeometryUtils.Intersect(new Rect(0, 0, 1, 1), new Rect(1, 0, 1, 1)));
        Assert.Equal(Rect.zero, GeometryUtils.Intersect(new Rect(0, 0, 1, 1), new Rect(2, 0, 1, 1)));
        // The rectangle is centred on the origin and reaches to 1, so a circle of radius 1 at x =
        // 2 just touches it, which counts. From (2, 2) the nearest corner is 1.41 away.
        Assert.True(GeometryUtils.CircleAndRectangleOverlap(new Vector2(2, 0), 1, Vector2.zero, new Vector2(2, 2)));
        Assert.False(GeometryUtils.CircleAndRectangleOverlap(new Vector2(2, 2), 1, Vector2.zero, new Vector2(2, 2)));
    }

    [Fact]
    public void Angles_are_in_degrees()
    {
        // Parallel vectors must give a tiny positive angle and not exactly 0, so code must not
        // compare the result with 0.
        Assert.InRange(GeometryUtils.Angle(Vector3.up, Vector3.up * 2), 1e-5f, 0.05f);
        for (int i = 0; i < 1000; i++) // rounding errors differ for each direction
        {
            Vector3 direction = new(1, i, 2);
            Assert.InRange(GeometryUtils.Angle(direction, direction), 1e-5f, 0.1f);
            Assert.InRange(GeometryUtils.Angle(direction, -direction), 179.9f, 180);
        }
        // Right turns to up by +90 degrees about forward, hence by -90 about back. An axis in the
        // plane of both vectors favours neither sign, and the result is 0.
        Assert.Equal(-90, GeometryUtils.AngleSigned(Vector3.right, Vector3.up, Vector3.back), 2);
        Assert.Equal(0, GeometryUtils.AngleSigned(Vector3.right, Vector3.up, Vector3.right));
        Assert.Equal(40, GeometryUtils.Angle(Quaternion.identity, Quaternion.Euler(0, 40, 0)), 3);
    }

    [Fact]
    public void Rays_intersect_spheres_and_planes()
    {
        // The direction has length 3, yet the hits are true positions: 10 - 2 and 10 + 2 along z.
        bool isHit = GeometryUtils.RaySphereIntersect(
            Vector3.zero, new Vector3(0, 0, 3), new Vector3(0, 0, 10), 2, out Vector3 near, out Vector3 far);
        Assert.True(isHit);
        Assert.Equal((new Vector3(0, 0, 8), new Vector3(0, 0, 12)), (near, far));
        // The sphere lies behind the ray. A miss sets both points to zero.
        Assert.False(GeometryUtils.RaySphereIntersect(Vector3.zero, Vector3.back, new Vector3(0, 0, 10), 2, out near, out far));
        Assert.Equal((Vector3.zero, Vector3.zero), (near, far));

        // Only the height of this point matters for a hit, but after a miss, including a parallel
        // ray, the point itself is returned.
        Vector3 ground = new(7, 1, 7);
        Assert.True(GeometryUtils.IntersectPlane(new Ray(new Vector3(0, 5, 0), Vector3.down), ground, Vector3.up, out Vector3 hit));
        Assert.Equal(new Vector3(0, 1, 0), hit);
        Assert.False(GeometryUtils.IntersectPlane(new Ray(new Vector3(0, 5, 0), Vector3.up), ground, Vector3.up, out hit));
        Assert.Equal(ground, hit);
        Assert.False(GeometryUtils.IntersectPlane(new Ray(new Vector3(0, 5, 0), Vector3.right), ground, Vector3.up, out hit));
        Assert.Equal(ground, hit);
    }

    [Fact]
    public void Points_are_found_in_triangles_and_segments_intersect()
    {
        Vector3 a = Vector3.zero, b = new(4, 0, 0), c = new(0, 0, 4);
        // Height is ignored: the point 50 above the triangle counts as inside.
        Assert.True(GeometryUtils.TrangleContans(a, b, c, new Vector3(1, 50, 1)));
        Assert.False(GeometryUtils.TrangleContans(a, b, c, new Vector3(3, 0, 3)));

        Assert.True(GeometryUtils.TryGetSegLineIntersectPoint(new(0, 0), new(4, 4), new(0, 4), new(4, 0), out Vector2 p));
        Assert.Equal(new Vector2(2, 2), p);
        // The lines would cross at (2, 2), but the first segment already ends at (1, 1).
        Assert.False(GeometryUtils.TryGetSegLineIntersectPoint(new(0, 0), new(1, 1), new(0, 4), new(4, 0), out _));
        Assert.False(GeometryUtils.TryGetSegLineIntersectPoint(new(0, 0), new(4, 0), new(0, 1), new(4, 1), out _));
    }

    [Fact]
    public void Boxes_can_be_transformed_by_a_matrix()
    {
        Matrix4x4 pose = Matrix4x4.TRS(new Vector3(10, 0, 0), Quaternion.Euler(0, 90, 0), new Vector3(2, 1, 1));
        var box = new Bounds(new Vector3(0, 0, 1), new Vector3(2, 2, 6));
        Bounds around = GeometryUtils.TransformBounds(pose, box);
        // The size (2, 2, 6) is scaled to (4, 2, 6), and the turn about y then swaps x and z. The
        // other overload keeps (4, 2, 6) and returns the turn separately.
        Assert.True(around == new Bounds(new Vector3(11, 0, 0), new Vector3(6, 2, 4)));

        GeometryUtils.TransformBounds(pose, box, out Bounds turned, out Quaternion orientation);
        Assert.True(turned == new Bounds(new Vector3(11, 0, 0), new Vector3(4, 2, 6)));
        Assert.Equal(90, orientation.eulerAngles.y, 3);
    }

    /// <summary>
    /// The first four numbers are the control values in their order along the curve. The cases
    /// include curves that start flat, one that almost stops near t = 0.38, an even one (0, 1, 2,
    /// 3) and a falling one.
    /// </summary>
    [Theory]
    [InlineData(0, 0, 10, 10, 5)]
    [InlineData(0, 5, -3, 10, 5)]
    [InlineData(0.1f, 0.2f, 0.3f, 0.4f, 0.25f)]
    [InlineData(0, 1, 2, 3, 1.2f)]
    [InlineData(10, 4, 3, 1, 2)]
    [InlineData(0, 0, 1, 3, 1)]
    public void The_parameter_of_a_bezier_curve_can_be_found_by_its_z(float start, float startTangent, float endTangent, float end, float z)
    {
        Vector3 At(float v) => new(0, 0, v);
        float t = GeometryUtils.BeserCurveFindTGivenZ(z, At(start), At(end), At(startTangent), At(endTangent));
        Assert.InRange(t, 0, 1);
        // The parameter is checked by sampling the curve with it, so no expected t is needed.
        Assert.Equal(z, GeometryUtils.SampleBeserCurve(At(start), At(end), At(startTangent), At(endTangent), t).z, 0.002f);
    }

    [Fact]
    public void A_bounding_sphere_contains_all_points()
    {
        var random = new RandomState(7);
        var points = new Vector3[200];
        for (int i = 0; i < points.Length; i++)
            points[i] = new Vector3(random.NextFloat(-9, 5), random.NextFloat(0, 3), random.NextFloat(-1, 1));
        BoundingSphere sphere = BoundingSphere.Calculate(points);
        foreach (Vector3 p in points) Assert.InRange(Vector3.Distance(p, sphere.center), 0, sphere.radius + 1e-4f);
        // The points fill a box with sides of 14, 3 and 2, whose half diagonal is 7.23; the upper
        // limit tolerates a sphere that isn't the tightest.
        Assert.InRange(sphere.radius, 7, 8.5f);
    }

    [Fact]
    public void Random_numbers_stay_within_their_bounds()
    {
        var random = new RandomState(1);
        bool low = false, high = false;
        for (int i = 0; i < 1000; i++)
        {
            int n = random.NextInt(-2, 2);
            // The upper bound is exclusive, so 1 is the largest result.
            Assert.InRange(n, -2, 1);
            low |= n == -2;
            high |= n == 1;
            Assert.InRange(random.NextInDisc().magnitude, 0, 1.000001f);
            Assert.InRange(random.NextFloatInclusive(3, 4), 3, 4);
        }
        Assert.True(low && high);
        // An empty range returns its bound instead of throwing.
        Assert.Equal(5, random.NextInt(5, 5));
        // The width of this range doesn't fit into an int; the call only has to succeed.
        random.NextInt(int.MinValue, int.MaxValue);

        // Both ends of the range are reached exactly.
        Assert.Equal(0.7f, new RandomState(uint.MaxValue).NextFloatInclusive(0.1f, 0.7f));
        Assert.Equal(0.1f, new RandomState(1).NextFloatInclusive(0.1f, 0.7f));
    }
}
