/*
 * Checks the functions that scripts call through Norq.Lua.NativeUtils: null and type checks,
 * conversion of lists to tables, logging and the lookup of referenced components. The tests store
 * C# objects in Lua globals as userdata, and scripts pass them to the functions and return the
 * outcome as text. Expected errors are caught in the script by pcall, so they reach the assertions
 * as text too.
 */
using System.Collections.Generic;
using Engine;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

public class NativeUtilsTests
{
    /// <summary>
    /// A missing argument (NONE) is an error for IsNull, while an explicit nil counts as null.
    /// Booleans arrive as 1 and 0. Elements of a ulong list arrive as floats, so ulong.MaxValue is
    /// rounded to 1.844674407371e+19. ToString(ints, thing) is expected to give the text of its
    /// second argument.
    /// </summary>
    [Theory]
    [InlineData("return tostring(U.IsNull(nil)) .. tostring(U.IsNull(thing))", "truefalse")]
    [InlineData("return U.IsNull(1)", "Object expected, got NUMBER.")]
    [InlineData("return U.IsNull()", "Object expected, got NONE.")]
    [InlineData("return tostring(U.As(nil, 1)) .. tostring(U.As(thing, U)) .. tostring(U.As(U.IsOut, thing))", "falsefalsefalse")]
    [InlineData("return U.As(thing, {})", "TABLE at index 2 has not been bound as UserData")]
    [InlineData("return table.concat(U.IntArrToTable(ints), ',')", "1,2,3")]
    [InlineData("return U.IntArrToTable(ints, 1)", "failed to argument #1 to 'NativeUtils::IntArrToTable' (number[] required)")]
    [InlineData("return table.concat(U.UnmanagedElemListToTable(truths), ',')", "1,0")]
    [InlineData("return table.concat(U.UnmanagedElemListToTable(longs), ',')", "1.0,1.844674407371e+19")]
    [InlineData("return #U.UnmanagedElemListToTable(texts)",
        "failed to argument #1 to 'NativeUtils::UnmanagedElemListToTable' (number[] required)")]
    [InlineData("return U.ToString(ints, thing)", "Engine.Object")]
    [InlineData("return U.ToString()", "Object expected, got NONE.")]
    public void Scripts_can_inspect_and_convert_objects(string code, string result)
    {
        using TestContext test = new();
        (string name, object value)[] globals =
        [
            ("thing", new Object()), ("ints", new[] { 1, 2, 3 }), ("truths", new List<bool> { true, false }),
            ("longs", new List<ulong> { 1, ulong.MaxValue }), ("texts", new List<string> { "a" }),
        ];
        foreach ((string name, object value) in globals)
        {
            // PushUserdata leaves the value on top of the stack, and SetGlobal takes it from
            // there.
            Stack.PushUserdata(test.L, value);
            test.SetGlobal(name);
        }
        // e is the returned value after success and the message after an error, so both kinds of
        // cases go through the same check.
        Assert.Contains(result, test.Eval($"local U = Norq.Lua.NativeUtils local ok, e = pcall(function() {code} end) return tostring(e)"));
    }

    [Fact]
    public void Scripts_log_their_values()
    {
        using TestContext test = new();
        using LogLines log = new();
        test.Eval("""
            local U = Norq.Lua.NativeUtils
            U.Print(1, nil, 'text', setmetatable({}, {__tostring = function() return 'itself' end}))
            U.Warning()
            U.Error('bad')
            return 1
            """);
        // Values are joined with four spaces, nil is printed, and __tostring is respected. A call
        // without arguments still logs an empty line.
        Assert.Equal(["1    nil    text    itself", "", "bad"], log);
    }

    [Fact]
    public void Scripts_get_the_named_components_of_an_object() => TestEngine.Run(() =>
    {
        using TestContext test = new();
        SceneObject plain = new("plain"), panel = new("panel", typeof(RectTransform), typeof(ComponentReferenceTable));
        // Besides a normal entry, the table has one without a value, which must read as nil in the
        // script, and one without a name, which must not break the conversion.
        panel.GetComponent<ComponentReferenceTable>()!.references =
            [new() { name = "other", value = plain.transform }, new() { name = "none" }, new() { name = null! }];
        foreach (SceneObject thing in new[] { plain, panel })
        {
            Stack.PushUserdata(test.L, thing.transform);
            test.SetGlobal(thing.name);
        }
        const string GET = "local get, IsNull = Norq.Lua.NativeUtils.GetReferenceTable, Norq.Lua.NativeUtils.IsNull ";
        Assert.Equal("truetruenil", test.Eval(GET + """
            local t = get(panel)
            return tostring(t.transform == panel) .. tostring(t.other == plain) .. tostring(t.none)
            """));
        // An object without a ComponentReferenceTable gives nil rather than an empty table or an
        // error.
        Assert.Equal("nil", test.Eval(GET + "return get(plain)"));
        Assert.Contains("(Engine.Component required)", test.Eval(GET + "return select(2, pcall(get, 1))"));
        Assert.Contains("TABLE at index 1 has not been bound as UserData", test.Eval(GET + "return select(2, pcall(get, {}))"));

        // The script still holds the userdata of the destroyed object. IsNull must now report it
        // as null, and a new lookup must leave it out.
        Object.DestroyNow(plain);
        Assert.Equal("truenil", test.Eval(GET + "return tostring(IsNull(plain)) .. tostring(get(panel).other)"));
    });
}
