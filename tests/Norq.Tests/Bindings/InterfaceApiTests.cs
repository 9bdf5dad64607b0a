/*
 * Exercises the Lua view of the user interface, from rectangles and layouts to widgets, events,
 * canvases and a few device helpers. A row holds a script and the text of its results joined by "
 * | "; ScriptLines.Values runs HELPERS and the script, and the test compares the text. There is no
 * scene setup in C#, so a script creates what it needs through C and rect. Rows cover three kinds
 * of behaviour: computed geometry, conversion of Lua values on assignment, and the errors raised
 * for wrong arguments.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use rectangles, layouts, widgets, canvases and their events.</summary>
public class InterfaceApiTests
{
    /// <summary>
    /// Both functions create the scene object with a RectTransform, so that layouts and widgets
    /// have a rectangle to work on and rect can return one as the object's transform. C returns the
    /// component, rect the transform, which is why rows write c.transform when they set a parent.
    /// Names such as V2 and U are locals of the chunk, and each call makes a new object, so two
    /// calls in one row give independent widgets.
    /// </summary>
    const string HELPERS = """
        local V2, V3, SO, U, EV = Engine.Vector2, Engine.Vector3, Engine.SceneObject, Engine.UI, Engine.EventSystems
        local function C(T) return SO('x', {Engine.RectTransform}):AddComponent(T) end
        local function rect() return SO('x', {Engine.RectTransform}).transform end
        """;

    /// <summary>
    /// In the grid row, the third child of two columns starts row two: x is 10 / 2 = 5 and y is
    /// -(20 + 3 + 10) = -33. In the slider row, f is added twice, so setting 3 adds 6; the silent
    /// change adds nothing, and one RemoveListener drops both entries. Numbers cut toward zero for
    /// integer members, so -2.9 becomes -2. Toggle values follow Lua truth, so 0 switches on.
    /// Reading color yields a copy, so i.color.r = 0 changes nothing. NaN and infinity leave the
    /// scroll position at 0.5.
    /// </summary>
    [Theory]
    // Rectangles
    [InlineData("""
        local t = rect()
        t.pivot = V2(.5,.5)
        t.sizeDelta = V2(100,50)
        t.localPosition = V3(0,0,0)
        t:SetPivotInPlace(V2(0,0))
        local r = t:GetWorldRect()
        return t.localPosition, r.x, r.y, r.width, r.height
        """, "(-50.00, -25.00, 0.00) | -50.0 | -25.0 | 100.0 | 50.0")]
    [InlineData("""
        local t = rect()
        local c = {V3(), V3(), V3(), V3()}
        t:GetLocalCorners(c)
        return c[1], E(t.GetLocalCorners, t, nil) ~= false, E(Engine.RectTransform.GetWorldRect, nil):match('NullReference')
        """, "(0.00, 0.00, 0.00) | true | NullReference")]
    [InlineData("""
        local R, t = Engine.RectTransformUtility, rect()
        local a, b = R.ScreenPointToLocalPointInRectangle(t, V2(3, 4), nil)
        return a, b, R.RectangleContainsScreenPoint(t, V2(51, 0)),
            E(R.RectangleContainsScreenPoint, t), E(R.CalculateRelativeRectTransformBounds)
        """,
        "true | (3.00, 4.00) | false | failed to match arguments of method RectTransformUtility::RectangleContainsScreenPoint | "
        + "failed to match arguments of method RectTransformUtility::CalculateRelativeRectTransformBounds")]
    [InlineData("""
        local p, t = rect(), rect()
        p.sizeDelta = V2(200, 100)
        t:SetParent(p, false)
        t.anchorMin = V2(0, 0)
        t.anchorMax = V2(1, 1)
        t.offsetMin = V2(10, 20)
        t.offsetMax = V2(-30, -40)
        local a, b = t.rect, t.anchoredPosition
        t.pivot = V2(0, 0)
        t:SetInsetAndSizeFromParentEdge(2, 5, 30)
        return a, b, t.rect, t.rect.x, t.anchorMin
        """,
        "(x:-80.00, y:-20.00, width:160.00, height:40.00) | (-10.00, -10.00) | "
        + "(x:0.00, y:0.00, width:160.00, height:30.00) | 0.0 | (0.00, 1.00)")]
    [InlineData("""
        local R, p, t = Engine.RectTransformUtility, rect(), rect()
        p.sizeDelta = V2(200, 100)
        t:SetParent(p, false)
        t.anchorMin, t.anchorMax, t.pivot = V2(0, 0), V2(0, 0), V2(0, 0)
        t.anchoredPosition, t.sizeDelta = V2(10, 20), V2(30, 10)
        R.FlipLayoutOnAxis(p, 0, true, true)
        local mirrored = t:GetWorldRect()
        R.FlipLayoutAxes(p, true, true)
        return mirrored, t:GetWorldRect(), R.CalculateRelativeRectTransformBounds(p, t)
        """,
        "(x:60.00, y:-30.00, width:30.00, height:10.00) | (x:-30.00, y:60.00, width:10.00, height:30.00) | "
        + "Center: (-25.00, 75.00, 0.00), Extents: (5.00, 15.00, 0.00)")]
    [InlineData("""
        local R, c, t = Engine.RectTransformUtility, C(Engine.Canvas), rect()
        t:SetParent(c.transform, false)
        t.anchoredPosition, t.sizeDelta = V2(5.2, 0.4), V2(20, 10)
        return R.PixelAdjustRect(t, c), R.PixelAdjustPoint(V2(1, 1), t, c)
        """, "(x:-10.20, y:-5.40, width:20.00, height:10.00) | (0.80, 0.60)")]
    [InlineData("Engine.TextAnchor.UpperLeft, Engine.TextAnchor.MiddleCenter, Engine.TextAnchor.LowerRight", "0 | 4 | 8")]
    // Layouts
    [InlineData("""
        local g = SO('G', {Engine.RectTransform, U.GridLayoutGroup}):GetComponent(U.GridLayoutGroup)
        g.childAlignment = 0
        g.cellSize = V2(10,20)
        g.spacing = V2(2,3)
        g.constraint = 1
        g.constraintCount = 2
        local t
        for i = 1, 3 do
            t = SO('c', {Engine.RectTransform}).transform
            t.pivot = V2(.5,.5)
            t:SetParent(g.transform, false)
        end
        U.LayoutRebuilder.ForceRebuildLayoutImmediate(g.transform)
        return t.anchoredPosition, t.drivenByObject == g
        """, "(5.00, -33.00) | true")]
    [InlineData("""
        local e = C(U.LayoutElement)
        e.preferredWidth = 40
        e.preferredHeight = 9
        local g = U.LayoutUtility.GetPreferredSize
        return g(e.transform, 0.5), g(e.transform, -1), g(nil, 0)
        """, "40.0 | 9.0 | 0.0")]
    [InlineData("""
        local g = C(U.VerticalLayoutGroup)
        g.padding.left = 7
        g.childAlignment = 9
        local same = g.padding == g.padding
        g.spacing = 2
        local left = g.padding.left
        g.padding = nil
        return same, left, g.padding, g.childAlignment, g.spacing, E(function() g.preferredWidth = 1 end) ~= false
        """, "true | 7 | nil | 9 | 2.0 | true")]
    [InlineData("""
        local f = C(U.ContentSizeFitter)
        f.horizontalFit = 2.9
        return f.horizontalFit, U.GridLayoutGroup.Constraint == U.GridLayoutGroup_Constraint
        """, "2 | true")]
    // Widgets
    [InlineData("""
        local s = C(U.Slider)
        s.minValue = 0
        s.maxValue = 10
        s.value = 1
        local n, f = 0
        f = function(v) n = n + v end
        local e = s.onValueChanged
        e:AddListener(f)
        e:AddListener(f)
        s.value = 3
        s:SetValueWithoutNotify(5)
        e:RemoveListener(f)
        s.value = 4
        return n
        """, "6.0")]
    [InlineData("""
        local t = C(U.Toggle)
        local got
        t.onValueChanged:AddListener(function(v) got = v end)
        t.isOn = 0
        local on = got
        t.isOn = nil
        t.onValueChanged = nil
        t.isOn = true
        return on, got, t.onValueChanged, t.isOn
        """, "true | false | nil | true")]
    [InlineData("""
        local t = C(U.Toggle)
        t.onValueChanged:AddListener(function() error('no') end)
        return E(function() t.isOn = true end):match('no')
        """, "no")]
    [InlineData("""
        local b, i = C(U.Button), C(U.Image)
        i.color = Engine.Color(1, 0, 0, 1)
        i.color.r = 0
        b.onClick = nil
        i.sprite = nil
        return b.onClick, i.color.r, i.sprite, E(function() i.color = {1, 0, 0, 1} end),
            E(U.Slider.SetValueWithoutNotify, C(U.Toggle), 1)
        """,
        "nil | 1.0 | nil | Norq.Lua.LuaException: Color expected, got TABLE. | Norq.Lua.LuaException: Slider expected, got Toggle.")]
    [InlineData("""
        local m, i = C(U.RectMask2D), C(U.Image)
        m:AddClippable(i)
        m:AddClippable(nil)
        m:RemoveClippable(i)
        m.padding = Engine.Vector4(1, 2, 3, 4)
        return m.padding.w, m.rectTransform == m.transform, E(m.AddClippable, m),
            E(function() m.softness = V2(1, 2) end), E(function() m.canvasRect = 1 end) ~= false
        """,
        "4.0 | true | Norq.Lua.LuaException: IClippable expected, got NONE. | "
        + "Norq.Lua.LuaException: Vector2Int expected, got Vector2. | true")]
    [InlineData("""
        local v, c = C(U.ScrollRect), rect()
        v.content = c
        v.horizontalScrollbar = C(U.Scrollbar)
        v.horizontalScrollbar = nil
        v:StopMovement()
        v.verticalNormalizedPosition = '0.25'
        return v.content == c, v.horizontalScrollbar, E(function() v.verticalNormalizedPosition = {} end) ~= false
        """, "true | nil | true")]
    [InlineData("""
        local v, c, n = C(U.ScrollRect), rect(), 0
        c:SetParent(v.transform, false)
        c.sizeDelta = V2(100, 300)
        v.content = c
        v.onValueChanged:AddListener(function(p)
            n = n + 1
            if p.y == 0 then error('end') end
        end)
        v.verticalNormalizedPosition = 1
        v.verticalNormalizedPosition = 1
        return n, v.verticalNormalizedPosition, E(function() v.verticalNormalizedPosition = 0 end):match('end')
        """, "1 | 1.0 | end")]
    [InlineData("""
        local v, c = C(U.ScrollRect), rect()
        c:SetParent(v.transform, false)
        c.sizeDelta = V2(100, 300)
        v.content = c
        v.verticalNormalizedPosition = 0.5
        v.verticalNormalizedPosition = 0 / 0
        v.verticalNormalizedPosition = 1 / 0
        return v.verticalNormalizedPosition
        """, "0.5")]
    [InlineData("""
        local s, t, n = C(U.Slider), C(U.Toggle), ''
        local f = function(v) n = n .. tostring(v) end
        s.onValueChanged:AddListener(f)
        t.onValueChanged:AddListener(f)
        t.isOn = true
        s.value = 1
        t.onValueChanged:RemoveListener(f)
        t.isOn = false
        s.value = 0
        return n
        """, "true1.00.0")]
    // Canvases and the event system
    [InlineData("""
        local c = C(Engine.Canvas)
        c.additionalShaderChannels = 9
        c.sortingOrder = -2.9
        c.worldCamera = nil
        return c.additionalShaderChannels, c.sortingOrder, c.worldCamera, c.scaleFactor
        """, "9 | -2 | nil | 1.0")]
    [InlineData("""
        local S = EV.EventSystem
        local none = S.current
        local s = C(S)
        local same = S.current == s
        S.current = nil
        return none, same, S.current, s:IsPointerOverSceneObject(), s:IsPointerOverSceneObject(-1),
            E(s.IsPointerOverSceneObject, s, 1, 2), s.alreadySelecting
        """,
        "nil | true | nil | false | false | failed to match arguments of method EventSystem::IsPointerOverSceneObject | false")]
    [InlineData("""
        local S = EV.EventSystem
        local s = C(S)
        return s:IsPointerPropagateEventsToGesture(), s:GetCurrentPropagateEventsToGesture(-1),
            E(s.IsPointerPropagateEventsToGesture, s, 1, 2),
            E(S.GetCurrentPropagateEventsToGesture, nil):match('NullReference')
        """,
        "true | nil | failed to match arguments of method EventSystemExternsions::IsPointerPropagateEventsToGesture | NullReference")]
    [InlineData("""
        local i = C(U.Image)
        local e = Norq.LuaExtensions.SetCanvasEffect
        e(i, UIFx.EffectMode.Sepia, 1, UIFx.ColorMode.Add, 0.5)
        return UIFx.EffectMode.Pixel, UIFx.ColorMode.Subtract
        """, "4 | 3")]
    // Device and diagnostics
    [InlineData("E(Engine.Input.GetKey, true), Engine.TouchPhase.Ended, Engine.Space.Self",
        "bad argument #1 to 'Input::GetKey' (KeyCode or String expected, got true) | 3 | 1")]
    [InlineData("""
        return Engine.Preferences.GetInt('no such key', 7), Engine.Preferences.GetString('no such key'),
            Engine.Preferences.GetString('no such key', nil), Engine.Application.version
        """, "7 |  | nil | nil")]
    [InlineData("""
        local D, P = Engine.Debug, Engine.Profiling.Profiler
        D.DrawLine(V3(), V3())
        D.DrawRay(V3(), V3(), Engine.Color(), 1, false)
        P.BeginSample('a', nil)
        P.EndSample(5)
        return E(D.DrawLine, V3()), E(P.BeginSample, 'a', 5) ~= false, E(P.BeginSample)
        """,
        "failed to match arguments of method Debug::DrawLine | true | failed to match arguments of method Profiler::BeginSample")]
    [InlineData("""
        Engine.GUIUtility.systemCopyBuffer = 'kopiert'
        local copied = Engine.GUIUtility.systemCopyBuffer
        Engine.GUIUtility.systemCopyBuffer = nil
        return copied, Engine.GUIUtility.systemCopyBuffer
        """, "kopiert | ")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, script)));
}
