using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// A curved path through knots. Parameters from 0 to 1 are fractions of its length, which is measured again after changes.
/// </summary>
public sealed class Spline
{
    BezierKnot[] _knots = [];
    bool _closed;
    BezierCurve[]? _curves;
    CurveLength[] _lengths = [];
    Vector3[] _ups = [];
    float _length;
    /// <summary>The last matrix that <see cref="LengthIn"/> was called with, and the result.</summary>
    (Matrix4x4 space, float length)? _lastLengthIn;

    public Spline() { }

    public Spline(IEnumerable<BezierKnot> knots, bool closed = false)
    {
        _knots = [.. knots];
        _closed = closed;
    }

    /// <summary>The array isn't copied. After changing a knot in it, assign it again.</summary>
    public BezierKnot[] Knots
    {
        get => _knots;
        set
        {
            _knots = value;
            ClearMeasurements();
        }
    }

    /// <summary>Whether a curve leads from the last knot back to the first.</summary>
    public bool Closed
    {
        get => _closed;
        set
        {
            _closed = value;
            ClearMeasurements();
        }
    }

    public float Length => Tables.Length;

    /// <summary>Returns the length of the spline when it is transformed by a matrix. The result for the last matrix is cached.</summary>
    public float LengthIn(Matrix4x4 space)
    {
        if (_lastLengthIn is not { } last || last.space != space) _lastLengthIn = last = (space, Transform(space).Length);
        return last.length;
    }

    Spline Transform(Matrix4x4 matrix) => new(Array.ConvertAll(_knots, knot => knot.Transform(matrix)), _closed);

    public Vector3 EvaluatePosition(float t) => Tables.EvaluatePosition(t);
    public Vector3 EvaluateTangent(float t) => Tables.EvaluateTangent(t);
    public Vector3 EvaluateUpVector(float t) => Tables.EvaluateUpVector(t);

    public SplineTables Tables
    {
        get
        {
            if (_curves == null) Measure();
            return new SplineTables(_curves, _lengths, _ups, _closed, _length);
        }
    }

    void ClearMeasurements()
    {
        _curves = null;
        _lastLengthIn = null;
    }

    void Measure()
    {
        _curves = new BezierCurve[_knots.Length];
        _lengths = new CurveLength[_knots.Length * SplineTables.SAMPLES];
        _ups = new Vector3[_knots.Length * SplineTables.SAMPLES];
        _length = SplineTables.Measure(_knots, _closed, _curves, _lengths, _ups);
    }
}
