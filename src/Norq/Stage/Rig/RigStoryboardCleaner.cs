using System.Collections.Generic;
using Engine;
using Norq.Utils;
using Rig;

namespace Norq;

/// <summary>When it is destroyed, removes the images that virtual cameras below it show over the view.</summary>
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
