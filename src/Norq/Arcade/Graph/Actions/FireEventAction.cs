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
    /// Called when an event with a label is fired. Scripts should add handlers instead of replacing the delegate, because directors
    /// subscribe to it.
    /// </summary>
    public static System.Action<SceneObject?>? OnFire;

    public override Status OnEnter(Director director)
    {
        OnFire?.Invoke(Data.label.Value);
        return Status.SUCCESS;
    }
}
