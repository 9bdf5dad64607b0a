/*
 * Pins down the conventions of quaternions, matrices and planes: the order of rotations, the
 * layout of matrices, the range of depth and the results for degenerate input. Most checks apply a
 * rotation or matrix to a simple vector and compare the result through Near, which allows for
 * rounding errors; others convert a value there and back. Code that relies on a convention, such
 * as the sign of an angle or the order of a product, can be checked against the small examples
 * here. The tests share no state.
 */
using System;
using Xunit;

namespace Engine.Tests;

public class RotationTests
{
    /// <summary>
    /// Passes if the points are closer than the tolerance, and otherwise reports both, which a bare
    /// condition would not.
    /// </summary>
    static void Near(Vector3 expected, Vector3 actual, float tolerance = 1e-4f) =>
        Assert.True(Vector3.Distance(expected, actual) < tolerance, $"expected {expected}, got {actual}");

    [Fact]
    public void Euler_angles_rotate_about_z_then_x_then_y()
    {
        Near(Vector3.right, Quaternion.Euler(0, 90, 0) * Vector3.forward);
        Near(Vector3.down, Quaternion.Euler(90, 0, 0) * Vector3.forward);
        Near(Vector3.up, Quaternion.Euler(0, 0, 90) * Vector3.right);
        Vector3 v = new(1, 2, 3);
        // The innermost factor acts first, so z is applied before x and x before y.
        Near(Quaternion.Euler(0, 40, 0) * (Quaternion.Euler(30, 0, 0) * (Quaternion.Euler(0, 0, 20) * v)), Quaternion.Euler(30, 40, 20) * v);
    }

    /// <summary>
    /// The last three numbers are the angles read back, wrapped into the range: -10 becomes 350.
    /// With x at 90, y and z turn about the same line and only their difference counts, so (90, 50,
    /// 20) comes back as (90, 30, 0). 89.999 is already treated like 90, but 89.9 is not.
    /// </summary>
    [Theory]
    [InlineData(30, 40, 20, 30, 40, 20), InlineData(350, 10, 200, 350, 10, 200), InlineData(-10, 0, -90, 350, 0, 270)]
    [InlineData(90, 50, 0, 90, 50, 0), InlineData(270, 50, 0, 270, 50, 0), InlineData(90, 50, 20, 90, 30, 0), InlineData(0, 0, 0, 0, 0, 0)]
    [InlineData(89.9f, 50, 20, 89.9f, 50, 20), InlineData(89.999f, 50, 20, 90, 30, 0)]
    public void Euler_angles_of_a_rotation_are_between_0_and_360(float x, float y, float z, float backX, float backY, float backZ) =>
        Near(new Vector3(backX, backY, backZ), Quaternion.Euler(x, y, z).eulerAngles, 0.05f);

    [Fact]
    public void LookRotation_points_forward_along_a_direction()
    {
        Quaternion look = Quaternion.LookRotation(new Vector3(1, -1, 0));
        Near(new Vector3(1, -1, 0).normalized, look * Vector3.forward);
        Near(new Vector3(1, 1, 0).normalized, look * Vector3.up);
        // Forward is parallel to the default up vector here, so up cannot determine the roll, but
        // forward must still be right.
        Near(Vector3.up, Quaternion.LookRotation(Vector3.up) * Vector3.forward);
        Assert.Equal(Quaternion.identity, Quaternion.LookRotation(Vector3.zero));
        for (int i = 0; i < 27; i++)
        {
            // The digits of i in base 3 give each component -1, 0 or 1. The extra 0.001 keeps z
            // from being 0, so no direction is zero or exactly vertical.
            var direction = new Vector3(i % 3 - 1, i / 3 % 3 - 1, i / 9 - 1.001f);
            Assert.Equal(1, Quaternion.Dot(Quaternion.LookRotation(direction), Quaternion.LookRotation(direction, Vector3.up)), 5);
        }
    }

    [Fact]
    public void FromToRotation_works_even_for_opposite_directions()
    {
        // For the opposite direction no single axis is given by the two vectors, and just beside
        // it the axis is easily lost to rounding. Neither vector needs unit length.
        foreach (Vector3 to in new[] { Vector3.up, Vector3.left, new Vector3(-1, 0.0001f, 0), Vector3.right })
            Near(to.normalized, Quaternion.FromToRotation(Vector3.right * 3, to) * Vector3.right, 1e-3f);
    }

