using System;

namespace Engine;

/// <summary>
/// A position and rotation in the world. Jobs use arrays of poses instead of transforms.
/// <see cref="Read"/> and <see cref="Write"/> copy between the two on the main thread.
/// </summary>
public struct Pose
{
    public Vector3 position;
    public Quaternion rotation;

    public static void Read(ReadOnlySpan<Transform> transforms, Span<Pose> poses)
    {
        for (int i = 0; i < transforms.Length; i++) transforms[i].GetPositionAndRotation(out poses[i].position, out poses[i].rotation);
    }

    /// <summary>Skips transforms that are null or destroyed, and poses whose rotation is all zero, as no job has written them.</summary>
    public static void Write(ReadOnlySpan<Pose> poses, ReadOnlySpan<Transform> transforms)
    {
        for (int i = 0; i < transforms.Length; i++)
            if (transforms[i] != null && !poses[i].rotation.Equals(default(Quaternion)))
                transforms[i].SetPositionAndRotation(poses[i].position, poses[i].rotation);
    }
}
