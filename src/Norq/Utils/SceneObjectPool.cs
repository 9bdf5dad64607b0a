using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Keeps released objects by the template that they were made of, for the next who wants one.
/// It destroys what it didn't hand out, and holds neither templates nor what is in use: both may be destroyed at any time.
/// </summary>
public sealed partial class SceneObjectPool : Behaviour, IGlobalSystem
{
    public static SceneObjectPool? Instance { get; private set; }

    /// <summary>An object that came from here. The reference goes with it, so that reuse allocates nothing.</summary>
    readonly record struct Member(SceneObject Object, WeakReference<SceneObject> Reference);

    sealed record Free(WeakReference<SceneObject> Template, List<Member> Members);

    readonly record struct InUse(int Template, WeakReference<SceneObject> Reference);

    readonly Dictionary<int, Free> _pools = [];
    readonly Dictionary<int, InUse> _instances = [];
    readonly List<(int Template, InstantiateOperation<SceneObject> Operation)> _instantiations = [];
    /// <summary>Both are inactive, so what waits below them is too.</summary>
    SceneObject? _root, _canvas;

    /// <summary>An active object with the template's local pose below the parent, or in the active scene.</summary>
    public static SceneObject Alloc(SceneObject template, Transform? parent = null)
    {
        SceneObject instance = AllocInactive(template, parent);
        instance.SetActive(true);
        return instance;
    }

    /// <summary>The same, but off: whoever has a place for it switches it on there. Some parts read their place only when they wake.</summary>
    public static SceneObject AllocInactive(SceneObject template, Transform? parent = null) => Live.Take(template, parent);

    /// <summary>Always makes a new one, in the frames to come.</summary>
    /// <param name="wake">Gets it while it is off, and switches it on in its place.</param>
    public static InstantiateOperation<SceneObject> AllocAsync(SceneObject template, Transform? parent, Action<SceneObject>? wake = null)
    {
        Live.FreeOf(template);
        InstantiateOperation<SceneObject> operation = Object.InstantiateAsync(template, 1, parent, made =>
        {
            KeepParts(made);
            made.SetActive(false);
            if (wake is null) made.SetActive(true);
            else wake(made);
        });
        Live._instantiations.Add((template.instanceId, operation));
        return operation;
    }

    public static void Release(SceneObject? instance)
    {
        if (instance == null) return;
        if (Instance == null)
            Object.Destroy(instance);
        else
            Instance.Park(instance!);
    }

    public static bool HasFree(SceneObject template) => Live._pools.TryGetValue(template.instanceId, out Free? free) && HasMember(free);

    /// <summary>Destroys what waits, and what is still in use once it is released.</summary>
    public static void Revoke(SceneObject template) => Live.Forget(template.instanceId);

    public static void Clear() => Live.ForgetAll();

    static SceneObjectPool Live => Instance ?? throw new InvalidOperationException("There is no pool of scene objects yet");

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

    Free FreeOf(SceneObject template)
    {
        if (template == null) throw new ArgumentNullException(nameof(template));
        if (!_pools.TryGetValue(template.instanceId, out Free? free))
            _pools.Add(template.instanceId, free = new Free(new(template), ListPool<Member>.Alloc()));
        return free;
    }

    SceneObject Take(SceneObject template, Transform? parent)
    {
        Free free = FreeOf(template);
        Member member;
        if (HasMember(free))
        {
            member = free.Members[^1];
            free.Members.RemoveAt(free.Members.Count - 1);
            Transform copy = member.Object.transform;
            Renew(copy, template.transform, copy);
            member.Object.SetActive(false); // those of the interface wait switched on
            Place(copy, template.transform, parent);
        }
        else
        {
            SceneObject made = Object.Instantiate(template, parent, static made => made.SetActive(false))!;
            KeepParts(made);
            member = new Member(made, new(made));
        }
        _instances[member.Object.instanceId] = new InUse(template.instanceId, member.Reference);
        return member.Object;
    }

