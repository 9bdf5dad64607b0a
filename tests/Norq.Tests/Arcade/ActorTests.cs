/*
 * Checks the tags of actors, the team relations derived from them, the search for actors by tags,
 * and collision events with the switches that show them. The last test covers signals that pass a
 * label to a static handler. Tag groups and the events are static state that outlives a single
 * actor, so tests that change them undo it at their end. Make and Bind build the actors and the
 * tag configuration that the tests need.
 */
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Arcade;
using Xunit;

namespace Norq.Tests.Arcade;

/// <summary>Actors in battle scenes: their tags, and the collisions that they report.</summary>
public class ActorTests
{
    /// <summary>
    /// In the same order as the array of enum values in Teams_know_their_enemies, which compares
    /// the IDs of both pairwise.
    /// </summary>
    static readonly string[] s_teams = ["PLAYER", "ENEMY", "ALLY", "NEUTRAL"];

    /// <summary>Creates an actor from a template that has these tags.</summary>
    static ArcadeActor Make(params string[] tags)
    {
        var template = new SceneObject("actor");
        // The copy of an inactive template is inactive, too, so the actor first becomes active in
        // SetActive(true) below, when its tags are already in place.
        template.SetActive(false);
        template.AddComponent<ArcadeActor>().filters.serializedContent = tags;
        SceneObject copy = Object.Instantiate(template)!;
        copy.SetActive(true);
        return copy.GetComponent<ArcadeActor>()!;
    }

    /// <summary>Binds a configuration where these tags form a group: setting one of them removes the others.</summary>
    static void Group(params string[] tags) => Bind(new ArcadeFilterConfig { groups = [new() { name = "TEAM", filters = [.. tags] }] });

    /// <summary>
    /// Replaces the configuration for actors in general, not for one of them. Null removes the
    /// groups again.
    /// </summary>
    static void Bind(ArcadeFilterConfig? config)
    {
        ArcadeData data = new SceneObject("graph").AddComponent<ArcadeData>();
        data.filters = config;
        data.Bind();
    }

    /// <summary>
    /// With the group, setting ENEMY removes both PLAYER and HERO, since all five tags belong to
    /// it. Without it the three tags coexist, and GetTeam still answers PLAYER although ENEMY was
    /// set later.
    /// </summary>
    [Theory]
    [InlineData(true, ArcadeTeam.ENEMY, "ENEMY")]
    [InlineData(false, ArcadeTeam.PLAYER, "ENEMY, HERO, PLAYER")]
    public void A_new_team_tag_replaces_the_old_one_in_its_group(bool isGrouped, ArcadeTeam team, string tags) => TestEngine.Run(() =>
    {
        try
        {
            if (isGrouped) Group([.. s_teams, "HERO"]);
            ArcadeActor actor = Make("PLAYER", "HERO");
            List<string> calls = [];
            void Record(ArcadeActor _, string tag) => calls.Add(tag);
            ArcadeActor.OnSetFilter += Record;
            ArcadeActor.OnRemoveFilter += Record;
            actor.Set("ENEMY");
            actor.Set("ENEMY");
            actor.Remove("ABSENT");
            ArcadeActor.OnSetFilter -= Record;
            ArcadeActor.OnRemoveFilter -= Record;

            // Both events write to this list, so the single entry proves three things: setting a
            // tag again is silent, removing an absent tag is silent, and tags that the group
            // pushes out don't raise OnRemoveFilter.
            Assert.Equal(["ENEMY"], calls);
            Assert.Equal((team, !isGrouped), (actor.GetTeam(), actor.Contains("PLAYER")));
            Assert.Equal(tags, string.Join(", ", new[] { "ENEMY", "HERO", "PLAYER" }.Where(actor.Contains)));
            // Setting a tag doesn't change the list of tags with which the actor was created.
            Assert.Equal((2, "PLAYER, HERO", "PLAYER, HERO"),
                (actor.filters.Count, actor.filters.ToString(), string.Join(", ", actor.filters.AsEnumerable())));
        }
        finally
        {
            // Also runs after a failed assertion, because the group would otherwise change the
            // tags of actors in later tests.
            Bind(null);
        }
    });

    [Fact]
    public void Teams_know_their_enemies() => TestEngine.Run(() =>
    {
        ArcadeTeam[] all = [ArcadeTeam.PLAYER, ArcadeTeam.ENEMY, ArcadeTeam.ALLY, ArcadeTeam.NEUTRAL];
        IEnumerable<string> enemies =
            from team in all from other in all where ArcadeActor.IsEnemy(team, other) select $"{team}-{other}";
        Assert.Equal(["PLAYER-ENEMY", "ENEMY-PLAYER", "ENEMY-ALLY", "ALLY-ENEMY"], enemies);
        // 7 is not one of the four teams. Such values are treated as NEUTRAL, here for the colour
        // and below for the ID.
        Assert.Equal(ArcadeActor.GetTeamColor(ArcadeTeam.NEUTRAL), ArcadeActor.GetTeamColor((ArcadeTeam)7));
        Assert.Equal(all.Select(team => ArcadeActor.FilterToID(team)), s_teams.Select(ArcadeActor.FilterToID));
        Assert.Equal(ArcadeActor.FilterToID("NEUTRAL"), ArcadeActor.FilterToID((ArcadeTeam)7));
        Assert.Equal(4, s_teams.Select(ArcadeActor.FilterToID).Distinct().Count());
    });

