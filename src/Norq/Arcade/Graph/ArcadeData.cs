using Engine;
using Engine.Playables;

namespace Norq.Arcade;

/// <summary>A scene's graph of events. The <see cref="Director"/> beside it runs them.</summary>
[Stored]
public sealed partial class ArcadeData : Engine.Behaviour
{
    public ArcadeFilterConfig? filters;
    public ArcadeEventData[]? events;
    public ArcadeLuaDataRules? lua;

    /// <summary>The groups of tags that hold now: those of the last graph that was bound.</summary>
    public static ArcadeFilterConfig? Filters { get; private set; }

    /// <summary>
    /// Takes over all that stands below, inactive objects too: cameras, timelines and what actors touch wait
    /// until an action or a script wants them.
    /// </summary>
    public void Bind()
    {
        Filters = filters;
        foreach (Camera camera in GetComponentsInChildren<Camera>(includeInactive: true)) camera.enabled = false;
        foreach (PlayableDirector player in GetComponentsInChildren<PlayableDirector>(includeInactive: true)) player.playOnAwake = false;
        foreach (ArcadeActor actor in GetComponentsInChildren<ArcadeActor>(includeInactive: true))
            if (actor.GetComponent<Collider>() is { } collider) collider.enabled = false;
    }
}

/// <summary>What happens when.</summary>
[Stored]
public sealed partial class ArcadeEventData
{
    public string name = "", annotation = "";
    public ConditionData? condition;
    public ActionData? action;
}
