namespace Engine;

/// <summary>How far an animator is in one of its states.</summary>
public struct AnimatorStateInfo
{
    /// <summary>In lengths of the clip: above 1 for one that was repeated.</summary>
    public float normalizedTime { get; init; }
    /// <summary>In seconds.</summary>
    public float length { get; init; }
}
