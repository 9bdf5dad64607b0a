using System;
using System.Collections.Generic;
using Xunit;

namespace Engine.Tests;

/// <summary>Tests which callbacks components receive, and in which order.</summary>
public class CallbackTests
{
    static readonly List<string> s_heard = [];

    class Witness : Behaviour
    {
        public Action<string>? onNotice;

        protected override void OnCreate() => Hear("create");
        protected override void OnEnable() => Hear("enable");
        protected override void OnStart() => Hear("start");
        protected override void OnUpdate() => Hear("update");
        protected override void OnLateUpdate() => Hear("late");
        protected override void OnDisable() => Hear("disable");
        protected override void OnDestroy() => Hear("destroy");

        void Hear(string notice)
        {
            s_heard.Add($"{name} {notice}");
            onNotice?.Invoke(notice);
        }
    }

    static void Heard(params string[] notices)
    {
        Assert.Equal(notices, s_heard);
        s_heard.Clear();
    }

    static Witness Make(string name, Transform? parent = null, bool active = true)
    {
        var obj = new SceneObject(name);
        obj.SetActive(active);
        obj.transform.SetParent(parent);
        return obj.AddComponent<Witness>();
    }

    static void Run(Action body) => TestEngine.Run(() =>
    {
        s_heard.Clear();
        body();
    });

    [Fact]
    public void A_component_receives_its_callbacks_in_order() => Run(() =>
    {
        Witness a = Make("a");
        Heard("a create", "a enable");
        TestEngine.Frame();
        Heard("a start", "a update", "a late");
        a.enabled = false;
        TestEngine.Frame();
        Heard("a disable");
        a.enabled = true;
        TestEngine.Frame();
        Heard("a enable", "a update", "a late");
        Object.Destroy(a.sceneObject);
        Assert.True(a != null);
        Heard();
        TestEngine.Frame();
        Heard("a update", "a late", "a disable", "a destroy");
        Assert.True(a == null);
    });

    [Fact]
    public void A_hierarchy_is_created_before_it_is_enabled() => Run(() =>
    {
        Witness a = Make("a", active: false), b = Make("b", a.transform), c = Make("c", b.transform, active: false);
        TestEngine.Frame();
        Heard();
        a.sceneObject.SetActive(true);
        Heard("a create", "b create", "a enable", "b enable");
        c.sceneObject.SetActive(true);
        Heard("c create", "c enable");
        Object.DestroyNow(a.sceneObject);
        Heard("a disable", "b disable", "c disable", "a destroy", "b destroy", "c destroy");
    });

    [Fact]
    public void Callbacks_may_activate_create_and_destroy_objects() => Run(() =>
    {
        Witness a = Make("a", active: false), b = Make("b", a.transform);
        a.onNotice = notice =>
        {
            if (notice == "create") b.sceneObject.SetActive(false);
            if (notice == "update") Make("new");
            if (notice == "late") Object.DestroyNow(a);
        };
        a.sceneObject.SetActive(true);
        Heard("a create", "a enable");
        TestEngine.Frame();
        Heard("a start", "a update", "new create", "new enable", "a late", "a disable", "a destroy");
        TestEngine.Frame();
        Heard("new start", "new update", "new late");

        Witness top = Make("top"), first = Make("first", top.transform), second = Make("second", top.transform);
        s_heard.Clear();
        first.onNotice = _ => Object.DestroyNow(top.sceneObject);
        top.sceneObject.SetActive(false);
        Heard("top disable", "first disable", "top destroy", "first destroy", "second disable", "second destroy");
        Assert.True(second == null);
    });

    [Fact]
    public void All_objects_still_exist_in_the_callbacks_of_a_closing_scene() => Run(() =>
    {
        Witness a = Make("a"), b = Make("b");
        var found = new List<bool>();
        a.onNotice = _ => found.Add(b != null);
        b.onNotice = _ => found.Add(SceneObject.Find("a") != null);
        s_heard.Clear();
        Scene.Close(Scene.activeData);
        Heard("b disable", "b destroy", "a disable", "a destroy");
        Assert.Equal([true, true, true, true], found);
        Assert.True(a == null && b == null);
    });

    [Fact]
    public void An_exception_only_ends_the_callback_that_threw_it() => Run(() =>
    {
        using var log = new LogLines();
        Witness a = Make("a"), b = Make("b", a.transform);
        a.onNotice = notice => throw new InvalidOperationException("in " + notice);
        TestEngine.Frame();
        Heard("a create", "a enable", "b create", "b enable", "a start", "a update", "b start", "b update", "a late", "b late");
        Assert.Contains(log, line => line.Contains("a: ") && line.Contains("in update"));
    });
}
