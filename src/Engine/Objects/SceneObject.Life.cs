using System.Collections.Generic;

namespace Engine;

public sealed partial class SceneObject
{
    bool _isSwitchedOff;

    /// <summary>
    /// Whether the object is in a scene, and neither the object nor any of its ancestors is deactivated or being destroyed.
    /// </summary>
    internal bool isActive;

    public bool activeSelf
    {
        get
        {
            CheckAlive();
            return !_isSwitchedOff;
        }
    }

    public bool activeInHierarchy
    {
        get
        {
            CheckAlive();
            return isActive;
        }
    }

    public void SetActive(bool value)
    {
        CheckAlive();
        if (_isSwitchedOff == !value) return;
        _isSwitchedOff = !value;
        UpdateActivity();
        if (!isDestroyed) rawTransform.parentOrNull?.OnChildrenChanged();
    }

    /// <summary>Sets <see cref="activeSelf"/> without any callbacks, for objects that aren't in a scene yet.</summary>
    internal void SetActiveSilently(bool value) => _isSwitchedOff = !value;

    /// <summary>
    /// Updates whether this object and its descendants are active, and calls their components' callbacks.
    /// Calls OnCreate on all components before it calls OnEnable on any of them.
    /// </summary>
    internal void UpdateActivity()
    {
        List<Component> affected = Scratch<Component>.Rent();
        PropagateActivity(affected);
        NotifyActivity(affected);
        Scratch<Component>.Return(affected);
    }

    /// <summary>Updates <see cref="isActive"/> of this object and its descendants.</summary>
    /// <param name="affected">Receives the components whose callbacks may have to be called now, parents first.</param>
    internal void PropagateActivity(List<Component> affected)
    {
        bool isNowActive = !_isSwitchedOff && !isEnding
            && (rawTransform.parentOrNull is { } parent ? parent.owner.isActive : rawTransform.sceneData is not null);
        if (isNowActive == isActive) return;
        isActive = isNowActive;
        foreach (Component component in Components)
            if (component.type.hasCallbacks) affected.Add(component);
        for (int i = 0; i < rawTransform.childCount; i++) rawTransform.ChildAt(i).owner.PropagateActivity(affected);
    }

    /// <summary>
    /// Calls OnCreate, OnEnable and OnDisable where they are due. This is checked right before each call, as earlier callbacks can change
    /// anything.
    /// </summary>
    internal static void NotifyActivity(List<Component> affected)
    {
        for (int i = 0; i < affected.Count; i++)
            if (affected[i].owner.isActive) affected[i].Create();
        for (int i = 0; i < affected.Count; i++) affected[i].UpdateEnabled();
    }

    /// <summary>Calls OnDisable in the whole hierarchy, then OnDestroy, and removes the objects last.</summary>
    private protected override void RunEnd()
    {
        List<SceneObject> ending = Scratch<SceneObject>.Rent();
        BeginDestruction(ending);
        FinishDestruction(ending);
        Scratch<SceneObject>.Return(ending);
    }

    internal void BeginDestruction(List<SceneObject> ending)
    {
        isEnding = true;
        UpdateActivity();
        CallOnDestroy(ending);
    }

    internal static void FinishDestruction(List<SceneObject> ending)
    {
        for (int i = 0; i < ending.Count; i++)
            if (ending[i].CallOnDestroyInChildren(ending)) i = -1; // a callback has added children: check all again
        foreach (SceneObject obj in ending) obj.FinishDestruction();
    }

    /// <summary>
    /// Calls OnDestroy on the components of this object, then on those of its descendants.
    /// A callback can save a descendant by moving it out of the hierarchy before the descendant's own OnDestroy.
    /// </summary>
    void CallOnDestroy(List<SceneObject> ending)
    {
        isEnding = true;
        ending.Add(this);
        for (int i = 0; i < _componentCount; i++)
        {
            if (!_components[i].isCreated) continue;
            _components[i].CallOnDestroy();
            i = -1; // start again: a callback may have removed components
        }
        CallOnDestroyInChildren(ending);
    }

    bool CallOnDestroyInChildren(List<SceneObject> ending)
    {
        bool hasNew = false;
        for (int i = 0; i < rawTransform.childCount; i++)
        {
            SceneObject child = rawTransform.ChildAt(i).owner;
            if (child.isEnding) continue;
            hasNew = true;
            child.CallOnDestroy(ending);
        }
        return hasNew;
    }

    void FinishDestruction()
    {
        Transform? parent = rawTransform.parentOrNull;
        if (parent is not { isDestroyed: true }) // a destroyed parent needs no update
        {
            rawTransform.RemoveFromParent();
            parent?.OnChildrenChanged();
        }
        for (int i = 0; i < _componentCount; i++) _components[i].FinishDestruction();
        if (hasId) s_byId.TryRemove(instanceId, out _);
        isDestroyed = true;
    }
}
