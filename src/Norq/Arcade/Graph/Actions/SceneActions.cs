/*
 * Lets an event graph wait, switch scene objects and animators, fire animator triggers, and create
 * or destroy instances. Only the wait spans frames: it stores a start time and compares it with
 * the clock in OnExecute. The others finish in OnEnter, and fail if the object they need is
 * missing or destroyed. An instance can pass from one action to another through a parameter, which
 * InstantiateAction fills and DestroyAction clears.
 */
using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Game"), ArcadeActionContinuous]
[ArcadeActionDescription("等待 {duration} 秒。不受时间缩放影响: {useUnscaleTime}.")]
public sealed partial class WaitForSecondsData : ActionData
{
    public ArcadeParamFloat duration = null!;
    public bool useUnscaleTime;

    protected internal override Action CreateAction() => new WaitForSecondsAction();
}

public sealed class WaitForSecondsAction : Action<WaitForSecondsData>
{
    /// <summary>
    /// The clock's reading at the start, not the time that has passed, so nothing has to be added
    /// up per frame.
    /// </summary>
    double _time;

    public override Status OnEnter(Director director)
    {
        _time = Now;
        return Status.RUNNING;
    }

    /// <summary>
    /// The comparison is strict: a wait of 2 that starts at 10 ends at the first reading above 12,
    /// and a wait of 0 ends only once the clock has moved on.
    /// </summary>
    public override Status OnExecute(Director director) => Now - _time > Data.duration.Value ? Status.SUCCESS : Status.RUNNING;

    /// <summary>
    /// Start and current time must come from the same clock, so the flag must not change during a
    /// wait.
    /// </summary>
    double Now => Data.useUnscaleTime ? Time.unscaledTime : Time.time;
}

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("将SceneObject: {target} 的激活状态设置为 {active}。")]
public sealed partial class SetActiveData : ActionData
{
    public ArcadeParamSceneObject target = null!;
    public bool active;

    protected internal override Action CreateAction() => new SetActiveAction();
}

public sealed class SetActiveAction : Action<SetActiveData>
{
    public override Status OnEnter(Director director)
    {
        // A reference can outlive its object, so a null check alone would not be enough.
        if (Data.target.Value is not { isDestroyed: false } target) return Status.FAILURE;
        target.SetActive(Data.active);
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("将Animator: {target} 的激活状态设置为 {active}。")]
public sealed partial class SetAnimatorActiveData : ActionData
{
    public ArcadeParamAnimator target = null!;
    public bool active;

    protected internal override Action CreateAction() => new SetAnimatorActive();
}

public sealed class SetAnimatorActive : Action<SetAnimatorActiveData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.target.Value is not { isDestroyed: false } target) return Status.FAILURE;
        // Switches just the animator component; its scene object stays as active as it was.
        target.enabled = Data.active;
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("触发 Animator: {target} 的触发器 {name}。")]
public sealed partial class SetAnimatorTriggerData : ActionData
{
    public ArcadeParamAnimator target = null!;
    public string name = "";

    protected internal override Action CreateAction() => new SetAnimatorTrigger();
}

public sealed class SetAnimatorTrigger : Action<SetAnimatorTriggerData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.target.Value is not { isDestroyed: false } target) return Status.FAILURE;
        // Success means that the trigger was set, not that the animation it starts has finished.
        target.SetTrigger(Data.name);
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Game")]
[ArcadeActionDescription("实例化预制体 {template} 到 {destination}，并将实例保存到变量 {saveToVariable}。")]
public sealed partial class InstantiateData : ActionData
{
    public ArcadeParamSceneObject template = null!;
    public ArcadeParamTransform? destination;
    /// <summary>
    /// Null if the graph doesn't need the instance afterwards.
    /// </summary>
    [ArcadeBlackboardParameter] public ArcadeParamSceneObject? saveToVariable;

    protected internal override Action CreateAction() => new InstantiateAction();
}

/// <summary>Creates an instance of the template, or reuses one from the pool, and makes it a child of the director.</summary>
public sealed class InstantiateAction : Action<InstantiateData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.template.Value is not { isDestroyed: false } template) return Status.FAILURE;
        // The instance stays inactive until it has been placed, so that its components don't
        // become active at the wrong position.
        SceneObject instance = SceneObjectPool.AllocInactive(template, director.transform);
        if (Data.destination?.Value is { isDestroyed: false } destination)
        {
            instance.transform.SetPositionAndRotation(destination.position, destination.rotation);
            // Position and rotation are world values, but the scale is local and so counts
            // relative to the director. Under a director scaled by 2, a destination scale of 1
            // gives an instance of twice the template's size.
            instance.transform.localScale = destination.localScale;
        }
        instance.SetActive(true);
        // Assigned after activation, so code that runs while the instance is being activated still
        // finds the variable's previous value.
        if (Data.saveToVariable is { } variable) variable.Value = instance;
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Game"), ArcadeActionDescription("等待 {duration} 秒后销毁实例 {instance}。")]
public sealed partial class DestroyData : ActionData
{
    public ArcadeParamSceneObject instance = null!;
    public ArcadeParamFloat duration = null!;

    protected internal override Action CreateAction() => new DestroyAction();
}

/// <summary>
/// Destroys an object after a delay, instead of returning it to the pool. The parameter that refers to the object is cleared immediately.
/// </summary>
public sealed class DestroyAction : Action<DestroyData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.instance.Value is not { isDestroyed: false } instance) return Status.FAILURE;
        Object.Destroy(instance, Data.duration.Value);
        // Clearing the parameter makes a second run fail at the check above, instead of scheduling
        // the same object again during the delay.
        Data.instance.Value = null!;
        return Status.SUCCESS;
    }
}