    [Fact]
    public void A_rotation_and_its_negative_are_unequal_with_no_angle_between()
    {
        Quaternion q = Quaternion.Euler(10, 20, 30), negative = new(-q.x, -q.y, -q.z, -q.w);
        Assert.True(q == new Quaternion(q.x, q.y, q.z, q.w));
        // Both describe the same rotation, so use Angle and not == to ask whether two rotations
        // have the same effect.
        Assert.False(q == negative);
        Assert.Equal(0, Quaternion.Angle(q, negative));
        // A quaternion of zeros is not even equal to itself under ==.
        Assert.False(default(Quaternion) == default);
    }

    [Fact]
    public void Rotations_can_be_interpolated_and_approached()
    {
        Quaternion from = Quaternion.identity, to = Quaternion.Euler(0, 90, 0);
        Assert.Equal(30, Quaternion.RotateTowards(from, to, 30).eulerAngles.y, 3);
        // A negative step turns away from the target: -30 is read back as 330.
        Assert.Equal(330, Quaternion.RotateTowards(from, to, -30).eulerAngles.y, 3);
        // A step larger than the remaining 90 degrees stops at the target, and the interpolations
        // below limit their parameter likewise.
        Assert.True(Quaternion.RotateTowards(from, to, 200) == to);
        Assert.Equal(45, Quaternion.Slerp(from, to, 0.5f).eulerAngles.y, 3);
        Assert.True(Quaternion.Slerp(from, to, 3) == to);
        // The negated target lies on the far side. Lerp has to take the short way; blending the
        // components as they are would give a turn of -135 degrees.
        Assert.Equal(45, Quaternion.Lerp(from, new Quaternion(-to.x, -to.y, -to.z, -to.w), 0.5f).eulerAngles.y, 3);
        Assert.True(Quaternion.Lerp(from, to, 3) == to);
    }

    [Fact]
    public void Angle_and_axis_can_be_set_and_read()
    {
        Quaternion.AngleAxis(70, new Vector3(0, 5, 0)).ToAngleAxis(out float angle, out Vector3 axis);
        Assert.Equal(70, angle, 3);
        Near(Vector3.up, axis);
        Quaternion.identity.ToAngleAxis(out angle, out axis);
        // The identity has no axis of its own, so right is returned with the angle 0.
        Assert.Equal((0f, Vector3.right), (angle, axis));
    }

    [Fact]
    public void A_matrix_stores_columns_and_applies_the_right_one_first()
    {
        var m = new Matrix4x4(new Vector4(1, 2, 3, 4), new Vector4(5, 6, 7, 8), new Vector4(9, 10, 11, 12), new Vector4(13, 14, 15, 16));
        // The first digit is the row and the second the column: m10 is the second number of the
        // first column.
        Assert.Equal((2f, 5f, 15f), (m.m10, m.m01, m.m23));
        Assert.Equal(new Vector4(2, 6, 10, 14), m.GetRow(1));
        m.SetRow(1, new Vector4(0, 0, 0, 9));
        Assert.Equal(new Vector4(13, 9, 15, 16), m.GetColumn(3));
        Assert.Throws<IndexOutOfRangeException>(() => m.GetColumn(4));
        Assert.Throws<IndexOutOfRangeException>(() => m.SetRow(-1, default));

        Matrix4x4 moveAfterScale = Matrix4x4.Translate(new Vector3(1, 0, 0)) * Matrix4x4.Scale(new Vector3(2, 2, 2));
        // Scaling comes first: 1 becomes 2 and then 3 along x. Vectors, unlike points, ignore the
        // translation.
        Near(new Vector3(3, 2, 2), moveAfterScale.MultiplyPoint3x4(Vector3.one));
        Near(new Vector3(2, 2, 2), moveAfterScale.MultiplyVector(Vector3.one));
        Assert.Equal(new Vector4(3, 2, 2, 1), moveAfterScale * new Vector4(1, 1, 1, 1));
    }

