using System;
using System.Collections.Generic;
using System.Linq;
using Engine;

namespace Norq;

/// <summary>A participant in a battle scene. Its tags define its team and purpose. Reports what its collider touches.</summary>
[Stored]
public partial class ArcadeActor : Engine.Behaviour, ITriggerListener
{
    static readonly HashSet<ArcadeActor> s_instances = [];
    static readonly Dictionary<string, int> s_filterToIds = [];
    static readonly Dictionary<int, string> s_idToFilters = [];

    [ArcadeFilter("USE_FOR", "TEAM", "STATUS", "TYPE", "UNIT_GROUP_TYPE", "STATE", "VISIBLE_HUD",
        "SWARM_INVASION_DEF_TYPE", "VIEW_IN_MAIN_TROOP")]
    public ArcadeFilterContainer filters = new();

    /// <summary>All actors that have ever been active and aren't destroyed.</summary>
    public static IReadOnlyCollection<ArcadeActor> Instances => s_instances;

    /// <summary>Raised when a collider touches an actor, and when it leaves the actor.</summary>
    public static event Action<Collider, ArcadeActor>? OnCollisionEnter, OnCollisionExit;
    /// <summary>
    /// Raised when a tag is added to an actor, and when a tag is removed. OnRemoveFilter isn't raised for a tag that a new one replaces.
    /// </summary>
    public static event Action<ArcadeActor, string>? OnSetFilter, OnRemoveFilter;

    public static bool IsEnemy(ArcadeTeam team, ArcadeTeam other) => team switch
    {
        ArcadeTeam.PLAYER or ArcadeTeam.ALLY => other == ArcadeTeam.ENEMY,
        ArcadeTeam.ENEMY => other is ArcadeTeam.PLAYER or ArcadeTeam.ALLY,
        _ => false,
    };

    /// <summary>Returns a mask with a bit for each team that is an enemy of this team.</summary>
    internal static uint EnemiesOf(ArcadeTeam team)
    {
        uint enemies = 0;
        for (ArcadeTeam other = 0; other <= ArcadeTeam.NEUTRAL; other++)
            if (IsEnemy(team, other)) enemies |= 1u << (int)other;
        return enemies;
    }

    public static Color GetTeamColor(ArcadeTeam team) => team switch
    {
        ArcadeTeam.PLAYER => new Color(52 / 255f, 188 / 255f, 0, 1),
        ArcadeTeam.ENEMY => new Color(1, 0.032f, 0.032f, 1),
        ArcadeTeam.ALLY => new Color(0, 0.198f, 1, 1),
        _ => new Color(186 / 255f, 186 / 255f, 186 / 255f, 1),
    };

    /// <summary>Returns the id of a tag, which stays the same until the program ends.</summary>
    public static int FilterToID(string tag)
    {
        if (s_filterToIds.TryGetValue(tag, out int id)) return id;
        id = s_filterToIds.Count + 1;
        s_filterToIds.Add(tag, id);
        s_idToFilters.Add(id, tag);
        return id;
    }

    public static int FilterToID(ArcadeTeam team) => FilterToID(TagOf(team));

    public static bool TryGetFilter(int id, out string tag) => s_idToFilters.TryGetValue(id, out tag!);

    /// <summary>Returns the actors that have all these tags. The search only runs while the result is enumerated.</summary>
    public static IEnumerable<ArcadeActor> GetActorsWith(IEnumerable<string> tags) => s_instances.Where(actor => actor.Match(tags));

    public static int CountActorsWith(IEnumerable<string>? tags)
    {
        int count = 0;
        foreach (ArcadeActor actor in s_instances)
            if (actor.Match(tags!)) count++;
        return count;
    }

    public ArcadeTeam GetTeam()
    {
        for (ArcadeTeam team = ArcadeTeam.PLAYER; team < ArcadeTeam.NEUTRAL; team++)
            if (Contains(TagOf(team))) return team;
        return ArcadeTeam.NEUTRAL;
    }

    public bool Contains(string tag) => filters.Contains(tag);
    public bool Contains(int id) => filters.Contains(id);
    public bool Match(IEnumerable<string> tags) => filters.Match(tags);

    public void Set(string tag)
    {
        if (filters.Set(tag)) OnSetFilter?.Invoke(this, tag);
    }

    public void Set(int id)
    {
        if (TryGetFilter(id, out string tag)) Set(tag);
    }

    public void Remove(string tag)
    {
        if (filters.Remove(tag)) OnRemoveFilter?.Invoke(this, tag);
    }

    public void Remove(int id)
    {
        if (TryGetFilter(id, out string tag)) Remove(tag);
    }

    void ITriggerListener.OnEntered(Collider other, SceneObject otherObject) => OnCollisionEnter?.Invoke(other, this);
    void ITriggerListener.OnLeft(Collider other, SceneObject otherObject) => OnCollisionExit?.Invoke(other, this);

    protected override void OnCreate()
    {
        s_instances.Add(this);
        if (TryGetComponent(out Collider? collider)) collider!.isTrigger = true;
        if (TryGetComponent(out Rigidbody? body)) body!.isKinematic = true;
    }

    protected override void OnDestroy() => s_instances.Remove(this);

    static string TagOf(ArcadeTeam team) => team switch
    {
        ArcadeTeam.PLAYER => "PLAYER",
        ArcadeTeam.ENEMY => "ENEMY",
        ArcadeTeam.ALLY => "ALLY",
        _ => "NEUTRAL",
    };
}
