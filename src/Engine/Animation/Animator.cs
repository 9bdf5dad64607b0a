namespace Engine;

/// <summary>Plays the clips of a machine of states on the objects below it.</summary>
[Stored]
public sealed partial class Animator : Behaviour
{
    public RuntimeAnimatorController? runtimeAnimatorController;

    public void SetTrigger(string name) { }

    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll() { }
    internal static void ResetAll() { }
}
