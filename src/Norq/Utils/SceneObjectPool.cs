using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Lends copies of templates, and keeps released ones for reuse. Destroys released objects that it hasn't lent.</summary>
public sealed partial class SceneObjectPool : Behaviour, IGlobalSystem
{
    public static SceneObjectPool? Instance { get; private set; }

    /// <summary>An unused object. Its weak reference is stored, too, so that lending the object again allocates nothing.</summary>
    readonly record struct Member(SceneObject Object, WeakReference<SceneObject> Reference);

    // References to templates and lent objects are weak, because both may be destroyed at any time.
    sealed record Pool(WeakReference<SceneObject> Template, List<Member> Members);

    readonly record struct InUse(int Template, WeakReference<SceneObject> Reference);

    readonly Dictionary<int, Pool> _pools = [];
    readonly Dictionary<int, InUse> _instances = [];
    readonly List<(int Template, InstantiateOperation<SceneObject> Operation)> _instantiations = [];
    /// <summary>
    /// The parents of all unused objects; the second one is for interface objects. Both are inactive, so their children are, too.
    /// </summary>
    SceneObject? _root, _canvas;

    /// <summary>
    /// Activates and returns a copy of the template with the template's local pose, below the parent or at the root of the active scene.
    /// </summary>
    public static SceneObject Alloc(SceneObject template, Transform? parent = null)
    {
        SceneObject instance = AllocInactive(template, parent);
        instance.SetActive(true);
        return instance;
    }

    /// <summary>
    /// Like <see cref="Alloc"/>, but the object is inactive.
    /// Move it before you activate it: some components read their position only when they become active.
    /// </summary>
    public static SceneObject AllocInactive(SceneObject template, Transform? parent = null) => RequiredInstance.Take(template, parent);

    /// <summary>Creates a new object in one of the next frames, even if there is an unused one.</summary>
    /// <param name="wake">Called with the new, inactive object. Has to move the object to its position and activate it.</param>
    public static InstantiateOperation<SceneObject> AllocAsync(SceneObject template, Transform? parent, Action<SceneObject>? wake = null)
    {
        RequiredInstance.GetPool(template);
        InstantiateOperation<SceneObject> operation = Object.InstantiateAsync(template, 1, parent, created =>
        {
            KeepParticleSystems(created);
            created.SetActive(false);
            if (wake is null) created.SetActive(true);
            else wake(created);
        });
        RequiredInstance._instantiations.Add((template.instanceId, operation));
        return operation;
    }

    public static void Release(SceneObject? instance)
    {
        if (instance == null) return;
        if (Instance == null)
            Object.Destroy(instance);
        else
            Instance.ReturnToPool(instance!);
    }

    public static bool HasFree(SceneObject template) =>
        RequiredInstance._pools.TryGetValue(template.instanceId, out Pool? pool) && HasMember(pool);

    /// <summary>
    /// Destroys the unused objects of this template. Those in use are destroyed when they are released, unless the template has been used
    /// again by then.
    /// </summary>
    public static void Revoke(SceneObject template) => RequiredInstance.Forget(template.instanceId);

    public static void Clear() => RequiredInstance.ForgetAll();

    static SceneObjectPool RequiredInstance => Instance ?? throw new InvalidOperationException("There is no pool of scene objects yet");

    public void OnInitialize()
    {
        _root = MakeHolder("Pools");
        _canvas = MakeHolder("CanvasPools");
        _canvas.AddComponent<Canvas>().enabled = false;
        Instance = this;
    }

    public IEnumerator OnReset()
    {
        ForgetAll();
        yield break;
    }

    public void OnRevoke()
    {
        ForgetAll();
        Object.Destroy(_root);
        Object.Destroy(_canvas);
        _root = _canvas = null;
    }

    protected override void OnDestroy()
    {
        if (ReferenceEquals(Instance, this)) Instance = null;
    }

    SceneObject MakeHolder(string name)
    {
        var holder = new SceneObject(name);
        holder.SetActive(false);
        holder.transform.SetParent(transform, false);
        return holder;
    }

    Pool GetPool(SceneObject template)
    {
        if (template == null) throw new ArgumentNullException(nameof(template));
        if (!_pools.TryGetValue(template.instanceId, out Pool? pool))
            _pools.Add(template.instanceId, pool = new Pool(new(template), ListPool<Member>.Alloc()));
        return pool;
    }

    SceneObject Take(SceneObject template, Transform? parent)
    {
        Pool pool = GetPool(template);
        Member member;
        if (HasMember(pool))
        {
            member = pool.Members[^1];
            pool.Members.RemoveAt(pool.Members.Count - 1);
            Transform copy = member.Object.transform;
            ResetComponents(copy, template.transform, copy);
            // Interface objects in the pool are inactive only because their parent is, so they would become active when they leave it.
            member.Object.SetActive(false);
            Place(copy, template.transform, parent);
        }
        else
        {
            SceneObject created = Object.Instantiate(template, parent, static created => created.SetActive(false))!;
            KeepParticleSystems(created);
            member = new Member(created, new(created));
        }
        _instances[member.Object.instanceId] = new InUse(template.instanceId, member.Reference);
        return member.Object;
    }

