using Engine;
using Engine.Playables;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Timeline"), ArcadeActionContinuous, ArcadeActionDescription("播放Timeline： {playableDirector}。")]
public sealed partial class TimelineData : ActionData
{
    public ArcadeParamPlayableDirector playableDirector = null!;

    protected internal override Action CreateAction() => new TimelineAction();
}

/// <summary>Plays a timeline until it stops.</summary>
public sealed class TimelineAction : Action<TimelineData>
{
    PlayableDirector _timeline = null!;

    public override Status OnEnter(Director director)
    {
        if (Data.playableDirector.Value is not { isDestroyed: false } player) return Status.FAILURE;
        _timeline = player;
        player.extrapolationMode = DirectorWrapMode.None;
        player.sceneObject.SetActive(true);
        player.Play();
        return Status.RUNNING;
    }

    public override Status OnExecute(Director director) => _timeline.state == PlayState.Playing ? Status.RUNNING : Status.SUCCESS;
}

[Stored, ArcadeDataClassification("Timeline"), ArcadeActionContinuous]
[ArcadeActionDescription("播放Timeline： {playableDirector}。 将播放模式设为Hold")]
public sealed partial class TimelineWithHoldData : ActionData
{
    public ArcadeParamPlayableDirector playableDirector = null!;

    protected internal override Action CreateAction() => new TimelineWithHoldAction();
}

/// <summary>Plays a timeline for its length; its end stays.</summary>
public sealed class TimelineWithHoldAction : Action<TimelineWithHoldData>
{
    PlayableDirector _timeline = null!;
    /// <summary>Seconds that are left, and those of the frame in which it began.</summary>
    double _time, _first;

    public override Status OnEnter(Director director)
    {
        if (Data.playableDirector.Value is not { isDestroyed: false, playableAsset: { } timeline } player) return Status.FAILURE;
        (_timeline, _time, _first) = (player, timeline.duration, Time.deltaTime);
        player.extrapolationMode = DirectorWrapMode.Hold;
        player.sceneObject.SetActive(true);
        player.Play();
        return Status.RUNNING;
    }

    public override Status OnExecute(Director director)
    {
        if ((_time -= Time.deltaTime) >= 0) return Status.RUNNING;
        // The player lacks the first frame and this one. Whatever comes next finds the end, and may play it again.
        if (_timeline is { isDestroyed: false, state: PlayState.Playing }
            && _timeline.duration - _timeline.time is > 0 and var rest && rest <= _first + Time.deltaTime)
        {
            _timeline.time = _timeline.duration;
            _timeline.Evaluate();
        }
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Timeline")]
[ArcadeActionDescription("播放Timeline： {playableDirector}，并立即完成当前Action")]
public sealed partial class TimelineHeadlessData : ActionData
{
    public ArcadeParamPlayableDirector playableDirector = null!;

    protected internal override Action CreateAction() => new TimelineHeadlessAction();
}

/// <summary>Nobody waits for this one.</summary>
public sealed class TimelineHeadlessAction : Action<TimelineHeadlessData>
{
    public override Status OnEnter(Director director)
    {
        if (Data.playableDirector.Value is not { isDestroyed: false } player) return Status.FAILURE;
        player.sceneObject.SetActive(true);
        player.Play();
        return Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Timeline"), ArcadeActionContinuous]
[ArcadeActionDescription("播放 {timelines} 列表中的 {name}，持续时间 {duration} 秒。")]
public sealed partial class TimelineListData : ActionData
{
    public TimelineList? timelines;
    public string name = "";
    /// <summary>Repeats the timeline for so long. 0 is once.</summary>
    public ArcadeParamFloat duration = null!;

    protected internal override Action CreateAction() => new TimelineListAction();
}

public sealed class TimelineListAction : Action<TimelineListData>
{
    /// <summary>Seconds that are left.</summary>
    float _time;

    public override Status OnEnter(Director director)
    {
        if (Data.timelines is not { isDestroyed: false, Director: not null } list) return Status.FAILURE;
        _time = Data.duration.Value;
        list.sceneObject.SetActive(true);
        if (_time > 0) list.Use(Data.name, (int)DirectorWrapMode.Loop);
        else _time = list.Use(Data.name, (int)DirectorWrapMode.Hold);
        return Status.RUNNING;
    }

    public override Status OnExecute(Director director) => (_time -= Time.deltaTime) >= 0 ? Status.RUNNING : Status.SUCCESS;
}
