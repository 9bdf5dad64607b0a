using System.Collections.Generic;

namespace Engine;

public partial class Object
{
    static readonly List<(Object target, double due)> s_doomed = [];

    /// <summary>Nothing can save it any more.</summary>
    public bool isEnding { get; private protected set; }
    /// <summary>It goes with this frame: until then no layout makes room for it, and copies of what it is in do without it.</summary>
    public bool isDoomed { get; private set; }

    /// <summary>
    /// Destroys an object at the end of the frame in which so many seconds of game time have passed:
    /// a scene object with all below it, a component alone, or an asset.
    /// </summary>
    public static void Destroy(Object? obj, float t = 0)
    {
        if (obj == null) return;
        obj.CheckDestroyable();
        s_doomed.Add((obj, t > 0 ? Time.time + t : 0));
        if (t > 0 || obj.isDoomed) return;
        obj.isDoomed = true;
        (obj as SceneObject)?.rawTransform.parentOrNull?.OnChildrenChanged();
    }

    /// <summary>Destroys an object before the call returns.</summary>
    public static void DestroyNow(Object? obj)
    {
        if (obj == null) return;
        obj.CheckDestroyable();
        obj.End();
    }

    /// <summary>Destroys what is due, and what notices of destruction ask to destroy as well.</summary>
    internal static void DestroyDeferred()
    {
        int kept = 0;
        for (int i = 0; i < s_doomed.Count; i++)
        {
            (Object target, double due) = s_doomed[i];
            if (due > Time.time) s_doomed[kept++] = s_doomed[i];
            else if (!target.isDestroyed) target.End();
        }
        s_doomed.RemoveRange(kept, s_doomed.Count - kept);
    }

    /// <summary>Leaves no object and no clock of earlier work.</summary>
    internal static void Reset()
    {
        Operation.Reset();
        Scene.Reset();
        Component.ResetSteps();
        Routine.Reset();
        s_doomed.Clear();
        Time.Reset();
    }

    private protected virtual void CheckDestroyable() { }

    /// <summary>Ends this object now, once, whoever asks for it again meanwhile.</summary>
    private protected void End()
    {
        if (isEnding) return;
        isEnding = true;
        RunEnd();
        isDestroyed = true;
    }

    private protected virtual void RunEnd() => NotifyDestroyed();

    private protected void NotifyDestroyed() => CallGuarded(this, static target => target.OnDestroy());
}
