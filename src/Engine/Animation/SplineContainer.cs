using System;

namespace Engine;

/// <summary>Splines in the space of their object. What it answers is in world space; ways run from 0 to 1.</summary>
[Stored]
public sealed partial class SplineContainer : Component
{
    public Spline[] Splines = [];

    public float CalculateLength(int index = 0)
    {
        Vector3 scale = transform.lossyScale;
        return scale.x == scale.y && scale.y == scale.z ? Splines[index].Length * MathF.Abs(scale.x) : Transform(Splines[index], transform.localToWorldMatrix).Length;
    }

    static Spline Transform(Spline spline, Matrix4x4 toWorld) => new(Array.ConvertAll(spline.Knots, knot => knot.Transform(toWorld)), spline.Closed);

    public Vector3 EvaluatePosition(float t, int index = 0) => transform.TransformPoint(Splines[index].EvaluatePosition(t));
    public Vector3 EvaluateTangent(float t, int index = 0) => transform.TransformVector(Splines[index].EvaluateTangent(t));
    public Vector3 EvaluateUpVector(float t, int index = 0) => transform.TransformDirection(Splines[index].EvaluateUpVector(t));
}
