using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Shows an object once the player has come far enough.</summary>
[Stored]
public sealed partial class UnlockConditionBehaviour : Engine.Behaviour
{
    public int UID;
    public UnlockCondition[] visibleConditions = [], unlockConditions = [];

    public static List<UnlockConditionBehaviour> ValidateChildren(Transform root, UnlockValues values) => [];

    public bool Validate(UnlockValues values) => false;
    public bool Unlock(UnlockValues values) => false;
}

[Stored]
public partial struct UnlockCondition
{
    public string name;
    public int value;
    /// <summary>Holds while the player doesn't have the value.</summary>
    public bool inverse;
}
