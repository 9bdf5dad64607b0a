using System;
using System.Collections;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using System.Text;

namespace Engine;

/// <summary>A scene object's position, rotation and scale, and its place in the hierarchy. Enumerates its children.</summary>
[Stored]
public partial class Transform : Component, IEnumerable
{
    Transform? _parent;
    List<Transform>? _children;
    /// <summary>The last known index among the siblings. If it is out of date, all siblings are searched.</summary>
    int _siblingHint;
    int _capacity;

    /// <summary>The scene in which this transform is a root; null for all other transforms.</summary>
    internal SceneData? sceneData;

    public int childCount
    {
        get
        {
            CheckAlive();
            return _children?.Count ?? 0;
        }
    }

    /// <summary>Null for roots. Setting it keeps the position, rotation and scale in the world.</summary>
    public Transform? parent
    {
        get
        {
            CheckAlive();
            return _parent;
        }
        set => SetParent(value);
    }

    internal Transform? parentOrNull => _parent;

    /// <summary>Changes when an object is added or removed anywhere below this one, or a component is added here or below.</summary>
    internal uint hierarchyStamp { get; private set; }

    public Transform root
    {
        get
        {
            CheckAlive();
            Transform top = this;
            while (top._parent is { } above) top = above;
            return top;
        }
    }

    public Transform GetChild(int index)
    {
        CheckAlive();
        return (uint)index < (uint)childCount
            ? _children![index]
            : throw new ArgumentOutOfRangeException(nameof(index), index, $"{name} has {childCount} children");
    }

    internal Transform ChildAt(int index) => _children![index];

    /// <summary>Enumerates the children by index. If children change during the loop, some may be skipped or visited twice.</summary>
    public IEnumerator GetEnumerator()
    {
        CheckAlive();
        return ChildEnumerator.Over(this);
    }

    /// <summary>Whether this is the given transform or one of its descendants.</summary>
    public bool IsChildOf(Transform? parent)
    {
        CheckAlive();
        return parent is not null && IsBelow(parent);
    }

    internal bool IsBelow(Transform other)
    {
        for (Transform? t = this; t is not null; t = t._parent)
            if (ReferenceEquals(t, other)) return true;
        return false;
    }

    /// <summary>Number of transforms in the whole hierarchy, from its root.</summary>
    public int hierarchyCount => root.CountBelow();

    /// <summary>The capacity that scripts have set, or the number of transforms if that is larger. Has no effect.</summary>
    public int hierarchyCapacity
    {
        get => Math.Max(root._capacity, hierarchyCount);
        set => root._capacity = value;
    }

    int CountBelow()
    {
        int count = 1;
        for (int i = 0; i < childCount; i++) count += _children![i].CountBelow();
        return count;
    }

    /// <param name="parent">Null makes this transform a root of its scene.</param>
    /// <param name="keepsWorldPose">Whether to keep the position, rotation and scale in the world instead of the local ones.</param>
    public void SetParent(Transform? parent, bool keepsWorldPose = true)
    {
        CheckAlive();
        if (parent == null) parent = null; // a destroyed parent counts as none
        if (ReferenceEquals(parent, _parent)) return;
        if (parent is not null && parent.IsBelow(this)) throw new InvalidOperationException($"{name} can't be its own ancestor.");

        WorldPose pose = keepsWorldPose ? GetWorldPose() : default;
        SceneData? scene = root.sceneData;
        Transform? old = _parent;
        RemoveFromParent();
        if (parent is not null) AddToParent(parent);
        else AddToRoots(scene);
        if (keepsWorldPose) SetWorldPose(pose);
        MarkMoved();
        NotifyParentChanged();
        old?.OnChildrenChanged();
        parent?.OnChildrenChanged();
        owner.UpdateActivity();
    }

    /// <summary>Called when this transform has got another parent, or none. Not called when an ancestor's parent changes.</summary>
    protected virtual void OnParentChanged() { }

    /// <summary>Called after the parent has changed, and after this object has been instantiated under a parent.</summary>
    internal void NotifyParentChanged()
    {
        _parent?.MarkHierarchyChanged();
        OnParentChanged();
    }

    /// <summary>
    /// Called when children were added, removed, reordered, activated or deactivated.
    /// By default, this only notifies the parent, so that the nearest ancestor whose class overrides the method can react.
    /// </summary>
    protected internal virtual void OnChildrenChanged() => _parent?.OnChildrenChanged();

    /// <summary>Turns all children into roots.</summary>
    public void DetachChildren()
    {
        CheckAlive();
        while (childCount > 0) _children![^1].SetParent(null);
    }

    public int GetSiblingIndex()
    {
        CheckAlive();
        List<Transform>? siblings = Siblings;
        if (siblings is null) return 0;
        if ((uint)_siblingHint >= (uint)siblings.Count || !ReferenceEquals(siblings[_siblingHint], this))
            _siblingHint = siblings.IndexOf(this);
        return _siblingHint;
    }