    [Fact]
    public void Actors_are_counted_by_all_their_tags() => TestEngine.Run(() =>
    {
        ArcadeActor guard = Make("ENEMY", "GUARD"), scout = Make("ENEMY"), friend = Make("ALLY");
        friend.Set("GUARD");
        scout.sceneObject.SetActive(false); // inactive actors count, too
        IEnumerable<ArcadeActor> guards = ArcadeActor.GetActorsWith(["GUARD"]);
        // ENEMY matches guard and scout, and GUARD with ENEMY only guard. A tag that is asked for
        // twice matches no actor, while an empty list matches all three.
        Assert.Equal([2, 1, 0, 3], new string[][] { ["ENEMY"], ["GUARD", "ENEMY"], ["ENEMY", "ENEMY"], [] }.Select(ArcadeActor.CountActorsWith));
        // The list still holds only ALLY, as GUARD was set later, so friend is the one match.
        Assert.Equal(1, ArcadeActor.CountActorsWith(friend.filters));
        Assert.Equal(0, Memory.Garbage(() => ArcadeActor.CountActorsWith(friend.filters)));
        Object.DestroyNow(guard.sceneObject);
        Assert.Equal([friend], guards); // actors are searched when the result is enumerated
    });

    [Fact]
    public void Actors_report_collisions_and_switches_show_them() => TestEngine.Run(() =>
    {
        var zone = new SceneObject("zone", typeof(BoxCollider), typeof(Rigidbody));
        ArcadeActor actor = zone.AddComponent<ArcadeActor>();
        ArcadeActorCollisionSwitch lamp = new SceneObject("lamp", typeof(SphereCollider)).AddComponent<ArcadeActorCollisionSwitch>();
        SceneObject on = new("on"), off = new("off");
        (lamp.on, lamp.off) = (on, off);
        // The zone is at 0, the lamp at 100, and visitors wait at 50, where they touch neither.
        lamp.transform.position = new Vector3(100, 0, 0);
        Collider[] visitors =
            [new SceneObject("first").AddComponent<SphereCollider>(), new SceneObject("second").AddComponent<SphereCollider>()];
        foreach (Collider visitor in visitors) visitor.transform.position = new Vector3(50, 0, 0);
        // The test sets neither property, so adding the actor must have done it.
        Assert.True(zone.GetComponent<BoxCollider>()!.isTrigger && zone.GetComponent<Rigidbody>()!.isKinematic);

        List<string> calls = [];
        void Enter(Collider other, ArcadeActor to) => calls.Add($"+{other.name} {to.name}");
        void Exit(Collider other, ArcadeActor to) => calls.Add($"-{other.name} {to.name}");
        ArcadeActor.OnCollisionEnter += Enter;
        ArcadeActor.OnCollisionExit += Exit;
        void MoveVisitor(int visitor, float x)
        {
            visitors[visitor].transform.position = new Vector3(x, 0, 0);
            // Contacts are noticed when a frame runs, so each move needs its own.
            TestEngine.Frame();
        }
        MoveVisitor(0, 0);
        MoveVisitor(0, 50);
        Assert.Equal(["+first zone", "-first zone"], calls);
        // The handlers build strings, which would count as garbage in the measurement at the end
        // of this test.
        ArcadeActor.OnCollisionEnter -= Enter;
        ArcadeActor.OnCollisionExit -= Exit;

        // Unlike the actor's collider, the lamp's has to be made a trigger by hand.
        lamp.GetComponent<SphereCollider>()!.isTrigger = true;
        List<(bool, bool)> seen = [];
        foreach ((int visitor, float x) in new[] { (0, 100f), (1, 100f), (0, 50f), (1, 50f) })
        {
            MoveVisitor(visitor, x);
            seen.Add((on.activeSelf, off.activeSelf));
        }
        // The lamp stays on after the first visitor leaves, since the second is still inside, and
        // goes off only when both are gone.
        Assert.Equal([(true, false), (true, false), (true, false), (false, true)], seen);
        Assert.Equal(0, Memory.Garbage(() =>
        {
            MoveVisitor(0, 0);
            MoveVisitor(0, 100);
        }));
    });

    [Fact]
    public void Buttons_can_fire_labels_to_graphs() => TestEngine.Run(() =>
    {
        var label = new SceneObject("label");
        var calls = new List<SceneObject?>();
        // The handler is static, so the previous one is put back at the end.
        var before = FireEventAction.OnFire;
        FireEventAction.OnFire = calls.Add;
        ArcadeSignalToFireEvent signal = new SceneObject("signal").AddComponent<ArcadeSignalToFireEvent>();
        var pressed = new Engine.Events.EngineEvent();
        pressed.AddAuthored(new() { target = signal, method = "FireEvent", kind = ArgumentKind.Reference, reference = label });
        pressed.Invoke();
        Object.DestroyNow(label);
        // The event still refers to the destroyed label. This call must not reach the handler, so
        // the list keeps one entry.
        pressed.Invoke();
        FireEventAction.OnFire = null;
        // Firing without a handler must not throw.
        signal.FireEvent(signal.sceneObject);
        FireEventAction.OnFire = before;
        Assert.Equal([label], calls);
    });
}
