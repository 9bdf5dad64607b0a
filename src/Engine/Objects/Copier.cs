using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// Copies objects with their stored fields. References between copied scene objects and components lead to the copies.
/// References to other engine objects stay the same.
/// </summary>
sealed class Copier : StoredCopier
{
    [ThreadStatic] static Stack<Copier>? s_free;

    readonly List<Object> _originals = [];
    readonly List<Component> _from = [], _to = [];
    readonly List<IStoredHooks> _hooks = [];
    readonly Dictionary<object, object> _shared = [];

    /// <summary>
    /// Returns copies of the hierarchies, still outside of all scenes. References from one hierarchy to another lead to the copies, too.
    /// </summary>
    public static SceneObject[] Copy(params SceneObject[] roots)
    {
        Copier copier = Rent();
        try
        {
            var copies = new SceneObject[roots.Length];
            for (int i = 0; i < roots.Length; i++) copies[i] = copier.Build(roots[i]);
            copier.Fill();
            return copies;
        }
        finally
        {
            copier.Clear();
        }
    }

    public static Object Copy(Object asset)
    {
        Copier copier = Rent();
        try
        {
            var copy = (Object)copier.RemapShared(asset);
            copy.name = asset.name;
            copier.Fill();
            return copy;
        }
        finally
        {
            copier.Clear();
        }
    }

    static Copier Rent() => s_free is not null && s_free.TryPop(out Copier? free) ? free : new Copier();

    public override Object Remap(Object original) => original.twin ?? original;

    public override object RemapShared(object original)
    {
        if (_shared.TryGetValue(original, out object? known)) return known;
        (original as IStoredHooks)?.BeforeStore();
        StoredType type = TypeTable.Get(original.GetType());
        object copy = type.Create();
        _shared.Add(original, copy); // before its fields are copied, as they may refer back to it
        type.Copy(original, copy, this);
        OwnedCopied(copy);
        return copy;
    }

    public override void OwnedCopied(object copy)
    {
        if (copy is IStoredHooks hooks) _hooks.Add(hooks);
    }

    SceneObject Build(SceneObject original)
    {
        var transform = (Transform)original.rawTransform.type.Make();
        ReadOnlySpan<Component> components = original.Components;
        var copy = new SceneObject(original.name, components.Length)
        {
            layer = original.layer, tag = original.tag,
            flags = original.flags & ~ObjectFlags.NotSaved, // the copy is saved even if the original isn't
        };
        copy.SetActiveSilently(original.activeSelf);
        Pair(original, copy);
        foreach (Component component in components)
        {
            Component made = component == original.rawTransform ? transform : component.type.Make();
            copy.Append(made, component.type);
            Pair(component, made);
            _from.Add(component);
            _to.Add(made);
            if (component.isDoomed) Object.Destroy(made);
        }
        for (int i = 0; i < original.rawTransform.childCount; i++)
            if (original.rawTransform.ChildAt(i).owner is { isDoomed: false, isSaved: true } child)
                Build(child).rawTransform.AddToParent(transform);
        return copy;
    }

    void Pair(Object original, Object copy)
    {
        original.twin = copy; // faster than a dictionary
        _originals.Add(original);
    }

    void Fill()
    {
        for (int i = 0; i < _from.Count; i++)
        {
            _from[i].type.CopyFields(_from[i], _to[i], this);
            OwnedCopied(_to[i]);
        }
        Unpair(); // before hooks run, as these may copy objects, too
        foreach (IStoredHooks hooks in _hooks)
        {
            try
            {
                hooks.AfterLoad();
            }
            catch (Exception exception)
            {
                Log.Exception(hooks.GetType().Name, exception);
            }
        }
    }

    void Unpair()
    {
        foreach (Object original in _originals) original.twin = null;
        _originals.Clear();
    }

    void Clear()
    {
        Unpair();
        _from.Clear();
        _to.Clear();
        _hooks.Clear();
        _shared.Clear();
        (s_free ??= new()).Push(this);
    }
}