    /// <summary>If the index is too high, the transform becomes the last sibling.</summary>
    public void SetSiblingIndex(int index)
    {
        int old = GetSiblingIndex();
        if (Siblings is not { } siblings) return;
        _siblingHint = Math.Clamp(index, 0, siblings.Count - 1);
        siblings.RemoveAt(old);
        siblings.Insert(_siblingHint, this);
        _parent?.OnChildrenChanged();
    }

    public void SetAsFirstSibling() => SetSiblingIndex(0);
    public void SetAsLastSibling() => SetSiblingIndex(int.MaxValue);

    /// <summary>Finds a descendant by a path like "mid/content/text", active or not. An empty path is the transform itself.</summary>
    public Transform? Find(string path)
    {
        CheckAlive();
        ArgumentNullException.ThrowIfNull(path); // null if a script has misspelt a variable
        return path.Length == 0 ? this : FindBelow(path);
    }

    internal Transform? FindBelow(ReadOnlySpan<char> path)
    {
        int end = path.IndexOf('/');
        ReadOnlySpan<char> first = end < 0 ? path : path[..end];
        for (int i = 0; i < childCount; i++)
        {
            Transform child = _children![i];
            if (!first.SequenceEqual(child.owner.plainName)) continue;
            if (end < 0) return child;
            if (child.FindBelow(path[(end + 1)..]) is { } found) return found;
        }
        return null;
    }

    /// <summary>
    /// Returns the path to this transform, such as "a/b/c". It starts at the topmost ancestor, or below <paramref name="root"/>.
    /// Doesn't throw if this transform is destroyed.
    /// </summary>
    internal string PathFrom(Transform? root)
    {
        if (ReferenceEquals(this, root)) return "";
        var text = new StringBuilder(owner.plainName);
        for (Transform? t = _parent; t is not null && !ReferenceEquals(t, root); t = t._parent)
            text.Insert(0, '/').Insert(0, t.owner.plainName);
        return text.ToString();
    }

    List<Transform>? Siblings => _parent is not null ? _parent._children : sceneData?.roots;

    internal void EnterScene(SceneData? scene)
    {
        AddToRoots(scene);
        owner.UpdateActivity();
    }

    internal void AddToRoots(SceneData? scene)
    {
        sceneData = scene;
        if (scene is null) return;
        _siblingHint = scene.roots.Count;
        scene.roots.Add(this);
    }

    /// <summary>
    /// Makes this transform the last child of a parent. The transform must not have a parent or a scene yet.
    /// Keeps the local position, rotation and scale. Calls no callbacks, so it can run on any thread.
    /// </summary>
    internal void AddToParent(Transform parent)
    {
        _parent = parent;
        parent._children ??= [];
        _siblingHint = parent._children.Count;
        parent._children.Add(this);
    }

    /// <summary>Like <see cref="AddToParent"/>, but keeps the position, rotation and scale in the world.</summary>
    internal void AddToParentInPlace(Transform parent)
    {
        WorldPose pose = GetWorldPose();
        AddToParent(parent);
        SetWorldPose(pose);
        MarkMoved();
    }

    internal void RemoveFromParent()
    {
        Siblings?.RemoveAt(GetSiblingIndex());
        _parent?.MarkHierarchyChanged();
        _parent = null;
        sceneData = null;
    }

    internal void MarkHierarchyChanged()
    {
        for (Transform? t = this; t is not null; t = t._parent) t.hierarchyStamp++;
    }

    /// <summary>Takes over another transform's parent, children and scene, and its position, rotation and scale.</summary>
    internal virtual void Replace(Transform other)
    {
        if (other.Siblings is { } siblings) siblings[other.GetSiblingIndex()] = this;
        _parent = other._parent;
        _siblingHint = other._siblingHint;
        sceneData = other.sceneData;
        _children = other._children;
        _capacity = other._capacity;
        foreach (Transform child in CollectionsMarshal.AsSpan(_children)) child._parent = this;
        other._parent = null;
        other._children = null;
        other.sceneData = null;
        _localPosition = other._localPosition;
        _localRotation = other._localRotation;
        _localScale = other._localScale;
        moved = other.moved;
        other.moved = null;
        hierarchyStamp = other.hierarchyStamp;
        _isStale = false;
        MarkMoved();
    }

    /// <summary>Enumerators are reused: a loop returns its enumerator to the pool when it ends.</summary>
    sealed class ChildEnumerator : IEnumerator, IDisposable
    {
        static readonly Stack<ChildEnumerator> s_free = [];

        Transform? _parent;
        int _index;

        public static ChildEnumerator Over(Transform parent)
        {
            if (!s_free.TryPop(out ChildEnumerator? children)) children = new ChildEnumerator();
            children._parent = parent;
            children._index = -1;
            return children;
        }

        public object Current => _parent!.GetChild(_index);
        public bool MoveNext() => ++_index < _parent!.childCount;
        public void Reset() => _index = -1;

        public void Dispose()
        {
            if (_parent is null) return;
            _parent = null;
            s_free.Push(this);
        }
    }
}
