using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("触发事件 {label}。")]
public sealed partial class FireEventData : ActionData
{
    public ArcadeParamSceneObject label = null!;

    protected internal override Action CreateAction() => new FireEventAction();
}

/// <summary>Tells all directors of a label.</summary>
public sealed class FireEventAction : Action<FireEventData>
{
    /// <summary>One slot for all: a script that puts a function here takes the directors' place until it gives it back.</summary>
    public static System.Action<SceneObject?>? OnFire;

    public override Status OnEnter(Director director)
    {
        OnFire?.Invoke(Data.label.Value);
        return Status.SUCCESS;
    }
}
