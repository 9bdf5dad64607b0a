using System;
using System.Collections.Concurrent;
using System.Collections.Generic;

namespace Engine;

public sealed partial class SceneObject
{
    /// <summary>Scene objects by their instance id. Contains only those whose id has been requested.</summary>
    static readonly ConcurrentDictionary<int, WeakReference<SceneObject>> s_byId = new();

    /// <summary>
    /// Finds an active object by its name, or by a path like "canvas/panel/button". A path with a leading slash starts at a root.
    /// </summary>
    public static SceneObject? Find(string name)
    {
        if (name.Length == 0) return null;
        foreach (SceneData scene in Scene.All())
        {
            for (int i = 0; i < scene.roots.Count; i++)
            {
                SceneObject root = scene.roots[i].owner;
                if ((name[0] == '/' ? root.MatchPath(name.AsSpan(1)) : root.FindPath(name)) is { } found) return found;
            }
        }
        return null;
    }

    /// <summary>The scene of the object with that instance id.</summary>
    public static Scene GetScene(int instanceId) => FindById(instanceId)?.scene ?? default;

    /// <summary>Makes several copies of an object. Writes the ids of the copies and of their transforms into the arrays.</summary>
    public static void InstantiateSceneObjects(int sourceId, int count,
        NativeArray<int> copyIds, NativeArray<int> transformIds, Scene scene = default)
    {
        SceneObject source = FindById(sourceId) ?? throw new ArgumentException($"No scene object has the id {sourceId}");
        if (count < 0 || copyIds.Length < count || transformIds.Length < count)
            throw new ArgumentException($"{count} copies don't fit into the arrays");
        for (int i = 0; i < count; i++)
        {
            var copy = (SceneObject)Instantiate(source, scene)!;
            copyIds[i] = copy.instanceId;
            transformIds[i] = copy.rawTransform.instanceId;
        }
    }

    /// <summary>
    /// Activates or deactivates objects. Calls OnCreate on the components of all objects before it calls OnEnable on any of them.
    /// Ignores ids of destroyed objects.
    /// </summary>
    public static void SetSceneObjectsActive(NativeArray<int> instanceIds, bool active)
    {
        List<Component> affected = Scratch<Component>.Rent();
        foreach (int id in instanceIds)
        {
            if (FindById(id) is not { } obj) continue;
            obj._isSwitchedOff = !active;
            obj.PropagateActivity(affected);
        }
        NotifyActivity(affected);
        Scratch<Component>.Return(affected);
        foreach (int id in instanceIds) FindById(id)?.rawTransform.parentOrNull?.OnChildrenChanged();
    }

    /// <summary>
    /// Calls a method by name on the object's components; see <see cref="StoredType.Call"/>.
    /// Returns false if no component accepts the call.
    /// </summary>
    public bool Notify(string method, CallArgument argument = default, Component? except = null)
    {
        bool wasCalled = false;
        foreach (Component component in GetComponents<Component>())
            wasCalled |= component != except && !component.isDestroyed && component.type.Call(component, method, argument);
        return wasCalled;
    }

    private protected override void OnIdGiven(int id) => s_byId[id] = new WeakReference<SceneObject>(this);

    static SceneObject? FindById(int id) =>
        s_byId.TryGetValue(id, out WeakReference<SceneObject>? known)
        && known.TryGetTarget(out SceneObject? obj) && !obj.isDestroyed ? obj : null;

    internal Object? FindOfType(Type type, bool includeInactive)
    {
        if (!includeInactive && !isActive) return null;
        return type == typeof(SceneObject) || type == typeof(Object) ? this : GetComponentInChildren(type, includeInactive);
    }

    SceneObject? FindPath(ReadOnlySpan<char> path)
    {
        if (!isActive) return null;
        if (MatchPath(path) is { } match) return match;
        for (int i = 0; i < rawTransform.childCount; i++)
            if (rawTransform.ChildAt(i).owner.FindPath(path) is { } found) return found;
        return null;
    }

    /// <summary>Finds the active object at a path that starts with this object's name.</summary>
    SceneObject? MatchPath(ReadOnlySpan<char> path)
    {
        if (!isActive) return null;
        int end = path.IndexOf('/');
        if (!path[..(end < 0 ? path.Length : end)].SequenceEqual(plainName)) return null;
        if (end < 0) return this;
        for (int i = 0; i < rawTransform.childCount; i++)
            if (rawTransform.ChildAt(i).owner.MatchPath(path[(end + 1)..]) is { } found) return found;
        return null;
    }
}
