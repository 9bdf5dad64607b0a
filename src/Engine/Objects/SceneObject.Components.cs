/*
 * Keeps an object's components in an array, in the order they were added, with the transform in
 * slot 0. AddComponent makes a component, stores it through Append or ReplaceTransform, and only
 * then runs its callbacks, while AttachStored goes straight to Append. Lookups scan the array from
 * the front and return the first match; the versions that return several gather them through
 * Collect.
 */
using System;
using System.Collections.Generic;

namespace Engine;

public sealed partial class SceneObject
{
    /// <summary>
    /// Slots from _componentCount on are spare and null.
    /// </summary>
    Component[] _components;
    int _componentCount;

    /// <summary>
    /// A view of the current array: if Append resizes it during a loop, the loop stays on the old
    /// array; if Remove runs, the loop can skip a component and end on a null slot.
    /// </summary>
    internal ReadOnlySpan<Component> Components => _components.AsSpan(0, _componentCount);

    public T AddComponent<T>() where T : Component => (T)AddComponent(typeof(T));

    /// <summary>
    /// Adds a component, and before it any missing components that it requires. A new transform replaces the old one.
    /// If the object is active, OnCreate and OnEnable are called before this method returns.
    /// </summary>
    public Component AddComponent(Type type)
    {
        CheckAlive();
        ComponentType known = ComponentType.Of(type);
        // An object has one transform, so a type that the current one already satisfies adds
        // nothing: asking for Transform returns the existing one.
        if (type.IsInstanceOfType(rawTransform)) return rawTransform;
        // Checks each type just before adding it, as an earlier one may have brought it along
        // through its own requirements.
        foreach (Type required in known.required)
            if (GetComponent(required) is null) AddComponent(required);

        Component component = known.Make();
        if (component is Transform newTransform) ReplaceTransform(newTransform, known);
        else Append(component, known);
        rawTransform.MarkHierarchyChanged();
        component.Create();
        component.UpdateEnabled();
        return component;
    }

    /// <summary>Adds an existing component, without callbacks or required components. Can run on any thread.</summary>
    internal void AttachStored(Component component) => Append(component, ComponentType.Of(component.GetType()));

    internal void Append(Component component, ComponentType type)
    {
        component.Attach(this, type);
        // The first component sets rawTransform, which AddComponent and the searches use without a
        // null check; anything but a transform fails in the cast.
        if (_componentCount == 0) rawTransform = (Transform)component;
        // Grows by two slots instead of doubling: a full array of 1 becomes 3, then 5.
        if (_componentCount == _components.Length) Array.Resize(ref _components, _componentCount + 2);
        _components[_componentCount++] = component;
    }

    public int GetComponentCount()
    {
        CheckAlive();
        return _componentCount;
    }

    public Component GetComponentAtIndex(int index)
    {
        CheckAlive();
        // As uint, -1 becomes 4294967295, so one comparison rejects negative indices, too.
        return (uint)index < (uint)_componentCount
            ? _components[index]
            : throw new ArgumentOutOfRangeException(nameof(index), index, $"{name} has {_componentCount} components");
    }

    /// <summary>Returns -1 if the component isn't on this object.</summary>
    public int GetComponentIndex(Component? component) =>
        component is null ? -1 : Array.IndexOf(_components, component, 0, _componentCount);

    public T? GetComponent<T>() where T : class
    {
        CheckAlive();
        foreach (Component component in Components)
            if (component is T found) return found;
        return null;
    }

    public Component? GetComponent(Type type)
    {
        CheckAlive();
        foreach (Component component in Components)
            if (type.IsInstanceOfType(component)) return component;
        return null;
    }

    /// <summary>Finds a component by the name of its class or of a base class, with or without the namespace.</summary>
    public Component? GetComponent(string type)
    {
        CheckAlive();
        foreach (Component component in Components)
            for (Type? t = component.GetType(); t != typeof(Object) && t is not null; t = t.BaseType)
                if (t.Name == type || t.FullName == type) return component;
        return null;
    }

    public bool TryGetComponent<T>(out T? component) where T : class => (component = GetComponent<T>()) is not null;
    public bool TryGetComponent(Type type, out Component? component) => (component = GetComponent(type)) is not null;

    public T[] GetComponents<T>() where T : class
    {
        List<T> found = Scratch<T>.Rent();
        GetComponents(found);
        T[] result = found.ToArray();
        Scratch<T>.Return(found);
        return result;
    }

    public void GetComponents<T>(List<T> results) where T : class
    {
        CheckAlive();
        results.Clear();
        Collect(results);
    }

    public Component[] GetComponents(Type type)
    {
        List<Component> found = Scratch<Component>.Rent();
        GetComponents(type, found);
        Component[] result = found.ToArray();
        Scratch<Component>.Return(found);
        return result;
    }

    public void GetComponents(Type type, List<Component> results)
    {
        CheckAlive();
        results.Clear();
        Collect(type, results);
    }

    /// <summary>
    /// Appends without clearing, so that CollectBelow can gather the components of several objects
    /// in one list.
    /// </summary>
    void Collect<T>(List<T> results) where T : class
    {
        foreach (Component component in Components)
            if (component is T found) results.Add(found);
    }

    void Collect(Type type, List<Component> results)
    {
        foreach (Component component in Components)
            if (type.IsInstanceOfType(component)) results.Add(component);
    }

    internal void Remove(Component component)
    {
        int index = Array.IndexOf(_components, component, 0, _componentCount);
        if (index < 0) return;
        _componentCount--;
        // Closes the gap and keeps the order. Removing index 1 of 4 lowers the count to 3, moves
        // slots 2 and 3 down by one, then empties slot 3.
        Array.Copy(_components, index + 1, _components, index, _componentCount - index);
        _components[_componentCount] = null!;
    }

    void ReplaceTransform(Transform newTransform, ComponentType type)
    {
        newTransform.Attach(this, type);
        Transform old = rawTransform;
        // The new transform takes over the field and slot 0 before the old one's OnDestroy runs,
        // so that callback already finds the new one on the object.
        rawTransform = newTransform;
        _components[0] = newTransform;
        newTransform.Replace(old);
        old.CallOnDestroy();
        old.FinishDestruction();
    }
}
