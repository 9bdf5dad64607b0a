namespace Engine;

/// <summary>Plays clips by name on the objects below it.</summary>
[Stored]
public sealed partial class Animation : Behaviour
{
    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll() { }
    internal static void ResetAll() { }
}
