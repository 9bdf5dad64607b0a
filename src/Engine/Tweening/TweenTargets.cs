using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

/// <summary>
/// Finds the tweens of a target without searching all tweens.
/// The tweens of each target form a circular list, from the oldest to the newest.
/// </summary>
static class TweenTargets
{
    static readonly Dictionary<Transform, TweenDescr> s_oldest = [];

    public static void Add(TweenDescr tween, Transform target)
    {
        ref TweenDescr? oldest = ref CollectionsMarshal.GetValueRefOrAddDefault(s_oldest, target, out bool hasOthers);
        if (!hasOthers) oldest = tween.older = tween.newer = tween;
        TweenDescr newest = oldest!.older;
        tween.older = newest;
        tween.newer = oldest;
        newest.newer = oldest.older = tween;
    }

    public static void Remove(TweenDescr tween, Transform target)
    {
        if (tween.newer == tween) s_oldest.Remove(target);
        else if (s_oldest[target] == tween) s_oldest[target] = tween.newer;
        tween.older.newer = tween.newer;
        tween.newer.older = tween.older;
    }

    public static void Collect(Transform target, List<TweenDescr> found)
    {
        if (!s_oldest.TryGetValue(target, out TweenDescr? oldest)) return;
        TweenDescr tween = oldest;
        do
        {
            if (tween.toggle) found.Add(tween);
            tween = tween.newer;
        }
        while (tween != oldest);
    }
}
