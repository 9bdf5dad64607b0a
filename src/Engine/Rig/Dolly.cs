using System;
using Engine;

namespace Rig;

/// <summary>Binds the virtual camera beside it to a path.</summary>
[Stored]
public sealed partial class Dolly : Behaviour
{
    public SmoothPath? path;
    /// <summary>From 0 to 1 along the path.</summary>
    public float position;
    /// <summary>It goes where the path comes nearest to what the camera follows.</summary>
    public bool isLed;
    /// <summary>Seconds until it has caught up.</summary>
    public float damping = 1;

    internal Vector3 Move(Transform? followed, float seconds)
    {
        if (isLed && followed is not null)
        {
            float goal = path!.FindNearest(followed.position), way = goal - position;
            if (path.loops) way -= MathF.Round(way); // the shorter one, also over its beginning
            position = goal - way * VirtualCameraBase.Left(damping, seconds);
            if (path.loops) position = Maths.Repeat(position, 1);
        }
        return path!.EvaluatePosition(position);
    }
}