    [Fact]
    public void A_matrix_is_composed_decomposed_and_inverted()
    {
        Vector3 position = new(1, 2, 3), scale = new(2, 3, 4);
        Quaternion rotation = Quaternion.Euler(10, 20, 30);
        Matrix4x4 m = Matrix4x4.TRS(position, rotation, scale);
        Near(position + rotation * Vector3.Scale(scale, Vector3.one), m.MultiplyPoint3x4(Vector3.one));
        Near(scale, m.lossyScale);
        Near(new Vector3(10, 20, 30), m.rotation.eulerAngles, 0.01f);
        Assert.True(m.ValidTRS());
        Assert.True((m * m.inverse).isIdentity);

        Matrix4x4 affine = default;
        Assert.True(Matrix4x4.Inverse3DAffine(m, ref affine));
        Assert.True(affine == m.inverse);
        // A scale of 0 can't be undone: the call returns false and leaves the earlier result in
        // affine. The inverse property returns a zero matrix in such a case.
        Assert.False(Matrix4x4.Inverse3DAffine(Matrix4x4.Scale(new Vector3(1, 0, 1)), ref affine));
        Assert.True(affine == m.inverse);
        Assert.Equal(Matrix4x4.zero, Matrix4x4.zero.inverse);

        Matrix4x4 sheared = Matrix4x4.identity;
        // The second column is no longer perpendicular to the first, which no rotation with scale
        // can produce.
        sheared.m01 = 0.5f;
        Assert.False(sheared.ValidTRS());
        Assert.False(Matrix4x4.Perspective(60, 1, 1, 10).ValidTRS());

        Matrix4x4 mirrored = Matrix4x4.TRS(position, rotation, new Vector3(-2, 3, 4));
        // A mirrored matrix may be split into a different rotation and scale than it was made
        // from; only their product has to match.
        Assert.True(Matrix4x4.TRS(position, mirrored.rotation, mirrored.lossyScale) == mirrored);
    }

    [Fact]
    public void Projections_map_near_and_far_to_the_ends_of_depth()
    {
        Matrix4x4 perspective = Matrix4x4.Perspective(90, 2, 1, 10), ortho = Matrix4x4.Ortho(-4, 6, -1, 3, 1, 10);
        // View space looks along -z. At the near distance 1, a 90 degree view with aspect 2
        // reaches to x = 2 and y = 1, which is a corner of the clip space.
        Near(new Vector3(1, 1, -1), perspective.MultiplyPoint(new Vector3(2, 1, -1)));
        Near(new Vector3(0, 0, 1), perspective.MultiplyPoint(new Vector3(0, 0, -10)));
        Near(new Vector3(1, -1, -1), ortho.MultiplyPoint(new Vector3(6, -1, -1)));
        Near(new Vector3(-1, 1, 1), ortho.MultiplyPoint(new Vector3(-4, 3, -10)));

        Assert.True(Matrix4x4.Frustum(perspective.decomposeProjection) == perspective);
        Matrix4x4.FrustumPlanes planes = ortho.decomposeProjection;
        Assert.True(Matrix4x4.Ortho(planes.left, planes.right, planes.bottom, planes.top, planes.zNear, planes.zFar) == ortho);
    }

    [Fact]
    public void A_transformed_plane_contains_the_transformed_points()
    {
        // The uneven scale matters: a normal that was transformed like a direction would not stay
        // perpendicular to the plane.
        Matrix4x4 m = Matrix4x4.TRS(new Vector3(1, 2, 3), Quaternion.Euler(10, 20, 30), new Vector3(2, 3, 4));
        var plane = new Plane(new Vector3(1, 1, 0), new Vector3(0, 4, 0));
        Plane moved = m.TransformPlane(plane);
        // The plane is x + y = 4, so (4, 0, 7) lies on it and (4, 4, 0) on the side of its normal.
        Assert.Equal(0, moved.GetDistanceToPoint(m.MultiplyPoint3x4(new Vector3(4, 0, 7))), 4);
        Assert.Equal(1, moved.normal.magnitude, 5);
        Assert.True(moved.GetSide(m.MultiplyPoint3x4(new Vector3(4, 4, 0))));
    }
}
