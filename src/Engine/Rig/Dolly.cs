using System;
using Engine;

namespace Rig;

/// <summary>Moves the virtual camera on the same object along a path.</summary>
[Stored]
public sealed partial class Dolly : Behaviour
{
    public SmoothPath? path;
    /// <summary>Position on the path, from 0 to 1.</summary>
    public float position;
    /// <summary>Whether the camera moves to the point of the path that is nearest to the object it follows.</summary>
    public bool isLed;
    /// <summary>Seconds that the camera takes to catch up with the object it follows.</summary>
    public float damping = 1;

    internal Vector3 Move(Transform? followed, float seconds)
    {
        if (isLed && followed is not null)
        {
            float goal = path!.FindNearest(followed.position), difference = goal - position;
            if (path.loops) difference -= MathF.Round(difference); // the shorter direction, also across the start of the path
            position = goal - difference * VirtualCameraBase.Left(damping, seconds);
            if (path.loops) position = Maths.Repeat(position, 1);
        }
        return path!.EvaluatePosition(position);
    }
}
