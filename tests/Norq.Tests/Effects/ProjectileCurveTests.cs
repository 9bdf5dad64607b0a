/*
 * Checks the arithmetic behind projectile paths by calling the static methods of ProjectileSystem
 * directly, without a world. CalculateCurve turns the authored shapes into a curve between two
 * points, and Measure fills a table with the lengths travelled along it. ProgressAt needs that
 * table to turn a travelled distance into a progress from 0 to 1. CalculateDuration stands alone
 * and gives the time for a distance.
 */
using System;
using System.Globalization;
using Engine;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>The paths of projectiles.</summary>
public class ProjectileCurveTests
{
    /// <summary>
    /// Ordered by distance. Tangents are offsets from the start and the end; the results below
    /// equal them times half the real distance. For 3, the average (0, 1.5, 0.5) times 1.5 gives
    /// (0, 2.25, 0.75).
    /// </summary>
    static readonly ProjectileCurve[] s_shapes =
    [
        new() { distance = 2, startTangent = new Vector3(0, 1, 0.5f), endTangent = new Vector3(0, 1, -0.5f) },
        new() { distance = 4, startTangent = new Vector3(0, 2, 0.5f), endTangent = new Vector3(0, 2, -0.5f) },
    ];

    [Theory]
    [InlineData(3, 0, "(0.00, 2.25, 0.75) (0.00, 2.25, 2.25)")] // half-way between the distances of two curves: their average is used
    [InlineData(3, 90, "(-2.25, 0.00, 0.75) (-2.25, 0.00, 2.25)")]
    [InlineData(2, 0, "(0.00, 1.00, 0.50) (0.00, 1.00, 1.50)")]
    [InlineData(4, 0, "(0.00, 4.00, 1.00) (0.00, 4.00, 3.00)")] // no curve for a larger distance: the last curve is used
    [InlineData(1, 180, "(0.00, -1.00, 0.25) (0.00, -1.00, 0.75)")] // no curve for a smaller distance: the last curve is used, too
    [InlineData(0, 0, "(0.00, 0.00, 0.00) (0.00, 0.00, 0.00)")]
    public void Curve_shapes_are_scaled_to_the_distance_and_rolled(float distance, float roll, string tangents)
    {
        ProjectileSystem.ProjectileCurve curve = ProjectileSystem.CalculateCurve(s_shapes, Vector3.zero, new Vector3(0, 0, distance), roll);
        // The curve holds its tangents as points in space: the second one is the end plus its
        // offset, for example 3 - 0.75 = 2.25. Negative zeros from rounding are removed.
        Assert.Equal(tangents, $"{curve.startTangent} {curve.endTangent}".Replace("-0.00", "0.00"));
    }

    [Fact]
    public void Curves_are_alike_in_any_direction_and_straight_without_shapes()
    {
        Vector3 start = new(5, 1, 2), end = new(2, 1, 2);
        ProjectileSystem.ProjectileCurve curve = ProjectileSystem.CalculateCurve(s_shapes, start, end, 0);
        Assert.Equal("(5.00, 1.00, 2.00) (4.25, 3.25, 2.00) (2.75, 3.25, 2.00) (2.00, 1.00, 2.00)",
            $"{curve.start} {curve.startTangent} {curve.endTangent} {curve.end}");

        // Flying straight up leaves no natural sideways direction, so just the length of the
        // offset is compared and not where it points.
        ProjectileSystem.ProjectileCurve up = ProjectileSystem.CalculateCurve(s_shapes, start, start + Vector3.up * 3, 90);
        Assert.Equal(Vector3.Distance(curve.end, curve.endTangent), Vector3.Distance(up.end, up.endTangent), 4);

        ProjectileSystem.ProjectileCurve straight = ProjectileSystem.CalculateCurve([], start, end, 45);
        Assert.Equal("(3.50, 1.00, 2.00)", straight.Sample(0.5f).ToString());
    }

    [Fact]
    public void The_travelled_distance_determines_the_position_on_the_curve()
    {
        // One entry more than there are steps, because entry 0 stands for the start and the last
        // entry for the whole length.
        Span<float> lengths = stackalloc float[ProjectileSystem.TOTAL_STEP + 1];
        ProjectileSystem.Measure(ProjectileSystem.CalculateCurve(s_shapes, Vector3.zero, new Vector3(0, 0, 3), 0), lengths);
        Assert.Equal("4.7921", lengths[32].ToString("F4", CultureInfo.InvariantCulture));
        Assert.Equal(7 / 32f, ProjectileSystem.ProgressAt(lengths, lengths[7]), 4);
        // Between two entries the progress is interpolated: half-way from entry 7 to entry 8 is
        // 7.5 of 32 steps.
        Assert.Equal(7.5f / 32, ProjectileSystem.ProgressAt(lengths, (lengths[7] + lengths[8]) / 2), 4);
        // Distances before the start or beyond the end are limited to 0 and 1.
        Assert.Equal((0, 0), (ProjectileSystem.ProgressAt(lengths, 0), ProjectileSystem.ProgressAt(lengths, -3)));
        Assert.Equal((1, 1), (ProjectileSystem.ProgressAt(lengths, lengths[32]), ProjectileSystem.ProgressAt(lengths, 99)));

        // If the path has no length, the projectile arrives with its first step.
        lengths.Clear();
        Assert.Equal((0, 1), (ProjectileSystem.ProgressAt(lengths, 0), ProjectileSystem.ProgressAt(lengths, 0.01f)));
    }

    /// <summary>
    /// The duration t solves distance = speed * t + acceleration * t² / 2. For 12, 2 and 2 this is
    /// t² + 2t = 12, so t = √13 - 1 = 2.6056.
    /// </summary>
    [Theory]
    [InlineData(10, 5, 0, 2)]
    [InlineData(16, 0, 2, 4)]
    [InlineData(12, 2, 2, 2.6055512f)]
    public void Flight_time_depends_on_speed_and_acceleration(float distance, float speed, float acceleration, float seconds) =>
        Assert.Equal(seconds, ProjectileSystem.CalculateDuration(distance, speed, acceleration), 4);
}
