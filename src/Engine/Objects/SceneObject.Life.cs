using System.Collections.Generic;

namespace Engine;

public sealed partial class SceneObject
{
    bool _isSwitchedOff;

    /// <summary>Active with all ancestors, in a scene. Kept up to date from above.</summary>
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

    /// <summary>Without notices, for objects that no scene knows yet.</summary>
    internal void SetActiveSilently(bool value) => _isSwitchedOff = !value;

    /// <summary>
    /// Brings the activity of this object and of all below it in line with what is above.
    /// Everybody is created before the first is enabled.
    /// </summary>
    internal void SettleActivity()
    {
        List<Component> met = Scratch<Component>.Rent();
        SpreadActivity(met);
        TellActivity(met);
        Scratch<Component>.Return(met);
    }

    /// <summary>Collects the components that a change concerns, in the order of the hierarchy.</summary>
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

    /// <summary>Notices may change anything, so each component looks for itself whether it still has news.</summary>
    internal static void TellActivity(List<Component> met)
    {
        for (int i = 0; i < met.Count; i++)
            if (met[i].owner.isActive) met[i].Create();
        for (int i = 0; i < met.Count; i++) met[i].Settle();
    }

    /// <summary>All are disabled, then all hear the last notice, then all are gone.</summary>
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
            if (leaving[i].SayFarewellBelow(leaving)) i = -1; // a notice has brought somebody: look at all again
        foreach (SceneObject obj in leaving) obj.Vanish();
    }

    /// <summary>From the top down. Who has heard it goes, wherever a notice may take it; the others can still be saved.</summary>
    void SayFarewell(List<SceneObject> leaving)
    {
        isEnding = true;
        leaving.Add(this);
        for (int i = 0; i < _componentCount; i++)
        {
            if (!_components[i].isCreated) continue;
            _components[i].SayFarewell();
            i = -1; // a notice may have taken some away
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
        if (parent is not { isDestroyed: true }) // or it has gone with that
        {
            rawTransform.Leave();
            parent?.OnChildrenChanged();
        }
        for (int i = 0; i < _componentCount; i++) _components[i].Retire();
        if (hasId) s_byId.TryRemove(instanceId, out _);
        isDestroyed = true;
    }
}
