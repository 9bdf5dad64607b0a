using Engine;
using Engine.Playables;

namespace Norq.Arcade;

/// <summary>The event graph of a scene. The <see cref="Director"/> on the same object executes it.</summary>
[Stored]
public sealed partial class ArcadeData : Engine.Behaviour
{
    public ArcadeFilterConfig? filters;
    public ArcadeEventData[]? events;
    public ArcadeLuaDataRules? lua;

    /// <summary>The tag groups of all actors. They come from the graph for which <see cref="Bind"/> was called last.</summary>
    public static ArcadeFilterConfig? Filters { get; private set; }

    /// <summary>
    /// Disables cameras, automatic playback of timelines, and the first collider of each actor, on this object and all objects below it,
    /// even inactive ones.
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

/// <summary>An event: an action, and the condition that starts it.</summary>
[Stored]
public sealed partial class ArcadeEventData
{
    public string name = "", annotation = "";
    public ConditionData? condition;
    public ActionData? action;
}
