using System.Collections.Generic;

namespace Engine;

public sealed partial class SceneObject
{
    bool _isSwitchedOff;

    /// <summary>Whether the object is in a scene and active with all its ancestors. Updated from the ancestors down.</summary>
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
        SettleActivity();
        if (!isDestroyed) rawTransform.parentOrNull?.OnChildrenChanged();
    }

    /// <summary>Sets the state without any callbacks, for objects that aren't in a scene yet.</summary>
    internal void SetActiveSilently(bool value) => _isSwitchedOff = !value;

    /// <summary>
    /// Updates whether this object and its descendants are active, and calls their components' callbacks.
    /// All components are created before the first is enabled.
    /// </summary>
    internal void SettleActivity()
    {
        List<Component> met = Scratch<Component>.Rent();
        SpreadActivity(met);
        TellActivity(met);
        Scratch<Component>.Return(met);
    }

    /// <summary>Updates <see cref="isActive"/> from this object down. Collects affected components in hierarchy order.</summary>
    internal void SpreadActivity(List<Component> met)
    {
        bool isNowActive = !_isSwitchedOff && !isEnding
            && (rawTransform.parentOrNull is { } parent ? parent.owner.isActive : rawTransform.sceneData is not null);
        if (isNowActive == isActive) return;
        isActive = isNowActive;
        foreach (Component component in Components)
            if (component.type.hearsNotices) met.Add(component);
        for (int i = 0; i < rawTransform.childCount; i++) rawTransform.ChildAt(i).owner.SpreadActivity(met);
    }

    /// <summary>Callbacks can change anything, so each component checks again which of its callbacks are due.</summary>
    internal static void TellActivity(List<Component> met)
    {
        for (int i = 0; i < met.Count; i++)
            if (met[i].owner.isActive) met[i].Create();
        for (int i = 0; i < met.Count; i++) met[i].Settle();
    }

    /// <summary>Disables all components first, then calls OnDestroy on all, then removes the objects.</summary>
    private protected override void RunEnd()
    {
        List<SceneObject> leaving = Scratch<SceneObject>.Rent();
        TakeLeave(leaving);
        Vanish(leaving);
        Scratch<SceneObject>.Return(leaving);
    }

    internal void TakeLeave(List<SceneObject> leaving)
    {
        isEnding = true;
        SettleActivity();
        SayFarewell(leaving);
    }

    internal static void Vanish(List<SceneObject> leaving)
    {
        for (int i = 0; i < leaving.Count; i++)
            if (leaving[i].SayFarewellBelow(leaving)) i = -1; // a callback has added children: check all again
        foreach (SceneObject obj in leaving) obj.Vanish();
    }

    /// <summary>
    /// Calls OnDestroy from the top down. An object that has got this call is destroyed, even if a callback moves it elsewhere.
    /// Callbacks can still save the others by moving them away.
    /// </summary>
    void SayFarewell(List<SceneObject> leaving)
    {
        isEnding = true;
        leaving.Add(this);
        for (int i = 0; i < _componentCount; i++)
        {
            if (!_components[i].isCreated) continue;
            _components[i].SayFarewell();
            i = -1; // a callback may have removed components
        }
        SayFarewellBelow(leaving);
    }

    bool SayFarewellBelow(List<SceneObject> leaving)
    {
        bool isNews = false;
        for (int i = 0; i < rawTransform.childCount; i++)
        {
            SceneObject child = rawTransform.ChildAt(i).owner;
            if (child.isEnding) continue;
            isNews = true;
            child.SayFarewell(leaving);
        }
        return isNews;
    }

    void Vanish()
    {
        Transform? parent = rawTransform.parentOrNull;
        if (parent is not { isDestroyed: true }) // a destroyed parent needs no update
        {
            rawTransform.Leave();
            parent?.OnChildrenChanged();
        }
        for (int i = 0; i < _componentCount; i++) _components[i].Retire();
        if (hasId) s_byId.TryRemove(instanceId, out _);
        isDestroyed = true;
    }
}
