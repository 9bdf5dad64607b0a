using System.Collections.Generic;

namespace Engine;

/// <summary>A smooth path through knots. Positions run from 0 to 1 along its length; it is measured again when it was changed.</summary>
public sealed class Spline
{
    BezierKnot[] _knots = [];
    bool _closed;
    BezierCurve[]? _curves;
    CurveLength[] _lengths = [];
    Vector3[] _ups = [];
    float _length;

    public Spline() { }

    public Spline(IEnumerable<BezierKnot> knots, bool closed = false)
    {
        _knots = [.. knots];
        _closed = closed;
    }

    /// <summary>Assigning keeps the array: to change a knot, assign again.</summary>
    public BezierKnot[] Knots
    {
        get => _knots;
        set { _knots = value; _curves = null; }
    }

    /// <summary>Leads from the last knot back to the first.</summary>
    public bool Closed
    {
        get => _closed;
        set { _closed = value; _curves = null; }
    }

    public float Length => Tables.Length;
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

    void Measure()
    {
        _curves = new BezierCurve[_knots.Length];
        _lengths = new CurveLength[_knots.Length * SplineTables.SAMPLES];
        _ups = new Vector3[_knots.Length * SplineTables.SAMPLES];
        _length = SplineTables.Measure(_knots, _closed, _curves, _lengths, _ups);
    }
}
