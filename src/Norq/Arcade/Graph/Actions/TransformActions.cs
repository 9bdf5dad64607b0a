/*
 * Moves and turns objects from an event graph. The actions do their work within OnEnter and fail
 * without changing anything if a transform they need is missing or destroyed. Translating and
 * rotating are relative, so their effect adds up when they are repeated. The other actions assign
 * absolute world values, so repeating them with the same input changes nothing more.
 */
using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Data"), ArcadeActionDescription("将 {variable} 移动 {translation} ")]
public sealed partial class TranslateData : ActionData
{
    public ArcadeParamTransform variable = null!;
    public ArcadeParamVector3 translation = null!;

    protected internal override Action CreateAction() => new TranslateAction();
}

/// <summary>Moves an object along its own axes.</summary>
public sealed class TranslateAction : Action<TranslateData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.variable.Value is not { isDestroyed: false } moved) return Status.FAILURE;
        // The offset follows the object's rotation: after a quarter turn about the y axis, a
        // translation of (0, 0, 1) moves it along the world's x axis.
        moved.Translate(Data.translation.Value, Space.Self);
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Data"), ArcadeActionDescription("将 {variable} 旋转 rotaion")]
public sealed partial class RotateData : ActionData
{
    public ArcadeParamTransform variable = null!;
    /// <summary>In degrees about the object's own axes.</summary>
    public ArcadeParamVector3 rotation = null!;

    protected internal override Action CreateAction() => new RotateAction();
}

public sealed class RotateAction : Action<RotateData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.variable.Value is not { isDestroyed: false } turned) return Status.FAILURE;
        // Adds to the current rotation, so two runs with (0, 45, 0) turn the object by 90 degrees
        // about its own y axis.
        turned.Rotate(Data.rotation.Value, Space.Self);
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Data"), ArcadeActionDescription("将 {variable} 的世界位置设置为 {translation}。")]
public sealed partial class SetPositionData : ActionData
{
    public ArcadeParamTransform variable = null!;
    /// <summary>
    /// Despite its name this is a destination in world space, not an offset from the current
    /// position.
    /// </summary>
    public ArcadeParamVector3 translation = null!;

    protected internal override Action CreateAction() => new SetPositionAction();
}

public sealed class SetPositionAction : Action<SetPositionData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.variable.Value is not { isDestroyed: false } moved) return Status.FAILURE;
        // A world position, so the object ends up at the same place whatever its parent is.
        moved.position = Data.translation.Value;
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Data"), ArcadeActionDescription("将 {target} 的位置赋值给 {variable} 。")]
public sealed partial class SetPositionWithTransformData : ActionData
{
    /// <summary>
    /// The first transform is written and the second is only read; swapping them would move the
    /// wrong object.
    /// </summary>
    public ArcadeParamTransform variable = null!, target = null!;

    protected internal override Action CreateAction() => new SetPositionWithTransformAction();
}

public sealed class SetPositionWithTransformAction : Action<SetPositionWithTransformData>
{
    public override Status OnEnter(Director director)
    {
        // Both transforms are checked before the assignment, as either can be destroyed while the
        // graph still refers to it.
        if (Data.variable.Value is not { isDestroyed: false } moved
            || Data.target.Value is not { isDestroyed: false } target) return Status.FAILURE;
        // Copies the position once. The object doesn't follow the target afterwards, and keeps its
        // own rotation and scale.
        moved.position = target.position;
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Data"), ArcadeActionDescription("将 {target} 的位置、旋转赋值给 {variable} 。")]
public sealed partial class SetTransformData : ActionData
{
    public ArcadeParamTransform variable = null!, target = null!;

    protected internal override Action CreateAction() => new SetTransformAction();
}

public sealed class SetTransformAction : Action<SetTransformData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.variable.Value is not { isDestroyed: false } moved
            || Data.target.Value is not { isDestroyed: false } target) return Status.FAILURE;
        // Takes over world position and rotation but not the scale, so objects of different size
        // keep their proportions.
        moved.SetPositionAndRotation(target.position, target.rotation);
        return Status.SUCCESS;
    }
}
