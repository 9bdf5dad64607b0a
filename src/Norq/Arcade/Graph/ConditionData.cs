using Engine;

namespace Norq.Arcade;

/// <summary>When an event starts.</summary>
[Stored, Shared]
public abstract partial class ConditionData
{
    public virtual string GetName() => GetType().Name.Replace("ConditionData", "");
}

/// <summary>Never.</summary>
[Stored]
public sealed partial class EmptyConditionData : ConditionData;

/// <summary>A collider comes to an actor.</summary>
[Stored, ArcadeDataClassification("Game")]
public sealed partial class OnCollisionConditionData : ConditionData
{
    public ArcadeParamActor actor = new();
    public ArcadeParamCollider collider = new();
    /// <summary>Nothing happens while this object is off.</summary>
    public ArcadeParamSceneObject active = new();
    /// <summary>Switches the collider off.</summary>
    public bool once;
}

/// <summary>A collider comes to this actor, to one of these, or to one with all of these tags.</summary>
[Stored, ArcadeDataClassification("Game")]
public sealed partial class OnCollisionWithFiltersConditionData : ConditionData
{
    public ArcadeParamActor actor = new();
    public ArcadeParamListActor actors = new();
    [ArcadeFilter("TEAM")] public ArcadeParamFilterContainer filters = new();
    public ArcadeParamCollider collider = new();
    /// <summary>Gets the actor.</summary>
    public ArcadeParamActor? saveToVariable = new();
    public ArcadeParamSceneObject active = new();
    public bool once;
}

/// <summary>An action or the scene tells a label.</summary>
[Stored, ArcadeDataClassification("Game")]
public sealed partial class OnReceiveEventConditionData : ConditionData
{
    public ArcadeParamSceneObject label = null!;
}

[Stored, ArcadeDataClassification("Game")]
public sealed partial class OnClickConditionData : ConditionData
{
    public ArcadeParamCollider collider = null!;
}

/// <summary>A script fires this name.</summary>
[Stored]
public sealed partial class LuaConditionData : ConditionData
{
    public string name = "";
    public ArcadeParam[] parameters = [];

    public override string GetName() => name;
}

/// <summary>A timeline passes a label.</summary>
[Stored, ArcadeDataClassification("Timeline")]
public sealed partial class TimelineEventConditionData : ConditionData
{
    public ArcadeParamPlayableDirector director = null!;
    public ArcadeParamString label = null!;
}
