using System;
using Engine;

namespace Rig;

/// <summary>A smooth path through points.</summary>
[Stored]
public sealed partial class SmoothPath : Behaviour
{
    /// <summary>In the object's local space.</summary>
    public Vector3[] points = [];
    /// <summary>Whether the path leads back to its first point.</summary>
    public bool loops;

    Spline? _spline;
    /// <summary>The values from which the spline was created.</summary>
    (Vector3[] points, bool loops) _source;

    /// <param name="share">Fraction of the path's length, from 0 to 1.</param>
    public Vector3 EvaluatePosition(float share) =>
        points.Length == 0 ? transform.position : transform.TransformPoint(Measured.EvaluatePosition(share));

    /// <summary>Returns where the path is nearest to a point in the world, as a fraction of its length.</summary>
    public float FindNearest(Vector3 point)
    {
        const int STEPS = 32;
        float middle = 0.5f, reach = 0.5f;
        // The first round searches the whole path, because distant parts of it may be close to each other in space. The next rounds search
        // ever smaller ranges around the best position.
        int steps = Math.Max(STEPS, points.Length * 8);
        for (int round = 0; round < 4; round++, reach /= steps / 4f, steps = STEPS)
        {
            float best = middle, least = float.PositiveInfinity;
            for (int i = 0; i <= steps; i++)
            {
                float share = middle + (i * 2f / steps - 1) * reach;
                share = loops ? Maths.Repeat(share, 1) : Maths.Clamp01(share);
                float distance = (EvaluatePosition(share) - point).sqrMagnitude;
                if (distance < least)
                {
                    best = share;
                    least = distance;
                }
            }
            middle = best;
        }
        return middle;
    }

    Spline Measured
    {
        get
        {
            if (_spline is not null && _source == (points, loops)) return _spline;
            _source = (points, loops);
            return _spline = new Spline(BezierKnot.Through(loops ? [.. points, points[0]] : points));
        }
    }
}
