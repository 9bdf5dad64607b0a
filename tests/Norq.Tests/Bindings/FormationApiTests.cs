/*
 * Checks the Lua view of formation lists and unit marker renderers by running a script and
 * comparing its returned values, as text joined by " | ", with an expected string. A theory row
 * supplies the script and that string; the test method binds the API to a new context, builds the
 * objects in C#, publishes them as Lua globals, and only then evaluates HELPERS followed by the
 * script. Because the objects are rebuilt for each row, a script may change them freely.
 */
using Engine;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use formations, markers and render queues.</summary>
public class FormationApiTests
{
    /// <summary>
    /// The chunk looks up wedge as soon as it runs, so the global all must exist before evaluation.
    /// The blank last line leaves a newline at the end of the text, which keeps the appended script
    /// off the line that defines many. The set function turns an assignment into a call, so that E
    /// can catch its error.
    /// </summary>
    const string HELPERS = ScriptLines.HELPERS + """
        local N, V3, wedge = Norq, Engine.Vector3, all:GetConfig('wedge')
        local function set(o, k, v) o[k] = v end
        local function many(n) local t = {}; for i = 1, n do t[i] = V3(i, 0, 0) end; return t end

        """;

    /// <summary>
    /// A refused assignment must leave the old list in place: a table holding the number 3, a bare
    /// vector and a table with a nil gap all fail, and Count is still the 1 that wedge started
    /// with. Renaming wedge to 'hook' does not move it in the lookup, so GetConfig('wedge') still
    /// finds it and GetConfig('hook') gives nil. A key set to 7 reads back as "7", while true reads
    /// back as nil.
    /// </summary>
    [Theory]
    [InlineData("wedge == all:GetConfig('wedge'), all:GetConfig('Wedge'), all:GetConfig('line').positions.Count",
        "true | nil | 2")] // the later one of two formations named "line"
    [InlineData("""
        wedge.positions = {}
        local n = wedge.positions.Count
        wedge.positions = many(1000)
        return n, wedge.positions.Count
        """, "0 | 1000")]
    [InlineData("""
        return E(set, wedge, 'positions', { V3(1, 0, 0), V3(2, 0, 0), 3 }) ~= false,
            E(set, wedge, 'positions', V3(1, 2, 3)) ~= false,
            E(set, wedge, 'positions', { V3(1, 0, 0), nil, V3(2, 0, 0) }) ~= false, wedge.positions.Count
        """, "true | true | true | 1")]
    [InlineData("""
        local old = wedge.positions
        local same = old == wedge.positions
        wedge.positions = many(1)
        local other = old ~= wedge.positions
        wedge.positions = nil
        return same, other, wedge.positions
        """, "true | true | nil")]
    [InlineData("""
        wedge.key = 'hook'
        return wedge.key, all:GetConfig('wedge') == wedge, all:GetConfig('hook')
        """, "hook | true | nil")]
    [InlineData("(function() wedge.key = 7; local number = wedge.key; wedge.key = true; return number, wedge.key end)()", "7 | nil")]
    [InlineData("N.RenderQueue.TERRAIN_SURFACE, N.RenderQueue.DEFAULT, N.RenderQueue.CHARACTER", "1900 | 2000 | 2550")]
    [InlineData("""
        return marks.offset.y > 0.024, marks.indicator, marks.root, marks.init,
            E(set, marks, 'height', 1):match('undefined field height')
        """, "true | nil | nil | nil | undefined field height")]
    [InlineData("""
        local f = function() end
        marks.init = f
        others.init = f
        local same = marks.init == others.init
        marks.init = nil
        return same, marks.init
        """, "true | nil")]
    [InlineData("E(marks.Track, marks, 5, true) ~= false, E(set, marks, 'init', {}) ~= false, E(set, marks, 'indicator', 3) ~= false",
        "true | true | true")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        using TestContext test = new();
        // Has to come before Eval, because the helper lines index Norq and Engine at once.
        ScriptApi.Bind(test.Context);
        void SetGlobal(string name, Object value)
        {
            // The value goes on the Lua stack first; SetGlobal receives just the name and takes
            // the value from there.
            Stack.PushObject(test.L, value);
            test.SetGlobal(name);
        }
        // The positions are all zero vectors, so the count is what tells two formations with the
        // same key apart.
        TroopPlacementConfig Config(string key, int count) => new() { key = key, positions = new Vector3[count] };
        // The two "line" entries have 1 and 2 positions, so an expected Count of 2 proves that the
        // later one wins. The entry with an empty key and the null entry check that building the
        // lookup gets past them. AfterLoad is called by hand since this object is made with new
        // instead of being loaded, and it must run after configs is filled.
        var all = new TroopPlacementConfigs { configs = [Config("wedge", 1), Config("line", 1), new() { key = "" }, null, Config("line", 2)] };
        ((IStoredHooks)all).AfterLoad();
        SetGlobal("all", all);
        // Two separate renderers let a script give both the same Lua function and check that the
        // init values compare equal.
        SetGlobal("marks", new SceneObject("marks").AddComponent<UnitCustomRenderer>()!);
        SetGlobal("others", new SceneObject("others").AddComponent<UnitCustomRenderer>()!);
        // ReturnTexts takes rows that are bare expression lists as well as rows with their own
        // return statement.
        Assert.Equal(results, test.Eval($"{HELPERS}{ScriptLines.ReturnTexts(script)}"));
    });
}
