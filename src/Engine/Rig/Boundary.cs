using System;
using Engine;

namespace Rig;

/// <summary>Finds how far a view has to move to stay inside a shape.</summary>
[Stored]
public abstract partial class Boundary : Extension
{
    const int MAX_STEPS = 12;
    const float NOTHING = 1e-8f;

    /// <summary>Returns the vector from a point to the nearest one inside; zero for points that are inside.</summary>
    public abstract Vector3 ConfinePoint(Vector3 point);

    /// <summary>
    /// Returns how far an orthographic view has to move until all its corners are inside. A view that doesn't fit is usually centred.
    /// </summary>
    public Vector3 ConfineScreenEdges(in CameraState state)
    {
        Vector3 up = state.correctedOrientation * Vector3.up * state.lens.orthographicSize;
        Vector3 right = state.correctedOrientation * Vector3.right * (state.lens.orthographicSize * state.lens.aspect);
        Vector3 position = state.correctedPosition, total = Vector3.zero, last = Vector3.zero;
        ReadOnlySpan<Vector3> corners = [-up - right, up + right, right - up, up - right];
        for (int i = 0; i < MAX_STEPS; i++)
        {
            Vector3 step = Vector3.zero;
            foreach (Vector3 corner in corners)
                if (IsNothing(step)) step = ConfinePoint(position + corner);
            if (IsNothing(step)) return total;
            // If this step would undo the previous one, the view doesn't fit into the shape. The view then moves by only half the step.
            if (IsNothing(last + step)) return total + step / 2;
            position += step;
            total += step;
            last = step;
        }
        return total;
    }

    protected static bool IsNothing(Vector3 vector) => vector.sqrMagnitude < NOTHING;
}
