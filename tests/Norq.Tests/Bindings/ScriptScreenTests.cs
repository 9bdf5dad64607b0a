/*
 * Builds a screen with a Lua script and works it with simulated pointer input, to check that
 * interface parts made by scripts lay out and react. Both tests bind the types, run SCREEN and let
 * a frame pass before any input. The first reads what the script's listeners recorded in the Lua
 * table said; the second asks the event system whether the interface under the pointer leaves
 * gestures to the map.
 */
using Engine;
using Engine.EventSystems;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

public class ScriptScreenTests
{
    /// <summary>
    /// Zero anchors and pivots make x and y count from the parent's lower left corner, so on the
    /// canvas they match the pointer positions in the tests. The view spans 10 to 110 both ways;
    /// ten cells of 50 by 40 in two columns make the grid 200 high. The layout is rebuilt before
    /// the view goes to the top, because that position depends on the grid's height. said is global
    /// so that later scripts in the same state can read it.
    /// </summary>
    const string SCREEN = """
        local V2, SO, UI = Engine.Vector2, Engine.SceneObject, Engine.UI
        said = {}
        local function say(name) return function(value) said[#said + 1] = name .. ' ' .. tostring(value) end end
        local function add(parent, x, y, width, height, ...)
            local rect = SO('part', {Engine.RectTransform, ...}).transform
            rect:SetParent(parent, false)
            rect.anchorMin, rect.anchorMax, rect.pivot = V2(0, 0), V2(0, 0), V2(0, 0)
            rect.anchoredPosition, rect.sizeDelta = V2(x, y), V2(width, height)
            return rect
        end

        SO('events', {Engine.EventSystems.EventSystem})
        local canvas = SO('canvas', {Engine.RectTransform, Engine.Canvas, UI.GraphicRaycaster}).transform
        local view = add(canvas, 10, 10, 100, 100, UI.Image, UI.RectMask2D, UI.ScrollRect):GetComponent(UI.ScrollRect)
        local grid = add(view.transform, 0, 0, 100, 0, UI.GridLayoutGroup, UI.ContentSizeFitter)
        grid.pivot = V2(0, 1)
        grid:GetComponent(UI.ContentSizeFitter).verticalFit = 2
        local cells = grid:GetComponent(UI.GridLayoutGroup)
        cells.cellSize, cells.constraint, cells.constraintCount = V2(50, 40), UI.GridLayoutGroup.Constraint.FixedColumnCount, 2
        for i = 1, 10 do
            local cell = add(grid, 0, 0, 0, 0, UI.Image, UI.Button)
            cell:GetComponent(UI.Image).color = Engine.Color(i / 10, 0, 1 - i / 10, 1)
            cell:GetComponent(UI.Button).onClick:AddListener(function() say('cell')(i) end)
        end
        view.content, view.horizontal = grid, false
        UI.LayoutRebuilder.ForceRebuildLayoutImmediate(grid)
        view.verticalNormalizedPosition = 1
        local slider = add(canvas, 130, 20, 100, 20, UI.Image, UI.Slider):GetComponent(UI.Slider)
        slider.maxValue = 4
        slider.onValueChanged:AddListener(say('slider'))
        add(canvas, 130, 60, 20, 20, UI.Image, UI.Toggle):GetComponent(UI.Toggle).onValueChanged:AddListener(say('toggle'))
        """;

    [Fact]
    public void A_screen_built_by_a_script_is_clicked_dragged_and_scrolled() => TestEngine.Run(() =>
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        test.Eval(SCREEN);
        // Empties the list as it reads it, so each assertion sees just the events since the
        // previous call.
        string? Said() => test.Eval("local text = table.concat(said, ', '); said = {}; return text");
        TestEngine.Frame();

        // At the top of the grid the first row covers y 70 to 110 and the second 30 to 70, so (20,
        // 100) hits cell 1 and (70, 60) hits cell 4.
        TestInput.Drag((20, 100));
        TestInput.Drag((70, 60));
        Assert.Equal("cell 1, cell 4", Said());
        TestInput.Scroll(0, -1);
        TestEngine.Frame();
        TestInput.Drag((20, 100));
        Assert.Equal("cell 3", Said());
        TestInput.Drag((20, 20), (20, 30), (20, 110));
        Assert.Equal("", Said()); // a drag is no click
        // The slider starts at x 130 and is 100 wide with a maximum of 4, so x 180 gives 50 / 100
        // * 4 = 2 and x 205 gives 3.
        TestInput.Drag((180, 30), (205, 30));
        Assert.Equal("slider 2.0, slider 3.0", Said());
        TestInput.Drag((140, 70));
        TestInput.Drag((140, 70));
        Assert.Equal("toggle true, toggle false", Said());
    });

    [Fact]
    public void Marked_parts_of_the_interface_leave_gestures_to_the_map() => TestEngine.Run(() =>
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        test.Eval(SCREEN);
        SceneObject canvas = Object.FindFirstObjectByType<Canvas>()!.sceneObject, events = EventSystem.current!.sceneObject;
        string? Ask() => test.Eval("""
            local s = Engine.EventSystems.EventSystem.current
            local mark = s:GetCurrentPropagateEventsToGesture()
            return tostring(s:IsPointerPropagateEventsToGesture()) .. ' ' .. tostring(mark and mark.pan)
            """);
        TestEngine.Frame();
        TestInput.MoveMouse(140, 70);
        TestEngine.Frame();
        Assert.Equal("false nil", Ask());
        canvas.AddComponent<PropagateEventsToGesture>().pan = true;
        Assert.Equal("false nil", Ask()); // PropagateEventsToGesture only works with the game's own InputModule
        events.AddComponent<InputModule>();
        TestEngine.Frame();
        Assert.Equal("true true", Ask());
        // No part of the screen lies at this point, so gestures pass and there is no mark to
        // return.
        TestInput.MoveMouse(300, 170);
        TestEngine.Frame();
        Assert.Equal("true nil", Ask());
    });
}