    /// <summary>
    /// Prevents child objects with particle systems from being destroyed when their effect ends: they are deactivated instead.
    /// Otherwise, they would be missing when the pool reuses the object.
    /// </summary>
    static void KeepParticleSystems(SceneObject created)
    {
        List<ParticleSystem> parts = ListPool<ParticleSystem>.Alloc();
        created.GetComponentsInChildren(true, parts);
        foreach (ParticleSystem part in parts)
        {
            ParticleSystem.MainModule main = part.main;
            if (main.stopAction == ParticleSystemStopAction.Destroy && part.sceneObject != created)
                main.stopAction = ParticleSystemStopAction.Disable;
        }
        ListPool<ParticleSystem>.Release(parts);
    }

    static void ResetComponents(Transform part, Transform? template, Transform copy)
    {
        SceneObject own = part.sceneObject;
        for (int i = 0; i < own.GetComponentCount(); i++)
            if (own.GetComponentAtIndex(i) is IReusable used) used.Reset(FindCounterpart(own, i, template?.sceneObject), copy);
        for (int i = 0; i < part.childCount; i++)
            ResetComponents(part.GetChild(i), i < template?.childCount ? template.GetChild(i) : null, copy);
    }

    /// <summary>
    /// Finds the component's original in the template: for a copy's second light, the template's second light.
    /// Returns null if there is none.
    /// </summary>
    static Component? FindCounterpart(SceneObject own, int index, SceneObject? template)
    {
        Type componentType = own.GetComponentAtIndex(index).GetType();
        int before = 0;
        for (int i = 0; i < index; i++)
            if (own.GetComponentAtIndex(i).GetType() == componentType) before++;
        for (int i = 0; i < template?.GetComponentCount(); i++)
            if (template.GetComponentAtIndex(i) is var other && other.GetType() == componentType && before-- == 0) return other;
        return null;
    }

    static void Place(Transform transform, Transform template, Transform? parent)
    {
        transform.SetParent(parent, false);
        // Otherwise the object would stay in the pool's own scene, which is never unloaded.
        if (parent == null) Scene.active.Take(transform.sceneObject);
        CopyLocalPose(transform, template);
    }

    internal static void CopyLocalPose(Transform transform, Transform template)
    {
        transform.SetLocalPositionAndRotation(template.localPosition, template.localRotation);
        transform.localScale = template.localScale;
        if (transform is not RectTransform own || template is not RectTransform first) return;
        own.anchorMin = first.anchorMin;
        own.anchorMax = first.anchorMax;
        own.pivot = first.pivot;
        own.sizeDelta = first.sizeDelta;
        own.anchoredPosition = first.anchoredPosition;
    }

    void ReturnToPool(SceneObject instance)
    {
        Transform? parent = instance.transform.parent;
        if (parent != null && (parent!.sceneObject == _root || parent.sceneObject == _canvas)) return; // the object was released before
        if (_root == null || !_instances.Remove(instance.instanceId, out InUse use) || !_pools.TryGetValue(use.Template, out Pool? pool)
            || instance.isEnding) // it is already being destroyed
        {
            Object.Destroy(instance);
            return;
        }
        Recycle(instance);
        if (instance.transform is RectTransform)
        {
            instance.transform.SetParent(_canvas!.transform, false);
        }
        else
        {
            instance.SetActive(false);
            instance.transform.SetParent(_root!.transform, false);
        }
        pool.Members.Add(new Member(instance, use.Reference));
    }

    static void Recycle(SceneObject instance)
    {
        List<IRecyclable> parts = ListPool<IRecyclable>.Alloc();
        instance.GetComponentsInChildren(false, parts);
        foreach (IRecyclable part in parts) part.OnRecycle();
        ListPool<IRecyclable>.Release(parts);
    }

    /// <summary>Returns whether there are unused objects. First removes destroyed ones from the end of the list.</summary>
    static bool HasMember(Pool pool)
    {
        while (pool.Members.Count > 0 && pool.Members[^1].Object == null)
            pool.Members.RemoveAt(pool.Members.Count - 1);
        return pool.Members.Count > 0;
    }

    void Forget(int template)
    {
        if (_pools.Remove(template, out Pool? pool)) DestroyAll(pool);
    }

    void ForgetAll()
    {
        _instances.Clear();
        foreach (Pool pool in _pools.Values) DestroyAll(pool);
        _pools.Clear();
    }

    static void DestroyAll(Pool pool)
    {
        foreach (Member member in pool.Members) Object.Destroy(member.Object);
        ListPool<Member>.Release(pool.Members);
    }
}
