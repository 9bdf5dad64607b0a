using System;

namespace Engine;

/// <summary>Splines in their object's local space. All results are in world space; t runs from 0 to 1.</summary>
[Stored]
public sealed partial class SplineContainer : Component
{
    public Spline[] Splines = [];

    public float CalculateLength(int index = 0)
    {
        // The comparison with == is approximate on purpose: below a rotated parent, rounding makes the scales of the axes differ slightly.
        Vector3 scale = transform.lossyScale;
        return scale == Vector3.one * scale.x
            ? Splines[index].Length * MathF.Abs(scale.x)
            : Splines[index].LengthIn(transform.localToWorldMatrix);
    }

    public Vector3 EvaluatePosition(float t, int index = 0) => transform.TransformPoint(Splines[index].EvaluatePosition(t));
    public Vector3 EvaluateTangent(float t, int index = 0) => transform.TransformVector(Splines[index].EvaluateTangent(t));
    public Vector3 EvaluateUpVector(float t, int index = 0) => transform.TransformDirection(Splines[index].EvaluateUpVector(t));
}
