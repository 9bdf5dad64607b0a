using Engine;
using Engine.Playables;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Timeline"), ArcadeActionContinuous, ArcadeActionDescription("播放Timeline： {playableDirector}。")]
public sealed partial class TimelineData : ActionData
{
    public ArcadeParamPlayableDirector playableDirector = null!;

    protected internal override Action CreateAction() => new TimelineAction();
}

/// <summary>Plays a timeline once, and waits for its end.</summary>
public sealed class TimelineAction : Action<TimelineData>
{
    PlayableDirector _timeline = null!;
    double _time;

    public override Status OnEnter(Director director)
    {
        if (Data.playableDirector.Value is not { isDestroyed: false } player) return Status.FAILURE;
        _timeline = player;
        player.extrapolationMode = DirectorWrapMode.None;
        player.sceneObject.SetActive(true);
        player.Play();
        _time = player.time;
        return Status.RUNNING;
    }

    public override Status OnExecute(Director director)
    {
        double before = _time;
        _time = _timeline.time;
        // The action ends when the timeline has played once, even if another event has made the timeline loop or hold its last values.
        bool continues = _timeline.extrapolationMode == DirectorWrapMode.None || _time >= before && _time < _timeline.duration;
        return _timeline.state == PlayState.Playing && continues ? Status.RUNNING : Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Timeline"), ArcadeActionContinuous]
[ArcadeActionDescription("播放Timeline： {playableDirector}。 将播放模式设为Hold")]
public sealed partial class TimelineWithHoldData : ActionData
{
    public ArcadeParamPlayableDirector playableDirector = null!;

    protected internal override Action CreateAction() => new TimelineWithHoldAction();
}

/// <summary>Plays a timeline once, and keeps its last values afterwards.</summary>
public sealed class TimelineWithHoldAction : Action<TimelineWithHoldData>
{
    TimelineTimer _timer;

    public override Status OnEnter(Director director)
    {
        if (Data.playableDirector.Value is not { isDestroyed: false, playableAsset: { } timeline } player) return Status.FAILURE;
        player.extrapolationMode = DirectorWrapMode.Hold;
        player.sceneObject.SetActive(true);
        player.Play();
        _timer = new TimelineTimer(player, timeline.duration);
        return Status.RUNNING;
    }

    public override Status OnExecute(Director director) => _timer.Continue();
}

/// <summary>Counts down the seconds for which an action plays a timeline.</summary>
struct TimelineTimer(PlayableDirector player, double seconds)
{
    readonly double _first = Time.deltaTime;
    double _left = seconds;

    /// <summary>Advances the timer by one frame. Returns <see cref="Action.Status.SUCCESS"/> when the time is over.</summary>
    public Action.Status Continue()
    {
        if ((_left -= Time.deltaTime) >= 0) return Action.Status.RUNNING;
        // The timeline can be up to two frames behind this timer. Moves the timeline to its end now, so that later actions find its final
        // values.
        if (player is { isDestroyed: false, extrapolationMode: DirectorWrapMode.Hold })
            TimelineList.Finish(player, _first + Time.deltaTime);
        return Action.Status.SUCCESS;
    }
}

[Stored, ArcadeDataClassification("Timeline")]
[ArcadeActionDescription("播放Timeline： {playableDirector}，并立即完成当前Action")]
public sealed partial class TimelineHeadlessData : ActionData
{
    public ArcadeParamPlayableDirector playableDirector = null!;

    protected internal override Action CreateAction() => new TimelineHeadlessAction();
}

/// <summary>Plays a timeline without waiting for its end.</summary>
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
    /// <summary>
    /// Duration of the action in seconds. The timeline loops, and continues after the action has ended. 0 to play the timeline once.
    /// </summary>
    public ArcadeParamFloat duration = null!;

    protected internal override Action CreateAction() => new TimelineListAction();
}

public sealed class TimelineListAction : Action<TimelineListData>
{
    TimelineTimer _timer;

    public override Status OnEnter(Director director)
    {
        if (Data.timelines is not { isDestroyed: false, Director: { } player } list) return Status.FAILURE;
        float time = Data.duration.Value;
        list.sceneObject.SetActive(true);
        if (time > 0) list.Use(Data.name, (int)DirectorWrapMode.Loop);
        else time = list.Use(Data.name, (int)DirectorWrapMode.Hold);
        _timer = new TimelineTimer(player, time);
        return Status.RUNNING;
    }

    public override Status OnExecute(Director director) => _timer.Continue();
}
