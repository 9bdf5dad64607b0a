using Engine;

namespace Norq;

/// <summary>Takes the pictures with it that virtual cameras below it lay over the view.</summary>
[Stored]
public sealed partial class RigStoryboardCleaner : Behaviour
{
    public static void Clean(Transform root) { }
}
