using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("触发事件 {label}。")]
public sealed partial class FireEventData : ActionData
{
    public ArcadeParamSceneObject label = null!;

    protected internal override Action CreateAction() => new FireEventAction();
}

/// <summary>Fires the event with the given label, which is a scene object. All directors receive it.</summary>
public sealed class FireEventAction : Action<FireEventData>
{
    /// <summary>
    /// Called with the label of each event that is fired. All directors subscribe to this: if a script replaces the whole value, they
    /// receive no events until it restores the previous one.
    /// </summary>
    public static System.Action<SceneObject?>? OnFire;

    public override Status OnEnter(Director director)
    {
        OnFire?.Invoke(Data.label.Value);
        return Status.SUCCESS;
    }
}
