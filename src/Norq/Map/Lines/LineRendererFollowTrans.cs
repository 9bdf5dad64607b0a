using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>Connects objects with a line, and updates the line when the objects move.</summary>
[Stored, Requires(typeof(LineRenderer))]
public sealed partial class LineRendererFollowTrans : Engine.Behaviour
{
    public Transform?[] points = new Transform?[2];

    static readonly List<Vector3> s_newPositions = [];
    readonly List<Vector3> _positions = [];

    /// <summary>Runs in the late update, when most objects have moved for this frame.</summary>
    protected override void OnLateUpdate()
    {
        LineRenderer line = GetComponent<LineRenderer>()!;
        s_newPositions.Clear();
        foreach (Transform? point in points)
            if (point != null) s_newPositions.Add(line.useWorldSpace ? point!.position : point!.localPosition);
        if (!HasMoved()) return;
        _positions.Clear();
        _positions.AddRange(s_newPositions);
        line.positionCount = _positions.Count;
        line.SetPositions(CollectionsMarshal.AsSpan(_positions));
    }

    bool HasMoved()
    {
        if (_positions.Count != s_newPositions.Count) return true;
        for (int i = 0; i < s_newPositions.Count; i++)
            if ((s_newPositions[i] - _positions[i]).sqrMagnitude >= 1e-10f) return true;
        return false;
    }
}
