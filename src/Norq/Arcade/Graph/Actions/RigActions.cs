/*
 * Controls virtual cameras from an event graph: what they follow and look at, their movement along
 * a path, and shaking. Setting a target is done within OnEnter, whereas the path and the optional
 * wait for a shake add up frame times in OnExecute. The actions that name a camera fail if it is
 * missing or destroyed; the shake uses the framework's current camera instead.
 */
using System.Collections.Generic;
using Engine;
using Rig;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Timeline")]
[ArcadeActionDescription("设置 {virtualCamera} 虚拟摄像机的跟随目标为 {target}。")]
public sealed partial class RigSetFollowData : ActionData
{
    public ArcadeParamRigVirtualCamera virtualCamera = null!;
    public ArcadeParamListActor target = null!;

    protected internal override Action CreateAction() => new RigSetFollowAction();
}

public sealed class RigSetFollowAction : Action<RigSetFollowData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.virtualCamera.Value is not { isDestroyed: false } view) return Status.FAILURE;
        // With no usable first actor this assigns null, which clears the follow target, and the
        // action still succeeds. Later actors in the list are not tried.
        view.follow = First(Data.target.Value);
        return Status.SUCCESS;
    }

    /// <summary>Returns the transform of the first actor; null if the list is empty or that actor is destroyed.</summary>
    internal static Transform? First(List<ArcadeActor>? actors) => actors is [{ isDestroyed: false } first, ..] ? first.transform : null;
}

[Stored, ArcadeDataClassification("Timeline")]
[ArcadeActionDescription("设置 {virtualCamera} 虚拟摄像机的观察目标为 {target}。")]
public sealed partial class RigSetLookAtData : ActionData
{
    public ArcadeParamRigVirtualCamera virtualCamera = null!;
    public ArcadeParamListActor target = null!;

    protected internal override Action CreateAction() => new RigSetLookAt();
}

public sealed class RigSetLookAt : Action<RigSetLookAtData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.virtualCamera.Value is not { isDestroyed: false } view) return Status.FAILURE;
        view.lookAt = RigSetFollowAction.First(Data.target.Value);
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Timeline"), ArcadeActionContinuous]
[ArcadeActionDescription("平滑移动 {virtualCamera} 虚拟摄像机,持续时间 {duration} 秒。")]
public sealed partial class RigSmoothPathData : ActionData
{
    public ArcadeParamRigVirtualCamera virtualCamera = null!;
    public ArcadeParamFloat duration = null!;

    protected internal override Action CreateAction() => new RigSmoothPath();
}

/// <summary>Moves a virtual camera along its path.</summary>
public sealed class RigSmoothPath : Action<RigSmoothPathData>
{
    float _time;
    Dolly _dolly = null!;

    public override Status OnEnter(Director director)
    {
        // The path position belongs to the Dolly component, so a camera without one fails here,
        // before any state changes.
        if (Data.virtualCamera.Value is not { isDestroyed: false } view
            || view.GetComponent<Dolly>() is not { } dolly) return Status.FAILURE;
        _time = 0;
        _dolly = dolly;
        // Puts the camera back at the start, since an earlier run may have left the dolly at the
        // end of its path.
        dolly.position = 0;
        return Status.RUNNING;
    }

    public override Status OnExecute(Director director)
    {
        // Read anew in each call, so a change of the parameter affects a movement that is under
        // way.
        float duration = Data.duration.Value;
        _time += Time.deltaTime;
        // With a duration of 2, a time of 0.5 gives position 0.25. A duration of 0 or less would
        // make the division meaningless, so the camera goes straight to 1.
        _dolly.position = duration > 0 ? _time / duration : 1;
        return _time > duration ? Status.SUCCESS : Status.RUNNING;
    }
}

[Stored, ArcadeDataClassification("Timeline")]
[ArcadeActionDescription("抖动摄像机，振幅为 {amplitude}，持续时间为 {duration} ,是否等待完成 {waitFinish}。")]
public sealed partial class RigShakeData : ActionData
{
    public ArcadeParamFloat amplitude = new(), duration = new();
    public ArcadeParamBool waitFinish = new();

    protected internal override Action CreateAction() => new RigShake();
}

/// <summary>Shakes the map's active virtual camera, which must have <see cref="RigCameraEffects"/>.</summary>
public sealed class RigShake : Action<RigShakeData>
{
    float _time;

    public override Status OnEnter(Director director)
    {
        _time = 0;
        // Without a camera the shake is skipped, but the wait below still applies.
        Framework.Camera?.Shake(Data.amplitude.Value, Data.duration.Value);
        return Data.waitFinish.Value ? Status.RUNNING : Status.SUCCESS;
    }

    public override Status OnExecute(Director director)
    {
        _time += Time.deltaTime;
        // The flag is tested again because a RepeatAction calls this method even if OnEnter
        // succeeded; without the test, it would wait anyway. With a duration of 0.5 and frames of
        // 0.2 seconds, the sums 0.2 and 0.4 continue and 0.6 ends the action.
        return Data.waitFinish.Value && _time < Data.duration.Value ? Status.RUNNING : Status.SUCCESS;
    }
}
