namespace Engine;

/// <summary>Describes a state of an animator and how far it has played at the time of the call.</summary>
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
    /// <summary>Playback time as a multiple of the clip's length: above 1 once the clip has looped or ended.</summary>
    public float normalizedTime { get; }

    public bool IsName(string name) => shortNameHash != 0 && shortNameHash == Animator.StringToHash(name);
}
