using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Calculates the path of a flight: a curve from the unit's direction to the direction that the destination faces, then a straight line.
/// </summary>
static class FlyCurve
{
    const int SAMPLES = 20;
    /// <summary>Height above the unit at which the path starts.</summary>
    const float LIFT = 0.5f;
    /// <summary>In the system of equations, pivots up to this absolute value count as zero.</summary>
    const double NO_PIVOT = 1e-10;

    public static void Generate(in CivilianUnit.FlyPath path, Buffer<CivilianUnit.FlyCorner> corners)
    {
        Vector3 from = path.source + new Vector3(0, LIFT, 0), to = path.destination;
        Vector3 start = Head(path.sourceRotation) * path.speed, end = Head(path.desRotation) * path.speed;
        corners.Clear();
        if (!(path.speed > 0)) return;
        float seconds = Math.Max(1, (to - path.source).magnitude / path.speed);
        Span<double> x = ComputeCoefficients(from.x, start.x, 0, to.x - end.x, end.x, 0, seconds);
        Span<double> z = ComputeCoefficients(from.z, start.z, 0, to.z - end.z, end.z, 0, seconds);
        corners.Add(new CivilianUnit.FlyCorner { position = from });
        for (int i = 0; i <= SAMPLES; i++)
        {
            float fraction = (float)i / SAMPLES, time = fraction * seconds;
            var position = new Vector3((float)Eval(x, time), from.y + (to.y - from.y) * EaseInOutCubic(fraction), (float)Eval(z, time));
            corners.Add(new CivilianUnit.FlyCorner { t = time, position = position });
        }
        corners.Add(new CivilianUnit.FlyCorner { t = seconds, position = to });
    }

    /// <summary>Returns the horizontal direction of a rotation, or forward if it faces straight up or down.</summary>
    static Vector3 Head(Quaternion rotation)
    {
        Vector3 forward = rotation * Vector3.forward;
        if (forward.sqrMagnitude <= 0.001f) return Vector3.forward;
        var flat = new Vector3(forward.x, 0, forward.z) / forward.magnitude;
        return flat.normalized.sqrMagnitude < 0.001f ? Vector3.forward : flat.normalized;
    }

    /// <summary>
    /// Calculates a movement along one axis from the positions, speeds and accelerations at both ends.
    /// Returns the coefficients of its polynomial, the highest power first.
    /// </summary>
    /// <param name="t">Duration of the movement.</param>
    internal static double[] ComputeCoefficients(double start, double startSpeed, double startPull,
        double end, double endSpeed, double endPull, double t)
    {
        if (t <= 0.001) return [0, 0, 0, 0, startSpeed, start];
        double t2 = t * t, t3 = t2 * t, t4 = t3 * t, t5 = t4 * t;
        return Solve([
            [0, 0, 0, 0, 0, 1, start],
            [t5, t4, t3, t2, t, 1, end],
            [0, 0, 0, 0, 1, 0, startSpeed],
            [5 * t4, 4 * t3, 3 * t2, 2 * t, 1, 0, endSpeed],
            [0, 0, 0, 2, 0, 0, startPull],
            [20 * t3, 12 * t2, 6 * t, 2, 0, 0, endPull],
        ]);
    }

    /// <summary>Solves a system of linear equations. Each row holds the coefficients of an equation, then its right-hand side.</summary>
    static double[] Solve(double[][] rows)
    {
        int count = rows.Length;
        for (int column = 0; column < count; column++)
        {
            int pivot = column;
            for (int row = column + 1; row < count; row++)
                if (Math.Abs(rows[row][column]) > Math.Abs(rows[pivot][column])) pivot = row;
            (rows[column], rows[pivot]) = (rows[pivot], rows[column]);
            if (Math.Abs(rows[column][column]) < NO_PIVOT) continue;
            for (int row = column + 1; row < count; row++)
            {
                double factor = rows[row][column] / rows[column][column];
                for (int i = column; i <= count; i++) rows[row][i] -= factor * rows[column][i];
            }
        }
        double[] result = new double[count];
        for (int row = count - 1; row >= 0; row--)
        {
            double sum = rows[row][count];
            for (int i = row + 1; i < count; i++) sum -= rows[row][i] * result[i];
            result[row] = Math.Abs(rows[row][row]) > NO_PIVOT ? sum / rows[row][row] : sum;
        }
        return result;
    }

    static double Eval(ReadOnlySpan<double> c, float t) =>
        c[5] + (c[0] * MathF.Pow(t, 5) + c[1] * MathF.Pow(t, 4) + c[2] * MathF.Pow(t, 3) + c[3] * (t * t) + c[4] * t);

    static float EaseInOutCubic(float x) => x * x * (3 - 2 * x);
}