    /// <summary>Parts that are to be destroyed after their last particle only go off: the next use needs them, too.</summary>
    static void KeepParts(SceneObject made)
    {
        List<ParticleSystem> parts = ListPool<ParticleSystem>.Alloc();
        made.GetComponentsInChildren(true, parts);
        foreach (ParticleSystem part in parts)
        {
            ParticleSystem.MainModule main = part.main;
            if (main.stopAction == ParticleSystemStopAction.Destroy && part.sceneObject != made)
                main.stopAction = ParticleSystemStopAction.Disable;
        }
        ListPool<ParticleSystem>.Release(parts);
    }

    static void Renew(Transform part, Transform? template, Transform copy)
    {
        SceneObject own = part.sceneObject;
        for (int i = 0; i < own.GetComponentCount(); i++)
            if (own.GetComponentAtIndex(i) is IReusable used) used.Renew(FindLike(own, i, template?.sceneObject), copy);
        for (int i = 0; i < part.childCount; i++)
            Renew(part.GetChild(i), i < template?.childCount ? template.GetChild(i) : null, copy);
    }

    /// <summary>The first, second or third of its kind also there. None for those that were added since.</summary>
    static Component? FindLike(SceneObject own, int place, SceneObject? template)
    {
        Type kind = own.GetComponentAtIndex(place).GetType();
        int before = 0;
        for (int i = 0; i < place; i++)
            if (own.GetComponentAtIndex(i).GetType() == kind) before++;
        for (int i = 0; i < template?.GetComponentCount(); i++)
            if (template.GetComponentAtIndex(i) is var other && other.GetType() == kind && before-- == 0) return other;
        return null;
    }

    static void Place(Transform transform, Transform template, Transform? parent)
    {
        transform.SetParent(parent, false);
        if (parent == null) Scene.active.Take(transform.sceneObject); // the pool's own scene never ends
        Pose(transform, template);
    }

    internal static void Pose(Transform transform, Transform template)
    {
        transform.SetLocalPositionAndRotation(template.localPosition, template.localRotation);
        transform.localScale = template.localScale;
        if (transform is not RectTransform own || template is not RectTransform first) return;
        (own.anchorMin, own.anchorMax, own.pivot) = (first.anchorMin, first.anchorMax, first.pivot);
        (own.sizeDelta, own.anchoredPosition) = (first.sizeDelta, first.anchoredPosition);
    }

    void Park(SceneObject instance)
    {
        Transform? parent = instance.transform.parent;
        if (parent != null && (parent!.sceneObject == _root || parent.sceneObject == _canvas)) return; // released before
        if (_root == null || !_instances.Remove(instance.instanceId, out InUse use) || !_pools.TryGetValue(use.Template, out Free? free)
            || instance.isEnding) // with the scene that it was in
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
        free.Members.Add(new Member(instance, use.Reference));
    }

    static void Recycle(SceneObject instance)
    {
        List<IRecyclable> parts = ListPool<IRecyclable>.Alloc();
        instance.GetComponentsInChildren(false, parts);
        foreach (IRecyclable part in parts) part.OnRecycle();
        ListPool<IRecyclable>.Release(parts);
    }

    /// <summary>Drops those that somebody else destroyed.</summary>
    static bool HasMember(Free free)
    {
        while (free.Members.Count > 0 && free.Members[^1].Object == null)
            free.Members.RemoveAt(free.Members.Count - 1);
        return free.Members.Count > 0;
    }

    void Forget(int template)
    {
        if (_pools.Remove(template, out Free? free)) Drop(free);
    }

    void ForgetAll()
    {
        _instances.Clear();
        foreach (Free free in _pools.Values) Drop(free);
        _pools.Clear();
    }

    static void Drop(Free free)
    {
        foreach (Member member in free.Members) Object.Destroy(member.Object);
        ListPool<Member>.Release(free.Members);
    }
}
