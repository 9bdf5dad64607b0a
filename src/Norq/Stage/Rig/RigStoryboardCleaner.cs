using System.Collections.Generic;
using Engine;
using Norq.Utils;
using Rig;

namespace Norq;

/// <summary>Removes the overlay images of all virtual cameras below this object when it is destroyed.</summary>
[Stored]
public sealed partial class RigStoryboardCleaner : Engine.Behaviour
{
    public static void Clean(Transform root)
    {
        List<Storyboard> boards = ListPool<Storyboard>.Alloc();
        root.GetComponentsInChildren(true, boards);
        foreach (Storyboard board in boards) board.Clean();
        ListPool<Storyboard>.Release(boards);
    }

    protected override void OnDestroy() => Clean(transform);
}
