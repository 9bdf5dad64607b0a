using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("触发事件 {label}。")]
public sealed partial class FireEventData : ActionData
{
    public ArcadeParamSceneObject label = null!;

    protected internal override Action CreateAction() => new FireEventAction();
}

/// <summary>Fires an event that directors receive. The event is identified by a scene object instead of a name.</summary>
public sealed class FireEventAction : Action<FireEventData>
{
    /// <summary>
    /// Called when an event with a label is fired. Directors subscribe to this delegate. If a script replaces it instead of adding a
    /// handler, these directors don't receive such events until the script restores it.
    /// </summary>
    public static System.Action<SceneObject?>? OnFire;

    public override Status OnEnter(Director director)
    {
        OnFire?.Invoke(Data.label.Value);
        return Status.SUCCESS;
    }
}
