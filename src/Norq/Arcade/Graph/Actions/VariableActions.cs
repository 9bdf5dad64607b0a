/*
 * Actions that write one result into parameters of the event graph: a random number, a point, a
 * boolean or an emptied list. The data classes hold the authored parameters, and CreateAction
 * supplies the matching action when the director has no idle instance left to reuse. All work
 * happens in OnEnter, which returns SUCCESS or FAILURE and never RUNNING. Later actions that refer
 * to the same parameter instance then see the result.
 */
using System;
using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Base")]
[ArcadeActionDescription("随机生成范围在 {min} 和 {max} 之间的浮点数，并将结果存储在 {value} 中。")]
public sealed partial class RandomFloatData : ActionData
{
    public ArcadeParamFloat min = null!, max = null!;
    [ArcadeBlackboardParameter] public ArcadeParamFloat? value;

    protected internal override Action CreateAction() => new RandomFloatAction();
}

public sealed class RandomFloatAction : Action<RandomFloatData>
{
    public override Status OnEnter(Director director)
    {
        // Without a target there is nowhere to store a number, so the action fails before drawing
        // one.
        if (Data.value is not { } variable) return Status.FAILURE;
        float a = Data.min.Value, b = Data.max.Value;
        // Sorting the bounds lets authors enter them in either order: min 5 and max 2 draw from 2
        // to 5.
        variable.Value = MainRandom.Range(Math.Min(a, b), Math.Max(a, b));
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Math")]
[ArcadeActionDescription("在 {variable} 中采样一个点，并将结果保存到 {saveToVector} 和 {saveToTransform}。")]
public sealed partial class SamplePointInCircleData : ActionData
{
    public ArcadeParamSphereCollider variable = null!;
    [ArcadeBlackboardParameter, FormerName("appendTo")] public ArcadeParamVector3 saveToVector = null!;
    public ArcadeParamTransform? saveToTransform;

    protected internal override Action CreateAction() => new SamplePointInCircleAction();
}

/// <summary>
/// Chooses a random point in a horizontal square around the object of a sphere collider. The square is as wide as the sphere would be
/// without the object's scale.
/// </summary>
public sealed class SamplePointInCircleAction : Action<SamplePointInCircleData>
{
    public override Status OnEnter(Director director)
    {
        // The pattern rejects null as well as a destroyed collider, so nothing is written on
        // failure.
        if (Data.variable.Value is not { isDestroyed: false } sphere) return Status.FAILURE;
        // The two offsets are drawn independently: with radius 2 each lies between -2 and 2, so a
        // corner point is about 2.83 away.
        float radius = sphere.radius, x = MainRandom.Range(-radius, radius), z = MainRandom.Range(-radius, radius);
        // A y offset of 0 keeps the point at the height of the collider's object.
        Vector3 sample = sphere.transform.position + new Vector3(x, 0, z);
        Data.saveToVector.Value = sample;
        // Moving an object is optional: if it is missing or destroyed, the action still succeeds
        // with the vector stored.
        if (Data.saveToTransform?.Value is { isDestroyed: false } moved) moved.position = sample;
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Math"), ArcadeActionDescription("将 {variable} 的位置采样到 {saveToVector}。")]
public sealed partial class SamplePointData : ActionData
{
    public ArcadeParamTransform variable = null!;
    [ArcadeBlackboardParameter, FormerName("appendTo")] public ArcadeParamVector3 saveToVector = null!;

    protected internal override Action CreateAction() => new SamplePointAction();
}

public sealed class SamplePointAction : Action<SamplePointData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.variable.Value is not { isDestroyed: false } place) return Status.FAILURE;
        Data.saveToVector.Value = place.position;
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Data"), ArcadeActionDescription("将 {variable} 设为 {boolean}。")]
public sealed partial class SetBooleanData : ActionData
{
    public ArcadeParamBool variable = null!;
    public bool boolean;

    protected internal override Action CreateAction() => new SetBooleanAction();
}

public sealed class SetBooleanAction : Action<SetBooleanData>
{
    public override Status OnEnter(Director director)
    {
        Data.variable.Value = Data.boolean;
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Actor"), ArcadeActionDescription("将角色列表： {variable} 清空。")]
public sealed partial class ClearActorListData : ActionData
{
    public ArcadeParamListActor variable = null!;

    protected internal override Action CreateAction() => new ClearActorListAction();
}

/// <summary>Empties the list instead of replacing it, so it becomes empty for all parameters that share it.</summary>
public sealed class ClearActorListAction : Action<ClearActorListData>
{
    public override Status OnEnter(Director director)
    {
        // Only a missing list fails; a list that is already empty succeeds.
        if (Data.variable.Value is not { } actors) return Status.FAILURE;
        actors.Clear();
        return Status.SUCCESS;
    }
}
