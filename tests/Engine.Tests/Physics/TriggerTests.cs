/*
 * Checks which enter and leave events colliders report when a trigger is involved. A test builds
 * named colliders with a listener, changes the scene and calls AssertEvents, which runs one frame
 * and compares what the listeners wrote into the shared static list. Because the list is emptied
 * before that frame, an expectation describes only the change since the previous call, so the
 * order of the calls in a test matters.
 */
using System;
using System.Collections.Generic;
using Xunit;

namespace Engine.Tests;

public class TriggerTests
{
    static readonly List<string> s_events = [];

    /// <summary>
    /// Writes "gate+ball" when gate's object is told that ball entered, and "gate-ball" when it
    /// left.
    /// </summary>
    sealed class Listener : Component, ITriggerListener
    {
        public void OnEntered(Collider other, SceneObject otherObject) => s_events.Add($"{name}+{otherObject.name}");
        /// <summary>
        /// The other object may be destroyed by the time the event arrives, so its state is checked
        /// before its name is used.
        /// </summary>
        public void OnLeft(Collider other, SceneObject otherObject) =>
            s_events.Add($"{name}-{(otherObject.isDestroyed ? "destroyed" : otherObject.name)}");
    }

    static T Add<T>(string name, Vector3 position) where T : Collider
    {
        T collider = RayTests.Add<T>(position);
        collider.name = name;
        collider.sceneObject.AddComponent<Listener>();
        return collider;
    }

    /// <summary>Updates one frame and compares its events with the expected ones, in any order.</summary>
    static void AssertEvents(params string[] expected)
    {
        s_events.Clear();
        TestEngine.Frame();
        s_events.Sort(StringComparer.Ordinal);
        Array.Sort(expected, StringComparer.Ordinal);
        Assert.Equal(expected, s_events);
    }

    [Fact]
    public void Triggers_notify_of_colliders_that_enter_and_leave() => TestEngine.Run(() =>
    {
        BoxCollider gate = Add<BoxCollider>("gate", Vector3.zero);
        SphereCollider ball = Add<SphereCollider>("ball", new Vector3(5, 0, 0));
        BoxCollider crate = Add<BoxCollider>("crate", new Vector3(0, 5, 0));
        AssertEvents();
        ball.transform.position = new Vector3(0.9f, 0, 0);
        AssertEvents(); // the ball touches the gate, but neither of them is a trigger yet
        gate.isTrigger = true;
        AssertEvents("gate+ball", "ball+gate");
        AssertEvents();

        // The gate's corner is inside the ball's bounds, but not inside the ball.
        ball.transform.position = new Vector3(0.9f, 0.9f, 0);
        // The gate's corner (0.5, 0.5) is 0.4 from the ball's centre on both axes, but 0.566 away
        // in a straight line, more than the radius of 0.5.
        AssertEvents("gate-ball", "ball-gate");
        ball.transform.position = Vector3.zero;
        AssertEvents("gate+ball", "ball+gate");

        // The lowest corner of the rotated crate is 0.707 below its centre, so the crate touches the gate at heights of up to 1.207.
        crate.transform.eulerAngles = new Vector3(0, 0, 45);
        // 1.25 - 0.707 = 0.543 is above the gate's top at 0.5; at a height of 1.2, the corner is
        // at 0.493 and touches.
        crate.transform.position = new Vector3(0, 1.25f, 0);
        AssertEvents();
        crate.transform.position = new Vector3(0, 1.2f, 0);
        AssertEvents("crate+gate", "gate+crate");

        ball.enabled = false;
        AssertEvents("gate-ball", "ball-gate");
        Object.Destroy(crate.sceneObject);
        // The destruction is reported one frame later, and only by the gate, because the crate's
        // own listener is gone.
        AssertEvents();
        AssertEvents("gate-destroyed");
        ball.enabled = true;
        AssertEvents("ball+gate", "gate+ball");
        gate.sceneObject.SetActive(false);
        AssertEvents("gate-ball", "ball-gate");
    });

    [Fact]
    public void Colliders_of_one_body_do_not_trigger_each_other() => TestEngine.Run(() =>
    {
        var body = new SceneObject("body", typeof(Rigidbody), typeof(Listener));
        SphereCollider hand = Add<SphereCollider>("hand", Vector3.zero), foot = Add<SphereCollider>("foot", Vector3.zero);
        hand.isTrigger = true;
        hand.transform.SetParent(body.transform);
        foot.transform.SetParent(body.transform);
        AssertEvents();
        MeshCollider rock = Add<MeshCollider>("rock", new Vector3(0.9f, 0, 0));
        rock.sharedMesh = StandardMeshes.cube;
        // The rock also overlaps the foot, but neither of them is a trigger. The body's listener
        // hears of the rock through its child, the hand.
        AssertEvents("rock+hand", "hand+rock", "body+rock");
    });

    [Fact]
    public void A_collider_inside_a_convex_mesh_stays_in_contact() => TestEngine.Run(() =>
    {
        MeshCollider room = Add<MeshCollider>("room", Vector3.zero);
        (room.sharedMesh, room.convex, room.isTrigger) = (StandardMeshes.cube, true, true);
        room.transform.localScale = new Vector3(-10, 10, 10); // enlarged and mirrored
        BoxCollider crate = Add<BoxCollider>("crate", new Vector3(5, 0, 0));
        AssertEvents("room+crate", "crate+room");
        // The room reaches from -5 to 5, so the crate now touches none of its faces but must still
        // count as inside.
        crate.transform.position = Vector3.zero;
        AssertEvents();
        crate.transform.position = new Vector3(4.9f, 4.9f, 9);
        AssertEvents("room-crate", "crate-room");
    });
}
