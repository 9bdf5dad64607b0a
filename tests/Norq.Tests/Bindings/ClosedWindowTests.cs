/*
 * Opens and closes 200 windows twice through Lua and checks that neither heap keeps them.
 * OpenAndClose returns weak references to a window's components, and OpenAndCloseAll gathers
 * these, runs both garbage collectors in turn and returns the size of Lua's heap. The test then
 * counts the components still alive after the first batch and compares the heap sizes after both
 * batches.
 */
using System;
using System.Collections.Generic;
using System.Globalization;
using System.Linq;
using System.Runtime.CompilerServices;
using Engine;
using Engine.EventSystems;
using Engine.UI;
using Norq.Lua;
using Norq.Tests.App;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>
/// Tests that closed windows are freed despite a reference cycle through the managed heap and Lua's heap: a window refers to its widgets,
/// the widgets to their listeners, and the listeners to the window.
/// </summary>
public class ClosedWindowTests
{
    /// <summary>
    /// Needs the globals canvas, Card, Button, Toggle and InputField by the time open is called.
    /// The closures capture self, and self.card holds the components that keep those closures,
    /// which closes the cycle under test.
    /// </summary>
    const string WINDOW = """
        local UI = Engine.UI
        local Window = {}
        Window.__index = Window

        function Window:add(template) return Engine.Object.Instantiate(template, self.card.transform) end
        function Window:close() Engine.Object.Destroy(self.card) end

        function open()
            local self = setmetatable({ card = Engine.Object.Instantiate(Card, canvas) }, Window)
            self.card:AddComponent(Norq.Lua.Behaviour):Attach(self)
            self.card:AddComponent(Norq.Lua.DestroyHandler):Attach(Norq.Lua.LuaFunctionContainer(function() self.isClosed = true end))
            self:add(Toggle):GetComponent(UI.Toggle).onValueChanged:AddListener(function(isOn) self.isChosen = isOn end)
            self:add(InputField):GetComponent(Text.RichInputField).onEndEdit:AddListener(function(text) self.name = text end)
            self:add(Button):GetComponent(UI.Button).onClick:AddListener(function() self:close() end)
            Tweener.alphaCanvas(self.card:AddComponent(Engine.CanvasGroup), 1, 0.01):setOnComplete(function() self.isOpen = true end)

            -- Inactive from here on, so OnCreate is never called for components that are added to it.
            local page = self:add(Card)
            page:SetActive(false)
            page:AddComponent(Norq.Lua.Behaviour):Attach({ page = page })
            page:AddComponent(Norq.Lua.DestroyHandler):Attach(Norq.Lua.LuaFunctionContainer(function() self:close() end))
            return ''
        end
        """;

    [Fact]
    public void Closed_windows_leak_no_memory() => TestEngine.Run(() =>
    {
        Game.OpenResources();
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // The simulated click reaches the button through this event system and the canvas's
        // raycaster.
        new SceneObject("events", typeof(EventSystem));
        Transform canvas = new SceneObject("canvas", typeof(Canvas), typeof(GraphicRaycaster)).transform;
        Stack.PushUserdata(test.L, canvas);
        test.SetGlobal("canvas");
        foreach (string template in (string[])["Card", "Button", "Toggle", "InputField"])
        {
            Stack.PushUserdata(test.L, Resources.Load<SceneObject>("_Widgets/" + template)!);
            test.SetGlobal(template);
        }
        test.Eval(WINDOW + " return ''");

        // Only weak references are stored, so the list itself keeps no component alive.
        List<WeakReference> parts = [];
        double OpenAndCloseAll(int count)
        {
            for (int i = 0; i < count; i++) parts.AddRange(OpenAndClose(test, canvas));
            for (int i = 0; i < 3; i++) // .NET and Lua can each free more after the other one has collected its garbage
            {
                test.Eval("collectgarbage() return ''");
                GC.Collect();
                GC.WaitForPendingFinalizers();
                test.Context.OnUpdate();
            }
            // Lua reports kilobytes with a decimal point, hence the invariant culture.
            return double.Parse(test.Eval("return collectgarbage('count')")!, CultureInfo.InvariantCulture);
        }

        // The first batch also pays for whatever is allocated once, so its heap size serves as the
        // baseline.
        double kilobytes = OpenAndCloseAll(200);
        // Each window adds the same number of components, so this quotient is one window's share:
        // of 200 windows, at most one window's worth may still be alive.
        Assert.InRange(parts.Count(static part => part.IsAlive), 0, parts.Count / 200);
        // Growth of 10 kilobytes over 200 windows is about 0.05 for each. Shrinking is fine, so
        // there is no lower limit.
        Assert.InRange(OpenAndCloseAll(200) - kilobytes, double.NegativeInfinity, 10);
    });

    /// <summary>
    /// Inlined into the loop, the strong references in components could stay in the caller's frame
    /// and keep a window alive during the collection.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static WeakReference[] OpenAndClose(TestContext test, Transform canvas)
    {
        test.Eval("return open()");
        // Must happen before the click, while the window is still the canvas's child. The argument
        // true includes the inactive page.
        Component[] components = canvas.GetChild(0).GetComponentsInChildren<Component>(true);
        WeakReference[] parts = Array.ConvertAll(components, static part => new WeakReference(part));
        TestEngine.Frame();
        TestInput.Click(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2); // on the button that closes the window
        // Shows that the click really hit the button, and that GetChild(0) will find the new
        // window on the next call.
        Assert.Equal(0, canvas.childCount);
        return parts;
    }
}
