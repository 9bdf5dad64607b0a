using System.Collections.Generic;

namespace Engine;

public partial class Object
{
    static readonly List<(Object target, double due)> s_doomed = [];

    /// <summary>Whether the object's destruction has begun. It can't be stopped any more.</summary>
    public bool isEnding { get; private protected set; }
    /// <summary>
    /// Whether <see cref="Destroy"/> was called for the object without a delay. Layouts and copies of its parent leave it out from then on.
    /// </summary>
    public bool isDoomed { get; private set; }

    /// <summary>
    /// Destroys a scene object with its descendants, a single component, or an asset.
    /// Normally, this happens at the end of the frame, before drawing.
    /// </summary>
    /// <param name="t">Delay in seconds of game time.</param>
    public static void Destroy(Object? obj, float t = 0)
    {
        if (obj == null) return;
        obj.CheckDestroyable();
        s_doomed.Add((obj, t > 0 ? Time.time + t : 0));
        if (t > 0 || obj.isDoomed) return;
        obj.isDoomed = true;
        (obj as SceneObject)?.rawTransform.parentOrNull?.OnChildrenChanged();
    }

    /// <summary>Destroys an object immediately, not at the end of the frame like <see cref="Destroy"/>.</summary>
    public static void DestroyNow(Object? obj)
    {
        if (obj == null) return;
        obj.CheckDestroyable();
        obj.End();
    }

    /// <summary>Destroys all objects that are due, also those that OnDestroy callbacks add meanwhile.</summary>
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

    /// <summary>Destroys all objects in scenes, stops all operations and routines, and resets the clocks.</summary>
    internal static void Reset()
    {
        Operation.Reset();
        Scene.Reset();
        Component.ResetUpdates();
        Routine.Reset();
        s_doomed.Clear();
        Time.Reset();
    }

    private protected virtual void CheckDestroyable() { }

    /// <summary>Destroys this object immediately. Does nothing if its destruction has already begun.</summary>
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
