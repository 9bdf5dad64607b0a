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
    /// <summary>
    /// Called with each label that is fired. All directors subscribe to it: if a script replaces the whole value, they receive no labels
    /// until it restores the previous one.
    /// </summary>
    public static System.Action<SceneObject?>? OnFire;

    public override Status OnEnter(Director director)
    {
        OnFire?.Invoke(Data.label.Value);
        return Status.SUCCESS;
    }
}
