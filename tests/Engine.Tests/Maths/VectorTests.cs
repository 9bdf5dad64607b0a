/*
 * Checks the arithmetic of vectors, colours and number conversions against values worked out by
 * hand. The tests are independent of each other, and only the one about texts changes outside
 * state, the culture of the current thread, which it restores. How a result is compared matters
 * here: Assert.Equal on vectors uses the exact Equals, == on vectors allows a small tolerance, and
 * Assert.Equal with a third argument rounds to that many decimals.
 */
using System.Globalization;
using System.Threading;
using Xunit;

namespace Engine.Tests;

public class VectorTests
{
    [Fact]
    public void Operators_compare_vectors_with_a_tolerance_and_Equals_exactly()
    {
        var a = new Vector3(1, 2, 3);
        // The float nearest to 3.000001 differs from 3, so == accepts a real difference here, and
        // the same pair is unequal for Equals below.
        Assert.True(a == new Vector3(1, 2, 3.000001f));
        Assert.False(a == new Vector3(1, 2, 3.0001f));
        Assert.False(a.Equals(new Vector3(1, 2, 3.000001f)));
        Assert.True(new Vector2(0, 0) == new Vector2(0.000009f, 0));
        // The limit itself is outside the tolerance: a distance of 0.000009 counts as equal,
        // 0.00001 doesn't.
        Assert.False(new Vector2(0, 0) == new Vector2(0.00001f, 0));
    }

    [Fact]
    public void Angles_projections_and_lengths_are_right_even_for_zero_vectors()
    {
        // A vector this short has no usable direction, so normalized gives zero instead of (0, 0,
        // 1).
        Assert.Equal(Vector3.zero, new Vector3(0, 0, 0.000001f).normalized);
        Assert.True(new Vector3(0.00009f, 0, 0).AlmostZero());
        Assert.False(new Vector3(0.0001f, 0, 0).AlmostZero());
        Assert.Equal(90, Vector3.Angle(Vector3.right, Vector3.up), 4);
        Assert.Equal(0, Vector3.Angle(Vector3.right, Vector3.zero));
        // The cross product of right and up is forward, as asserted below. The axis here is back,
        // the opposite, so the angle of 90 becomes negative.
        Assert.Equal(-90, Vector3.SignedAngle(Vector3.right, Vector3.up, Vector3.back), 4);
        Assert.Equal(-90, Vector2.SignedAngle(Vector2.up, Vector2.right), 4);
        Assert.Equal(new Vector3(1.5f, 2, 0), Vector3.ClampMagnitude(new Vector3(3, 4, 0), 2.5f));
        Assert.Equal(Vector3.zero, Vector3.Project(new Vector3(1, 2, 3), Vector3.zero));
        Assert.True(Vector3.Project(new Vector3(3, 4, 5), new Vector3(0, 2, 0)) == new Vector3(0, 4, 0));
        Assert.Equal(Vector3.forward, Vector3.Cross(Vector3.right, Vector3.up));
    }

    [Fact]
    public void Interpolation_stops_at_the_ends()
    {
        Vector3 a = new(1, 2, 3), b = new(5, 6, 7);
        Assert.Equal(b, Vector3.Lerp(a, b, 2));
        Assert.Equal(a, Vector3.Lerp(a, b, -1));
        // Slerp blends direction and length separately: halfway between lengths 2 and 4 is 3, at
        // 45 degrees between the axes.
        Assert.True(Vector3.Slerp(Vector3.right * 2, Vector3.up * 4, 0.5f) == new Vector3(1, 1, 0).normalized * 3);
        // Opposite vectors don't define a plane to turn in, so only the length is checked. A
        // linear blend would pass through zero here.
        Assert.Equal(1, Vector3.Slerp(Vector3.right, Vector3.left, 0.5f).magnitude, 5);
    }

    [Fact]
    public void RotateTowards_respects_both_limits()
    {
        // The vectors are 90 degrees and 9 units of length apart, so both limits apply: the turn
        // stops at 0.5 radians, about 28.6 degrees, and the length grows from 1 to 1 + 2 = 3.
        Vector3 turned = Vector3.RotateTowards(Vector3.right, Vector3.up * 10, 0.5f, 2);
        Assert.Equal(3, turned.magnitude, 4);
        Assert.Equal(0.5f * 57.29578f, Vector3.Angle(Vector3.right, turned), 3);
        Assert.True(Vector3.RotateTowards(Vector3.right, Vector3.up, 4, 0) == Vector3.up);
        // A negative angle turns away from the target and stops at the opposite direction, however
        // large it is.
        Assert.True(Vector3.RotateTowards(Vector3.right, Vector3.up, -10, 0) == Vector3.down);
    }

