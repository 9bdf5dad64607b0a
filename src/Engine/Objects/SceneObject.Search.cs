/*
 * Walks the hierarchy by recursion: an object checks its own components in order, then passes the
 * search to each child in turn. Single-result searches stop at the first match, while the others
 * fill one shared list through CollectBelow. Unless inactive objects are included, an inactive
 * object ends the downward search of its branch, but the search through the ancestors only skips
 * it.
 */
using System;
using System.Collections.Generic;

namespace Engine;

// Finds components on the object itself and on its descendants (depth-first) or ancestors.
public sealed partial class SceneObject
{
    public T? GetComponentInChildren<T>(bool includeInactive = false) where T : class
    {
        CheckAlive();
        if (!includeInactive && !isActive) return null; // its descendants aren't active either
        foreach (Component component in Components)
            if (component is T found) return found;
        for (int i = 0; i < rawTransform.childCount; i++)
            if (rawTransform.ChildAt(i).owner.GetComponentInChildren<T>(includeInactive) is { } found) return found;
        return null;
    }

    public Component? GetComponentInChildren(Type type, bool includeInactive = false)
    {
        CheckAlive();
        if (!includeInactive && !isActive) return null;
        foreach (Component component in Components)
            if (type.IsInstanceOfType(component)) return component;
        for (int i = 0; i < rawTransform.childCount; i++)
            if (rawTransform.ChildAt(i).owner.GetComponentInChildren(type, includeInactive) is { } found) return found;
        return null;
    }

    public T[] GetComponentsInChildren<T>(bool includeInactive = false) where T : class
    {
        List<T> found = Scratch<T>.Rent();
        GetComponentsInChildren(includeInactive, found);
        // Return empties the list, so the copy has to be made first.
        T[] result = found.ToArray();
        Scratch<T>.Return(found);
        return result;
    }

    public void GetComponentsInChildren<T>(bool includeInactive, List<T> results) where T : class
    {
        CheckAlive();
        // Cleared once here; the recursion goes through CollectBelow, because calling this method
        // for each child would wipe the earlier results.
        results.Clear();
        CollectBelow(includeInactive, results);
    }

    public Component[] GetComponentsInChildren(Type type, bool includeInactive = false)
    {
        CheckAlive();
        List<Component> found = Scratch<Component>.Rent();
        CollectBelow(type, includeInactive, found);
        Component[] result = found.ToArray();
        Scratch<Component>.Return(found);
        return result;
    }

    /// <summary>Searches the object itself first, then its ancestors from the parent up.</summary>
    public T? GetComponentInParent<T>(bool includeInactive = false) where T : class
    {
        CheckAlive();
        // An inactive object is passed over without ending the loop, because the parent of a
        // switched-off object can still be active.
        for (Transform? t = rawTransform; t is not null; t = t.parentOrNull)
            if ((includeInactive || t.owner.isActive) && t.owner.GetComponent<T>() is { } found) return found;
        return null;
    }

    void CollectBelow<T>(bool includeInactive, List<T> results) where T : class
    {
        if (!includeInactive && !isActive) return;
        // Adds the object's own matches before going down: if A has the children B and D, and B
        // has the child C, the order is A, B, C, D.
        Collect(results);
        for (int i = 0; i < rawTransform.childCount; i++) rawTransform.ChildAt(i).owner.CollectBelow(includeInactive, results);
    }

    void CollectBelow(Type type, bool includeInactive, List<Component> results)
    {
        if (!includeInactive && !isActive) return;
        Collect(type, results);
        for (int i = 0; i < rawTransform.childCount; i++) rawTransform.ChildAt(i).owner.CollectBelow(type, includeInactive, results);
    }
}
