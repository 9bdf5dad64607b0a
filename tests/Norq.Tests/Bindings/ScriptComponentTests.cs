/*
 * Tests the components through which a Lua table or function takes part in engine callbacks: frame
 * updates, drags, touches and destruction. Run gives each test a bound TestContext and a scene
 * object that scripts know as object. Most tests attach callbacks in Lua, then run frames, send
 * pointer events or feed input from C#, and finally read back globals in which the callbacks kept
 * notes. Callbacks have to be attached before the frame or event that should reach them.
 */
using System.Collections.Generic;
using Engine;
using Engine.EventSystems;
using Engine.UI;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Components that forward their callbacks to a Lua table.</summary>
public class ScriptComponentTests
{
    /// <summary>
    /// Wraps a test body in TestEngine.Run with a new Lua state. sceneObject and the Lua global
    /// object are the same scene object, so C# and scripts see each other's changes. The state is
    /// disposed when the body returns.
    /// </summary>
    static void Run(System.Action<TestContext, SceneObject> body) => TestEngine.Run(() =>
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        SceneObject sceneObject = new("object");
        Stack.PushUserdata(test.L, sceneObject);
        test.SetGlobal("object");
        body(test, sceneObject);
    });

    [Fact]
    public void A_script_moves_an_object_until_its_Lua_state_is_disposed() => Run((test, sceneObject) =>
    {
        // Update has to write p back, since position gives Lua a copy and p.x = p.x + 1 alone
        // would move nothing. The functions get the table as self, which lets LateUpdate count in
        // walk.late.
        test.Eval("""
            driver = object:AddComponent(Norq.Lua.Behaviour)
            walk = { late = 0 }
            function walk:Update() local p = object.transform.position p.x = p.x + 1 object.transform.position = p end
            function walk:LateUpdate() self.late = self.late + 1 end
            driver:Attach(walk)
            return ''
            """);
        Transform mover = sceneObject.transform;
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        Assert.Equal((3f, "3"), (mover.position.x, test.Eval("return walk.late")));

        // Functions are looked up only when a table is attached. So the new Update isn't called before the table is attached again.
        test.Eval("function walk:Update() object.transform.position = Engine.Vector3(9, 0, 0) end return ''");
        TestEngine.Frame();
        Assert.Equal(4, mover.position.x);
        test.Eval("driver:Attach(walk) return ''");
        TestEngine.Frame();
        Assert.Equal(9, mover.position.x);

        test.Eval("driver:Detach() object.transform.position = Engine.Vector3() return ''");
        TestEngine.Frame();
        Assert.Equal(0, mover.position.x);

        test.Eval("driver:Attach(walk) return ''");
        // The table is still attached when its state goes away, so the next frame must neither
        // call the script nor log an error. Run disposes the context once more at the end, so
        // Dispose has to bear a second call.
        test.Dispose();
        using LogLines log = new();
        TestEngine.Frame();
        Assert.Equal((0f, 0), (mover.position.x, log.Count));
    });

    [Fact]
    public void A_script_error_is_logged_once_then_counted_and_stops_nothing_else() => Run((test, sceneObject) =>
    {
        test.Eval("""
            late = 0
            Engine.SceneObject('broken'):AddComponent(Norq.Lua.Behaviour):Attach({
                Update = function() error('oh\nafter ' .. late) end,
                LateUpdate = function() late = late + 1 end })
            Engine.SceneObject('odd'):AddComponent(Norq.Lua.Behaviour):Attach({ Update = 5 })
            return ''
            """);
        using LogLines log = new();
        for (int i = 0; i < 12; i++) TestEngine.Frame();
        // LateUpdate ran in all twelve frames, although Update of the same table failed in each of
        // them.
        Assert.Equal("12", test.Eval("return late"));
        // broken alone raises twelve errors, but the log has just four entries for both objects
        // together. Its first error is logged in full with a stack trace; the later entry has only
        // the first line of the message and a count.
        Assert.Equal(4, log.Count);
        Assert.StartsWith("[broken] [string \"test\"]:3: oh\nafter 0\nstack traceback:", log[0]);
        Assert.Contains("\nLua (at [string \"test\"]:3)\n", log[0]);
        Assert.Contains("[odd]", log[1]);
        Assert.Contains("function expected, got number", log[1]);
        Assert.Equal("[broken] [string \"test\"]:3: oh (10 times)", log[2]);
    });

    /// <summary>Error messages start with the script's name and line, even for errors in C# code and in event listeners.</summary>
    [Theory]
    [InlineData("Engine.SceneObject(1, 2, 3)", "failed to match arguments of constructor SceneObject")]
    [InlineData("object.colour = 1", "object (Engine.SceneObject): undefined field colour")]
    [InlineData("object.layer = 'x'", "bad argument #1 to 'layer' (number expected, got string)")]
    [InlineData("Engine.Time.timeScale = {}", "bad argument #1 to 'timeScale' (number expected, got table)")]
    [InlineData("local v = Engine.Vector3(1, 'x')", "bad argument #2 to 'Engine.Vector3' (number expected, got string)")]
    [InlineData("object.transform:SetParent(3)", "Transform expected, got NUMBER.")]
    [InlineData("Engine.SceneObject.Find(nil)", "System.ArgumentNullException: Value cannot be null. (Parameter 'name')")]
    [InlineData("toggle.isOn = true", "[string \"listeners\"]:1: C stack overflow")]
    public void An_error_message_starts_with_the_scripts_line(string line, string text) => Run((test, sceneObject) =>
    {
        // A change of isOn calls the listener, which changes isOn again, so the toggle case nests
        // deeper and deeper until Lua reports a C stack overflow.
        const string listener = "toggle.onValueChanged:AddListener(function() toggle.isOn = not toggle.isOn end)";
        // The listener is loaded as a chunk with its own name, so the message shows whether an
        // error is placed in the listener or in the line that set isOn.
        using (LuaFunction listen = test.Context.Load("toggle = object:AddComponent(Engine.UI.Toggle) " + listener, "listeners"))
            listen.Call(test.L, 0, 0);
        string message = Assert.Throws<LuaException>(() => test.Eval("\n" + line)).Message;
        // A text that starts with a bracket brings its own position, as the overflow arises in the
        // listeners chunk; the others get the position of the tested line.
        Assert.StartsWith(text.StartsWith('[') ? text : "[string \"test\"]:2: " + text, message);
        // Bounds the length because the overflow passes through many nested calls, which must not
        // each add their text to the message.
        Assert.InRange(message.Length, 1, 4000);
        // Splitting gives one piece more than there are separators, so this demands exactly one
        // stack trace, even after nested errors.
        Assert.Equal(1, message.Split("\nstack traceback:\n").Length - 1);
    });

    /// <summary>
    /// Notes the drag events that reach it. The overrides don't call the base methods, so nothing
    /// really scrolls.
    /// </summary>
    sealed class RecordingScrollRect : ScrollRect
    {
        public readonly List<string> Events = [];
        public override void OnBeginDrag(PointerEventData eventData) => Events.Add("begin");
        public override void OnDrag(PointerEventData eventData) => Events.Add("drag");
        public override void OnEndDrag(PointerEventData? eventData) => Events.Add("end");
    }

    [Fact]
    public void Pointer_events_are_passed_to_the_table_as_touches() => Run((test, sceneObject) =>
    {
        var scroll = new SceneObject("list").AddComponent<RecordingScrollRect>();
        // The drag handler passes drags on to the scroll rect above it, which is why the object
        // needs this parent before the drag begins.
        sceneObject.transform.SetParent(scroll.transform);
        // Each note is the kind, the phase and the finger id, so 'touch02' is a touch in phase 0
        // by finger 2, the pointerId set below.
        test.Eval("""
            phases = ''
            local function note(kind)
                return function(self, touch) phases = phases .. kind .. tostring(touch.phase) .. touch.fingerId .. ' ' end
            end
            object:AddComponent(Norq.Lua.DragHandler):Attach({ OnDrag = note('drag') })
            object:AddComponent(Norq.Lua.PointerHandler):Attach({ OnTouch = note('touch') })
            return ''
            """);
        var drag = sceneObject.GetComponent<DragHandler>()!;
        var pointer = sceneObject.GetComponent<PointerHandler>()!;
        PointerEventData data = new() { pointerId = 2, position = new Vector2(3, 4) };
        pointer.OnPointerDown(data);
        pointer.OnPointerUp(data);
        // From here on the pointer counts as dragging, so the next OnPointerUp is reported as
        // phase 4, cancelled, where the one before gave 3.
        data.dragging = true;
        drag.OnBeginDrag(data);
        drag.OnDrag(data);
        drag.OnEndDrag(data);
        pointer.OnPointerUp(data);
        pointer.OnPointerAway(data);
        Assert.Equal("touch02 touch32 drag02 drag12 drag32 touch42 touch42 ", test.Eval("return phases"));
        Assert.Equal(["begin", "drag", "end"], scroll.Events);

        // After the object was moved to another scroll rect, as object pools do, dragging it scrolls the new one.
        var next = new SceneObject("next").AddComponent<RecordingScrollRect>();
        sceneObject.transform.SetParent(next.transform);
        drag.OnBeginDrag(data);
        Assert.Equal(["begin"], next.Events);
    });

    /// <summary>A finger that slips on a button still clicks it, but dragging a list by one of its rows doesn't click the row.</summary>
    [Theory]
    [InlineData(false, "click 0 1 click 3 ")]
    [InlineData(true, "click 0 1 3 ")]
    public void A_drag_that_scrolls_a_list_is_no_click(bool isInList, string expected) => Run((test, sceneObject) =>
    {
        new SceneObject("events", typeof(EventSystem));
        sceneObject.AddComponent<Canvas>();
        sceneObject.AddComponent<GraphicRaycaster>();
        var button = new SceneObject("button", typeof(RectTransform));
        button.transform.SetParent(sceneObject.transform, false);
        // With sides of 2000, the button lies under both ends of the drag below.
        button.AddComponent<Image>().rectTransform.sizeDelta = new Vector2(2000, 2000);
        (isInList ? sceneObject : button).AddComponent<ScrollRect>().content = button.GetComponent<RectTransform>();
        test.Eval("""
            heard = ''
            local button = object.transform:Find('button').sceneObject
            button:AddComponent(Engine.UI.Button).onClick:AddListener(function() heard = heard .. 'click ' end)
            button:AddComponent(Norq.Lua.DragHandler):Attach({ OnDrag = function(_, touch) heard = heard .. touch.phase .. ' ' end })
            """);
        TestEngine.Frame();
        TestInput.Click(100, 100);
        TestInput.Drag((100, 100), (150, 100));
        // The first 'click' comes from Click, and the drag adds the phases 0, 1 and 3. With the
        // scroll rect on the button itself, the release clicks again just before phase 3; with the
        // scroll rect on the parent, that second click must be missing.
        Assert.Equal(expected, test.Eval("return heard"));
    });

    /// <summary>Scripts mustn't mistake an interrupted press for a tap.</summary>
    [Theory]
    [InlineData("", "034")]
    [InlineData("finger", "044")]
    [InlineData("object", "044")]
    [InlineData("handler", "04")]
    public void An_interrupted_press_is_a_cancelled_touch(string interruption, string phases) => Run((test, sceneObject) =>
    {
        new SceneObject("events", typeof(EventSystem));
        sceneObject.AddComponent<Canvas>();
        sceneObject.AddComponent<GraphicRaycaster>();
        sceneObject.AddComponent<Image>();
        test.Eval("""
            phases = ''
            object:AddComponent(Norq.Lua.PointerHandler):Attach({ OnTouch = function(_, touch) phases = phases .. touch.phase end })
            """);
        TestEngine.Frame();
        TestInput.Finger(0, TouchPhase.Began, 100, 100);
        // The press has to be handled in a frame of its own, before the interruption follows.
        TestEngine.Frame();
        // Only the last branch lifts or cancels the finger. In the other two it stays down while
        // the whole object or just the handler is switched off.
        if (interruption == "object") sceneObject.SetActive(false);
        else if (interruption == "handler") sceneObject.GetComponent<PointerHandler>()!.enabled = false;
        else TestInput.Finger(0, interruption == "finger" ? TouchPhase.Canceled : TouchPhase.Ended, 100, 100);
        TestEngine.Frame();
        // Phase 0 is the press. A normal release gives 3 and then a 4 as the pointer goes away, so
        // a script can take 3 as the tap; the interrupted presses go from 0 to 4 without it.
        Assert.Equal(phases, test.Eval("return phases"));
    });

    [Fact]
    public void A_press_has_the_id_of_its_touch_even_with_the_mouse() => Run((test, sceneObject) =>
    {
        new SceneObject("events", typeof(EventSystem));
        sceneObject.AddComponent<Canvas>();
        sceneObject.AddComponent<GraphicRaycaster>();
        sceneObject.AddComponent<Image>();
        // The ids are compared inside the callback, because GetTouch(0) needs a touch that still
        // exists.
        test.Eval("""
            same = ''
            local function compare(_, touch) same = same .. tostring(touch.fingerId == Engine.Input.GetTouch(0).fingerId) .. ' ' end
            object:AddComponent(Norq.Lua.PointerHandler):Attach({ OnTouch = compare })
            """);
        // Makes the mouse count as a touch, so that there is one to compare the press with.
        Input.mouseIsTouch = true;
        TestEngine.Frame();
        TestInput.Mouse(true, 100, 100);
        TestInput.Mouse(false, 100, 100);
        for (int i = 0; i < 2; i++) TestEngine.Frame();
        Assert.Equal("true true ", test.Eval("return same"));
    });

    [Fact]
    public void A_function_is_called_when_its_object_is_destroyed() => Run((test, sceneObject) =>
    {
        // One container serves two handlers, but Attach(nil) withdraws it from the second, so
        // heard ends at 1. The page is in a window that is already inactive when its handler is
        // added; its function must be called all the same, while the name and the parent of the
        // page can still be read.
        test.Eval("""
            heard = 0
            local container = Norq.Lua.LuaFunctionContainer(function(o) heard = heard + 1 end)
            local first, second = Engine.SceneObject('a'), Engine.SceneObject('b')
            first:AddComponent(Norq.Lua.DestroyHandler):Attach(container)
            local handler = second:AddComponent(Norq.Lua.DestroyHandler)
            handler:Attach(container)
            handler:Attach(nil)
            Engine.Object.Destroy(first)
            Engine.Object.Destroy(second)

            local window, page = Engine.SceneObject('window'), Engine.SceneObject('page') -- the window was never opened
            window:SetActive(false)
            page.transform:SetParent(window.transform)
            local last = Norq.Lua.LuaFunctionContainer(function(o) name = o.name .. ' of ' .. o.transform.parent.name end)
            page:AddComponent(Norq.Lua.DestroyHandler):Attach(last)
            Engine.Object.Destroy(window)
            return ''
            """);
        // Destruction is completed at the end of the frame, so the notes can be read only after
        // it.
        TestEngine.Frame();
        Assert.Equal("1 page of window", test.Eval("return heard .. ' ' .. tostring(name)"));
    });
}
