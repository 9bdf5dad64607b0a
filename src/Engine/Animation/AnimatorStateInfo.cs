namespace Engine;

/// <summary>How far an animator was in a state when somebody asked.</summary>
public readonly struct AnimatorStateInfo
{
    internal AnimatorStateInfo(AnimatorState state, float length, double time)
    {
        shortNameHash = state.hash;
        this.length = length;
        normalizedTime = (float)time;
    }

    /// <summary>See <see cref="Animator.StringToHash"/>.</summary>
    public int shortNameHash { get; }
    /// <summary>In seconds.</summary>
    public float length { get; }
    /// <summary>In lengths of the clip: above 1 for one that repeats, or has ended.</summary>
    public float normalizedTime { get; }

    public bool IsName(string name) => shortNameHash != 0 && shortNameHash == Animator.StringToHash(name);
}
