/*
 * Records each callback as a line of the form "name callback" in one shared list and compares the
 * list with the expected order. A test runs its body through Run, builds objects with Make,
 * triggers changes directly or with TestEngine.Frame, and then calls AssertCalls, which also
 * empties the list. Through onCallback a test can act in the middle of a callback, which shows how
 * the engine copes with changes while it is still notifying components.
 */
using System;
using System.Collections.Generic;
using Xunit;

namespace Engine.Tests;

/// <summary>Tests which callbacks components receive, and in which order.</summary>
public class CallbackTests
{
    static readonly List<string> s_calls = [];

    class CallbackLogger : Behaviour
    {
        public Action<string>? onCallback;

        protected override void OnCreate() => Record("create");
        protected override void OnEnable() => Record("enable");
        protected override void OnStart() => Record("start");
        protected override void OnUpdate() => Record("update");
        protected override void OnLateUpdate() => Record("late");
        protected override void OnDisable() => Record("disable");
        protected override void OnDestroy() => Record("destroy");

        /// <summary>
        /// The line is added before the hook runs. So callbacks caused by the hook are listed after
        /// their cause, and a hook that throws doesn't lose its line.
        /// </summary>
        void Record(string callback)
        {
            s_calls.Add($"{name} {callback}");
            onCallback?.Invoke(callback);
        }
    }

    static void AssertCalls(params string[] expected)
    {
        Assert.Equal(expected, s_calls);
        s_calls.Clear();
    }

    /// <summary>
    /// Active state and parent are set before the component is added, so AddComponent already
    /// decides by them whether create and enable follow at once.
    /// </summary>
    static CallbackLogger Make(string name, Transform? parent = null, bool active = true)
    {
        var obj = new SceneObject(name);
        obj.SetActive(active);
        obj.transform.SetParent(parent);
        return obj.AddComponent<CallbackLogger>();
    }

    static void Run(Action body) => TestEngine.Run(() =>
    {
        s_calls.Clear();
        body();
    });

    [Fact]
    public void A_component_receives_its_callbacks_in_order() => Run(() =>
    {
        CallbackLogger a = Make("a");
        AssertCalls("a create", "a enable");
        TestEngine.Frame();
        AssertCalls("a start", "a update", "a late");
        a.enabled = false;
        TestEngine.Frame();
        AssertCalls("a disable");
        a.enabled = true;
        TestEngine.Frame();
        AssertCalls("a enable", "a update", "a late");
        // Destroy only takes effect at the end of the next frame. Until then the object compares
        // as not null and still gets its update and late update.
        Object.Destroy(a.sceneObject);
        Assert.True(a != null);
        AssertCalls();
        TestEngine.Frame();
        AssertCalls("a update", "a late", "a disable", "a destroy");
        Assert.True(a == null);
    });

    [Fact]
    public void A_hierarchy_is_created_before_it_is_enabled() => Run(() =>
    {
        // c is inactive itself, so activating a reaches b but not c, which is created only by its
        // own activation.
        CallbackLogger a = Make("a", active: false), b = Make("b", a.transform), c = Make("c", b.transform, active: false);
        TestEngine.Frame();
        AssertCalls();
        a.sceneObject.SetActive(true);
        AssertCalls("a create", "b create", "a enable", "b enable");
        c.sceneObject.SetActive(true);
        AssertCalls("c create", "c enable");
        Object.DestroyNow(a.sceneObject);
        AssertCalls("a disable", "b disable", "c disable", "a destroy", "b destroy", "c destroy");
    });

    [Fact]
    public void Callbacks_may_activate_create_and_destroy_objects() => Run(() =>
    {
        CallbackLogger a = Make("a", active: false), b = Make("b", a.transform);
        a.onCallback = callback =>
        {
            // b is switched off while a is being created, before b's turn, so b gets neither
            // create nor enable.
            if (callback == "create") b.sceneObject.SetActive(false);
            // An object made during an update is created and enabled at once, but its start and
            // first update wait for the next frame.
            if (callback == "update") Make("new");
            if (callback == "late") Object.DestroyNow(a);
        };
        a.sceneObject.SetActive(true);
        AssertCalls("a create", "a enable");
        TestEngine.Frame();
        AssertCalls("a start", "a update", "new create", "new enable", "a late", "a disable", "a destroy");
        TestEngine.Frame();
        AssertCalls("new start", "new update", "new late");

        CallbackLogger top = Make("top"), first = Make("first", top.transform), second = Make("second", top.transform);
        s_calls.Clear();
        // The hook destroys the whole hierarchy while it is being deactivated. second hasn't been
        // disabled by then, so it gets its disable during the destruction, and only once. The hook
        // runs again in first's own destroy, where the repeated DestroyNow has to be harmless.
        first.onCallback = _ => Object.DestroyNow(top.sceneObject);
        top.sceneObject.SetActive(false);
        AssertCalls("top disable", "first disable", "top destroy", "first destroy", "second disable", "second destroy");
        Assert.True(second == null);
    });

    [Fact]
    public void All_objects_still_exist_in_the_callbacks_of_a_closing_scene() => Run(() =>
    {
        CallbackLogger a = Make("a"), b = Make("b");
        var found = new List<bool>();
        // b is closed first, yet a's later callbacks must still see b as not null. So objects
        // cease to exist only after all callbacks have run.
        a.onCallback = _ => found.Add(b != null);
        b.onCallback = _ => found.Add(SceneObject.Find("a") != null);
        s_calls.Clear();
        Scene.Close(Scene.activeData);
        AssertCalls("b disable", "b destroy", "a disable", "a destroy");
        Assert.Equal([true, true, true, true], found);
        Assert.True(a == null && b == null);
    });

    [Fact]
    public void An_exception_only_ends_the_callback_that_threw_it() => Run(() =>
    {
        using var log = new LogLines();
        CallbackLogger a = Make("a"), b = Make("b", a.transform);
        // Only a throws, in each of its callbacks. All of them are still listed, as are b's, so
        // the exception stops neither the later callbacks of a nor its child.
        a.onCallback = callback => throw new InvalidOperationException("in " + callback);
        TestEngine.Frame();
        AssertCalls("a create", "a enable", "b create", "b enable", "a start", "a update", "b start", "b update", "a late", "b late");
        Assert.Contains(log, line => line.Contains("a: ") && line.Contains("in update"));
    });
}
