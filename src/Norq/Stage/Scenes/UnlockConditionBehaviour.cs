using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Conditions that the player's progress must meet before an object is shown or unlocked.</summary>
[Stored]
public sealed partial class UnlockConditionBehaviour : Behaviour
{
    public int UID;
    public UnlockCondition[] visibleConditions = [], unlockConditions = [];

    /// <summary>
    /// Activates or deactivates objects in the hierarchy, depending on whether their <see cref="visibleConditions"/> are met. Returns the
    /// components whose objects were deactivated by this call.
    /// </summary>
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

    public bool Validate(UnlockValues? values) => AreMet(visibleConditions, values);
    public bool Unlock(UnlockValues? values) => AreMet(unlockConditions, values);

    bool AreMet(UnlockCondition[] conditions, UnlockValues? values) => enabled && Array.TrueForAll(conditions, one =>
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
    /// <summary>True if <see cref="UnlockValues"/> must not contain the value; false if it must contain it.</summary>
    public bool inverse;
}

/// <summary>
/// The player's progress, as pairs of a name and a number. Scripts add the pairs, and an <see cref="UnlockCondition"/> checks whether a
/// certain pair was added.
/// </summary>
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
