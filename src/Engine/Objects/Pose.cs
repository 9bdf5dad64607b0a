using System;

namespace Engine;

/// <summary>
/// A place in the world, as jobs know it.
/// They read and write arrays of these, which the main thread takes from the transforms and hands back.
/// </summary>
public struct Pose
{
    public Vector3 position;
    public Quaternion rotation;

    public static void Read(ReadOnlySpan<Transform> transforms, Span<Pose> poses)
    {
        for (int i = 0; i < transforms.Length; i++) transforms[i].GetPositionAndRotation(out poses[i].position, out poses[i].rotation);
    }

    /// <summary>
    /// Passed over are transforms that were destroyed while the jobs ran, and poses that nobody wrote: those have no rotation at all.
    /// </summary>
    public static void Write(ReadOnlySpan<Pose> poses, ReadOnlySpan<Transform> transforms)
    {
        for (int i = 0; i < transforms.Length; i++)
            if (transforms[i] != null && !poses[i].rotation.Equals(default(Quaternion)))
                transforms[i].SetPositionAndRotation(poses[i].position, poses[i].rotation);
    }
}
