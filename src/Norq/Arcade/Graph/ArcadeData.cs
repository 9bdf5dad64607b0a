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

    /// <summary>The groups of tags that apply to all actors: those of the last graph that was bound.</summary>
    public static ArcadeFilterConfig? Filters { get; private set; }

    /// <summary>
    /// Disables cameras, automatic playback of timelines, and the colliders of actors on this object and all objects below it, even
    /// inactive ones. Actions and scripts enable them when they need them.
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
