using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Shows an object once the player has come far enough. While it is off it decides nothing.</summary>
[Stored]
public sealed partial class UnlockConditionBehaviour : Behaviour
{
    public int UID;
    public UnlockCondition[] visibleConditions = [], unlockConditions = [];

    /// <summary>Shows and hides everything below. Returns what was to be seen until now and no longer is.</summary>
    public static List<UnlockConditionBehaviour> ValidateChildren(Transform root, UnlockValues? values)
    {
        List<UnlockConditionBehaviour> all = ListPool<UnlockConditionBehaviour>.Alloc(), hidden = [];
        root.GetComponentsInChildren(true, all);
        foreach (UnlockConditionBehaviour gate in all)
        {
            if (!gate.enabled) continue;
            bool isVisible = gate.Validate(values);
            if (!isVisible && gate.sceneObject.activeSelf) hidden.Add(gate);
            gate.sceneObject.SetActive(isVisible);
        }
        ListPool<UnlockConditionBehaviour>.Release(all);
        return hidden;
    }

    public static void ActiveAll(Transform root)
    {
        foreach (UnlockConditionBehaviour gate in root.GetComponentsInChildren<UnlockConditionBehaviour>(true))
            if (gate.enabled) gate.sceneObject.SetActive(true);
    }

    public bool Validate(UnlockValues? values) => Hold(visibleConditions, values);
    public bool Unlock(UnlockValues? values) => Hold(unlockConditions, values);

    bool Hold(UnlockCondition[] conditions, UnlockValues? values) => enabled && Array.TrueForAll(conditions, one =>
        (values ?? throw new ArgumentNullException(nameof(values))).Contains(one.name, one.value) != one.inverse);

    protected override void OnCreate()
    {
        if (UID == 0) UID = sceneObject.instanceId;
    }
}

[Stored]
public partial struct UnlockCondition
{
    public string name;
    public int value;
    /// <summary>Holds while the player doesn't have the value.</summary>
    public bool inverse;
}

/// <summary>What a player has, by name.</summary>
public sealed class UnlockValues
{
    readonly Dictionary<string, HashSet<int>> _values = [];

    public void Set(string name, int value)
    {
        if (!_values.TryGetValue(name, out HashSet<int>? values)) _values.Add(name, values = []);
        values.Add(value);
    }

    public void Clear() => _values.Clear();
    public bool Contains(string name, int value) => _values.TryGetValue(name, out HashSet<int>? values) && values.Contains(value);
}
