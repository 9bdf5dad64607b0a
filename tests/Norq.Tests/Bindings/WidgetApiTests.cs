/*
 * Checks how the game's widgets and scene helpers behave when Lua uses them, with the results
 * compared as text. The first theory lets each script create its own components and concentrates
 * on conversions, nil and wrong arguments. The second loads a stored window with two images,
 * because values such as colour items, labels and conditions come from stored data there, and
 * checks that scripts find and apply them. Both pass their local names to ScriptLines.Values as a
 * setup that comes before the script.
 */
using Engine;
using Norq.Tests.Arcade;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use the game's own widgets and helpers for scenes.</summary>
public class WidgetApiTests
{
    /// <summary>
    /// The function C makes a new object for each call, so two components created with it don't
    /// share an object and can't find each other through GetComponent.
    /// </summary>
    const string LOCALS = """
        local N, V2, V3, SO = Norq, Engine.Vector2, Engine.Vector3, Engine.SceneObject
        local function C(T) return SO('x'):AddComponent(T) end
        """;

    /// <summary>
    /// Some results follow from Lua's own rules. 0 counts as true and nil as false, so
    /// hasPointerClick = 0 reads back as true. In 'local e = l:Get(2.7), l:Get('2')' only the first
    /// value is kept, and the second call just has to succeed. Others follow from the conversion:
    /// -2.9 is cut towards zero to -2, {at, nil, at} keeps its gap and has 3 entries, and a table
    /// with a wrong element leaves the old list in place, so Colors.Count stays 0. A condition
    /// component without conditions accepts any values, even nil.
    /// </summary>
    [Theory]
    [InlineData("""
        local a = C(N.AnimationController)
        a.OnReceiveEvent = print
        return type(a.OnReceiveEvent), E(a.GetAnimation, a, 5) ~= false, type(N.AnimatorStatePlaySound)
        """, "userdata | true | table")]
    [InlineData("""
        local m = C(N.DoughnutModel)
        m.UnitWidth = -2.9
        m.Colors = {}
        return m.UnitWidth, m.Colors.Count, E(function() m.Colors = {V3(1,1,1)} end):match('Color expected, got Vector3%.'),
            m.Colors.Count, E(N.UnlockValues, 1)
        """,
        "-2 | 0 | Color expected, got Vector3. | 0 | failed to match arguments of constructor UnlockValues")]
    [InlineData("""
        local P, t = N.SceneObjectPool, SO('t')
        local a = P.Alloc(t)
        P.Release(a)
        return P.HasFree(t), P.Alloc(t, nil) == a, E(P.Alloc, t, nil, nil), N.SceneObjectIdentifier.Get('no such')
        """, "true | true | failed to match arguments of method SceneObjectPool::Alloc | nil")]
    [InlineData("""
        local p, v, f = C(N.PointerEventFilter), C(N.VideoPlayerController), function() end
        p.hasPointerClick = 0
        p.hasPointerUp = nil
        v.errorReceived = f
        return p.hasPointerClick, p.hasPointerUp, type(v.errorReceived), E(N.RichTextEffect.RunTypewriter, nil)
        """,
        "true | false | userdata | failed to match arguments of method RichTextEffect::RunTypewriter")]
    [InlineData("""
        local l = C(N.ColorList)
        return E(l.Use, l, true), E(l.Use, l), l:ToHtmlStringRGBA(0), E(N.ColorList.UseToChildren, nil, 1) ~= false
        """,
        "bad argument #1 to 'ColorList::Use' (Int32 or String expected, got true) | "
        + "failed to match arguments of method ColorList::Use | 00000000 | true")]
    [InlineData("""
        local l = C(N.SceneObjectList)
        local e = l:Get(2.7), l:Get('2')
        return e, l.items.Count, E(l.Get, l, true), E(l.Get, l, 1, 2)
        """,
        "nil | 0 | bad argument #1 to 'SceneObjectList::Get' (Int32 or String expected, got true) | "
        + "failed to match arguments of method SceneObjectList::Get")]
    [InlineData("""
        local c = C(N.RadarChartAnimated)
        c:SetValues({0.2, 1.5, -1}, false)
        return E(c.SetValues, c, nil) ~= false, E(c.SetValues, c, 'x'), E(c.SetValue, c, 1)
        """,
        "true | bad argument #1 to 'RadarChartAnimated::SetValues' (Single[] or List`1 expected, got x) | "
        + "failed to match arguments of method RadarChartAnimated::SetValue")]
    [InlineData("""
        local l, r = C(N.SceneObjectLabels), SO('r')
        return l:TryAddLabel('a'), l:TryAddLabel('a'), N.SceneObjectLabels.FindAll(l.transform, 'a').Count,
            N.SceneObjectLabels.FindAll(r.transform, 'a').Count, N.SceneObjectLabels.Find(r.transform, 'a')
        """, "true | false | 1 | 0 | nil")]
    [InlineData("""
        local at = SO('r').transform
        return N.SceneObjectLabels.Find(at, nil), N.SceneObjectLabels.FindAll(at, {}).Count,
            N.SceneObjectIdentifier.Get(nil), N.Placeholder.Find(C(N.Placeholder).transform, true, 0),
            N.ReferenceTable.Get(C(N.ReferenceTable), nil), C(N.TimelineList):Contains(nil),
            C(N.ColorList):Contains(nil), C(N.SpriteList):Contains({})
        """, "nil | 0 | nil | nil | nil | false | false | false")]
    [InlineData("""
        local l, at = C(N.ComponentReferenceTableList), SO('r').transform
        l.children = {at, nil, at}
        local n = l.children.Count
        l.children = nil
        return n, l.children
        """, "3 | nil")]
    [InlineData("""
        local v = N.UnlockValues()
        v:Set('a', 1)
        local g = C(N.UnlockConditionBehaviour)
        return g:Validate(v), g:Validate(nil), N.UnlockConditionBehaviour.ValidateChildren(g.transform, v).Count,
            E(N.UnlockConditionBehaviour.ValidateChildren, nil, v) ~= false
        """, "true | true | 0 | true")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        // Scripts call Alloc, Release and HasFree on the type and name no pool, so one has to
        // exist and be initialized before they run.
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        Assert.Equal(results, ScriptLines.Values(LOCALS, script));
    });

    /// <summary>The scripts use a stored window "w" with two images, and can ask for the images' red values.</summary>
    [Theory]
    [InlineData("""
        local colours = w:GetComponent(N.UI.BulkColorEdit)
        colours:Use('lit')
        local lit = reds()
        colours:Use(1)
        return lit, reds()
        """, "1.0 1.0 | 0.0 0.0")]
    [InlineData("""
        N.ColorList.UseToChildren(w, 2)
        return reds()
        """, "0.25 0.5")]
    [InlineData("""
        local second = N.Placeholder.Find(w, 'gate', 2)
        N.Placeholder.HideAll(w, 'gate')
        return second.name, A.sceneObject.activeSelf, B.sceneObject.activeSelf
        """, "B | false | false")]
    [InlineData("""
        local found = N.SceneObjectLabels.Find(w, 'toll')
        local gates = w:GetComponent(N.ReferenceTable):Get('gates')
        return found.name, found:GetComponent(N.SceneObjectLabels):Contains('bridge'), gates.Count
        """, "B | false | 2")]
    [InlineData("""
        local values, gate = N.UnlockValues(), w:GetComponent(N.UnlockConditionBehaviour)
        local before = gate:Unlock(values)
        values:Set('key', 1)
        return before, gate:Unlock(values)
        """, "false | true")]
    public void Scripts_use_what_authors_have_stored(string script, string results) => TestEngine.Run(() =>
    {
        // A reference such as "#A:Engine.UI.Image" names an object of this graph and the component
        // wanted from it. Scripts count items from 1: Use(1) picks "dark", and UseToChildren(w, 2)
        // picks the item behind the empty one, whose red values 0.25 and 0.5 tell the two images
        // apart. Both placeholders have the label "gate" and differ only in their value, so Find
        // needs the 2 to reach B. The labels "gate" and "toll" are on B alone. The condition asks
        // for key = 1, so Unlock fails until the script sets that value.
        StoredGraph.Load("""
            { "name": "Window",
              "Norq.UI.BulkColorEdit": { "rename": true, "children": ["#A:Engine.RectTransform", "#B:Engine.RectTransform"],
                "items": [{ "name": "dark", "color": [0, 0, 0, 1] }, { "name": "lit", "color": [1, 1, 1, 1] }] },
              "Norq.ReferenceTable": { "items": [{ "name": "gates", "components": ["#A:Engine.UI.Image", "#B:Engine.UI.Image"] }] },
              "Norq.UnlockConditionBehaviour": { "unlockConditions": [{ "name": "key", "value": 1 }] },
              "children": [
                { "name": "A", "Engine.RectTransform": {}, "Engine.UI.Image": {},
                  "Norq.ColorList": { "items": [{}, { "color": [0.25, 0, 0, 1] }] },
                  "Norq.Placeholder": { "label": { "name": "gate", "value": 1 } } },
                { "name": "B", "Engine.RectTransform": {}, "Engine.UI.Image": {},
                  "Norq.ColorList": { "items": [{}, { "color": [0.5, 0, 0, 1] }] },
                  "Norq.Placeholder": { "label": { "name": "gate", "value": 2 } },
                  "Norq.SceneObjectLabels": { "labels": ["gate", "toll"] } } ] }
            """);
        // The graph must be loaded by now, as this setup looks up the window by its name. The
        // function reds reads the colours at the moment of the call and returns them as a string,
        // so a script can keep an earlier result and compare it with one taken after another
        // change.
        Assert.Equal(results, ScriptLines.Values($"""
            {LOCALS}
            local w = SO.Find('Window').transform
            local A, B = w:Find('A'):GetComponent(Engine.UI.Image), w:Find('B'):GetComponent(Engine.UI.Image)
            local function reds() return A.color.r .. ' ' .. B.color.r end
            """, script));
    });
}
