using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("触发事件 {label}。")]
public sealed partial class FireEventData : ActionData
{
    public ArcadeParamSceneObject label = null!;

    protected internal override Action CreateAction() => new FireEventAction();
}

/// <summary>Fires a label, which all directors receive.</summary>
public sealed class FireEventAction : Action<FireEventData>
{
    /// <summary>Shared by all directors: a script that sets a function here replaces them until it restores the previous value.</summary>
    public static System.Action<SceneObject?>? OnFire;

    public override Status OnEnter(Director director)
    {
        OnFire?.Invoke(Data.label.Value);
        return Status.SUCCESS;
    }
}
