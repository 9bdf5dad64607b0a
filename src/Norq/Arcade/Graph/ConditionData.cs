using Engine;

namespace Norq.Arcade;

/// <summary>Defines when an event starts.</summary>
[Stored, Shared]
public abstract partial class ConditionData
{
    public virtual string GetName() => GetType().Name.Replace("ConditionData", "");
}

/// <summary>A condition that is never met.</summary>
[Stored]
public sealed partial class EmptyConditionData : ConditionData;

/// <summary>Is met when the given collider touches the given actor.</summary>
[Stored, ArcadeDataClassification("Game")]
public sealed partial class OnCollisionConditionData : ConditionData
{
    public ArcadeParamActor actor = new();
    public ArcadeParamCollider collider = new();
    /// <summary>The condition isn't met while <see cref="SceneObject.activeSelf"/> of this object is false.</summary>
    public ArcadeParamSceneObject active = new();
    /// <summary>Whether to disable the collider when the condition is met.</summary>
    public bool once;
}

/// <summary>Is met when the collider touches the given actor, one of the given actors, or an actor with all given tags.</summary>
[Stored, ArcadeDataClassification("Game")]
public sealed partial class OnCollisionWithFiltersConditionData : ConditionData
{
    public ArcadeParamActor actor = new();
    public ArcadeParamListActor actors = new();
    [ArcadeFilter("TEAM")] public ArcadeParamFilterContainer filters = new();
    public ArcadeParamCollider collider = new();
    /// <summary>The variable in which the actor that touched the collider is stored.</summary>
    public ArcadeParamActor? saveToVariable = new();
    public ArcadeParamSceneObject active = new();
    public bool once;
}

/// <summary>
/// Is met when the event with this label is fired, see <see cref="FireEventAction.OnFire"/>. Any scene object can serve as a label.
/// </summary>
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

/// <summary>
/// Is met when a script fires an event with this condition's <see cref="name"/>. Scripts can register a handler that rejects the event.
/// </summary>
[Stored]
public sealed partial class LuaConditionData : ConditionData
{
    public string name = "";
    public ArcadeParam[] parameters = [];

    public override string GetName() => name;
}

/// <summary>Is met when the given timeline raises <see cref="EventTrack.OnFire"/> with this label.</summary>
[Stored, ArcadeDataClassification("Timeline")]
public sealed partial class TimelineEventConditionData : ConditionData
{
    public ArcadeParamPlayableDirector director = null!;
    public ArcadeParamString label = null!;
}
