namespace Engine;

/// <summary>A snapshot of an animator's state and its playback time.</summary>
public readonly struct AnimatorStateInfo
{
    internal AnimatorStateInfo(AnimatorState state, float length, double time)
    {
        shortNameHash = state.hash;
        this.length = length;
        normalizedTime = (float)time;
    }

    /// <summary>Hash of the state's name, as returned by <see cref="Animator.StringToHash"/>.</summary>
    public int shortNameHash { get; }
    /// <summary>Duration in seconds, at the state's current speed.</summary>
    public float length { get; }
    /// <summary>Playback time as a multiple of the clip's length. It isn't limited to 1 when the clip loops or has ended.</summary>
    public float normalizedTime { get; }

    public bool IsName(string name) => shortNameHash != 0 && shortNameHash == Animator.StringToHash(name);
}
