using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A spline that jobs can read, with its length. It never changes.</summary>
public sealed class NativeSplineBlob
{
    readonly Spline _spline;

    /// <summary>Measuring the length here also builds the spline's tables, which jobs must not do.</summary>
    NativeSplineBlob(Spline spline) => (_spline, length) = (spline, spline.Length);

    /// <summary>The caller must dispose the blob, after the entities that follow the spline are destroyed.</summary>
    public static Blob<NativeSplineBlob> CreateNativeSplineBlobAssetRef(IReadOnlyList<BezierKnot> knots, bool closed, Matrix4x4 transform)
    {
        var own = new BezierKnot[knots.Count];
        for (int i = 0; i < own.Length; i++) own[i] = knots[i].Transform(transform);
        return new Blob<NativeSplineBlob>(new NativeSplineBlob(new Spline(own, closed)));
    }

    public readonly float length;

    internal SplineTables Tables => _spline.Tables;
    public Vector3 EvaluatePosition(float t) => _spline.EvaluatePosition(t);
    public Vector3 EvaluateTangent(float t) => _spline.EvaluateTangent(t);
    public Vector3 EvaluateUpVector(float t) => _spline.EvaluateUpVector(t);
}

/// <summary>The path that an entity follows.</summary>
public struct SplineBlobComponent : IComponent, IEnableable, IPath
{
    public Blob<NativeSplineBlob> value;

    readonly Vector3 IPath.EvaluateTangent(float t) => value.Value.EvaluateTangent(t);
    readonly Vector3 IPath.EvaluateUpVector(float t) => value.Value.EvaluateUpVector(t);
}