    [Fact]
    public void SmoothDamp_reaches_the_target_without_overshooting()
    {
        Vector3 at = Vector3.zero, velocity = Vector3.zero, target = new(10, 0, 0);
        float last = 0;
        for (int i = 0; i < 300; i++)
        {
            at = Vector3.SmoothDamp(at, target, ref velocity, 0.3f, float.PositiveInfinity, 1 / 60f);
            // The previous position is the lower bound, so a step backwards fails as well as one
            // beyond 10. The 300 steps amount to 5 seconds.
            Assert.InRange(at.x, last, 10);
            last = at.x;
        }
        Assert.True(at == target);

        velocity = Vector3.zero;
        // With a maximum speed of 2, a step of 0.1 seconds may cover at most 0.2.
        at = Vector3.SmoothDamp(Vector3.zero, target, ref velocity, 0.3f, 2, 0.1f);
        Assert.InRange(at.x, 0.001f, 0.2f);
        // A time step of zero must neither move the position nor turn the velocity into NaN
        // through a division by zero.
        Vector3 still = Vector3.SmoothDamp(at, target, ref velocity, 0.3f, 2, 0);
        Assert.True(still == at && !float.IsNaN(velocity.x));
    }

    [Fact]
    public void Integer_vectors_wrap_and_division_never_throws()
    {
        Assert.Equal(new Vector2Int(3, -3), new Vector2Int(7, -7) / 2);
        Assert.Equal(Vector2Int.zero, new Vector2Int(7, -7) / 0);
        // In plain C#, int.MinValue / -1 throws, because the positive result doesn't fit. Here it
        // wraps back to int.MinValue.
        Assert.Equal(new Vector3Int(int.MinValue, -1, 1), new Vector3Int(int.MinValue, 1, -1) / -1);
        Assert.Equal(new Vector2Int(int.MinValue, 0), new Vector2Int(int.MaxValue, -1) + Vector2Int.one);
    }

    [Fact]
    public void Vectors_convert_between_two_and_three_dimensions_by_axis_names()
    {
        Assert.Equal(new Vector3(1, 5, 2), new Vector2(1, 2).xz(5));
        Assert.Equal(new Vector3(5, 1, 2), new Vector2(1, 2).yz(5));
        Assert.Equal(new Vector2(1, 3), new Vector3(1, 2, 3).xz());
    }

    [Fact]
    public void Texts_of_values_do_not_depend_on_the_culture()
    {
        CultureInfo before = Thread.CurrentThread.CurrentCulture;
        // InvariantCulture is read-only, and only its clone accepts another decimal separator.
        var commas = (CultureInfo)CultureInfo.InvariantCulture.Clone();
        commas.NumberFormat.NumberDecimalSeparator = ",";
        Thread.CurrentThread.CurrentCulture = commas;
        try
        {
            Assert.Equal("(1.00, 2.50, -3.00)", new Vector3(1, 2.5f, -3).ToString());
            Assert.Equal("(1.00, 2.50)", new Vector2(1, 2.5f).ToString());
            Assert.Equal("(1, -2)", new Vector2Int(1, -2).ToString());
            Assert.Equal("RGBA(1.000, 0.500, 0.000, 1.000)", new Color(1, 0.5f, 0).ToString());
            // ToColor32 cuts off the fraction: 0.5 * 255 = 127.5 becomes 127, while the cast
            // tested further below rounds it to 128.
            Assert.Equal("RGBA(255, 127, 0, 255)", new Color(1, 0.5f, 0).ToColor32().ToString());
        }
        finally
        {
            Thread.CurrentThread.CurrentCulture = before;
        }
    }

    [Fact]
    public void Colours_are_only_clamped_by_a_cast_to_Color32()
    {
        Assert.Equal(new Color(2, 2, 2, 2), new Color(1, 1, 1, 1) * 2);
        // Without clamping the value wraps: 1.5 * 255 = 382.5, cut to 382, and 382 - 256 = 126.
        Assert.Equal(126, new Color(1.5f, 0, 0).ToColor32().r);
        Assert.Equal(new Color32(255, 128, 0, 255), (Color32)new Color(1.5f, 0.5f, -1));
    }

    /// <summary>
    /// Fractions are cut towards zero, and finite values out of range stop at the nearest limit.
    /// Both infinities give int.MinValue, so positive infinity doesn't behave like 1e20.
    /// </summary>
    [Theory]
    [InlineData(2.9, 2), InlineData(-2.9, -2), InlineData(double.NaN, 0), InlineData(1e20, int.MaxValue), InlineData(-1e20, int.MinValue)]
    [InlineData(double.PositiveInfinity, int.MinValue), InlineData(double.NegativeInfinity, int.MinValue)]
    public void Numbers_are_converted_to_integers_without_errors(double value, int whole) => Assert.Equal(whole, Numbers.ToInt32(value));

    [Fact]
    public void Conversions_to_smaller_integers_keep_the_low_bits()
    {
        Assert.Equal(44, Numbers.ToByte(300));
        Assert.Equal(255, Numbers.ToByte(-1));
        Assert.Equal(-56, Numbers.ToSByte(200));
        Assert.Equal(-25536, Numbers.ToInt16(40000));
        Assert.Equal(uint.MaxValue, Numbers.ToUInt32(-1));
        // 3e9 is above int.MaxValue but fits a uint, so it has to arrive unchanged.
        Assert.Equal(3000000000, Numbers.ToUInt32(3e9));
    }
}
