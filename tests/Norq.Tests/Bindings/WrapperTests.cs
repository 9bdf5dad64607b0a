/*
 * Tests the generated Lua wrappers from two sides. The first theory binds them with
 * CodeGenIndex.Bind and lets scripts call the members of Samples.Gadget, to see how arguments,
 * results, overloads, delegates and events cross between Lua and C#. The second runs
 * ScriptApiGenerator itself in memory on a small declaration of System.String and checks the
 * message and position of the error it reports. The nested Text class supplies those declarations
 * without files on disk.
 */
using System.Collections.Immutable;
using System.Linq;
using System.Threading;
using Generators;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Text;
using Norq.Lua.CodeGen;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>The wrappers that the generator creates for each kind of member, tested with the types in Samples.cs.</summary>
public class WrapperTests
{
    /// <summary>
    /// Values that C# returns through parameters become further results, as in Swap, which gives
    /// 1.0, 3.0 and 2.0. A method without a result gives none: select('#') counts 0, though text
    /// shows nil. Structs are copied: s.width goes from 2 to 5 to 6 while g.Size.width stays 2. Sum
    /// cuts 2.9 to 2, so 1 + 2 + 3 = 6. Big refuses 1.5 instead of cutting it. RemoveListener must
    /// recognize the function given to AddListener, otherwise n would be 10. Equal handles are
    /// separate userdata, so == is true and rawequal false.
    /// </summary>
    [Theory]
    [InlineData("return text(g:TryTake('known'), g:TryTake('x'))", "true | false | 1 | (0.00, 1.00, 0.00)")]
    [InlineData("return text(E(g.TryTake, g, nil), E(g.TryTake, g, {}), E(g.Any, g, nil))",
        "System.ArgumentNullException: Value cannot be null. (Parameter 'key') | "
        + "bad argument #2 to '?' (string expected, got table) | System.NullReferenceException: Value cannot be null. (Parameter 'test')")]
    [InlineData("return text(g:Cast(V3(1, 2, 3), nil, 4))", "true | 8.0")]
    [InlineData("return text(g:Swap(1, 2, 3))", "1.0 | 3.0 | 2.0")]
    [InlineData("return text(g:March(V3(1, 2, 3)), g:March(1, 2), select('#', g:March(1, 2)), E(g.March, g, 1, 'x'))",
        "to | nil | 0 | bad argument #2 to 'Gadget::March' (Single or Mode expected, got x)")]
    [InlineData("return text(g:Sum({1, 2.9, 3}, {'a', 'b'}), g:Sum(nil, nil), E(g.Sum, g, {'x'}, nil))",
        "6ab | -1 | bad argument #2 to '?' (element 1: number expected, got string)")]
    [InlineData("return text(g:Bytes('abc'), g:Bytes({1, 2}), g:Bytes(nil), g:Echo('\\255\\0'), g:Fill(nil), E(g.Fill, g, {}))",
        "3 | 2 | -1 | 2 | -1 | Norq.Lua.LuaException: List`1 expected, got TABLE.")]
    [InlineData("return text(g:Any(function(v) return v.x + v.y == 7 end), g:Any(function() end))", "true | false")]
    [InlineData("return text(g:Wait(print), g:Wait(nil), E(g.Wait, g, 1))",
        "done | done | bad argument #1 to 'Gadget::Wait' (Action or Action`1 expected, got 1)")]
    [InlineData("return text(g:Level(), g:Level(4), g:Level(4, true), E(g.Level, g, 1, 2, 3))",
        "3False | 4False | 4True | failed to match arguments of method Gadget::Level")]
    [InlineData("return text(rawequal(g:Self(G), g), g:Self(Samples.Size), rawequal(g:Self(g), g))", "true | nil | true")]
    [InlineData("""
        local s = g.Size
        s:Grow(3)
        s.width = s.width + 1
        return text(s.width, g.Size.width, Samples.Size(9).width)
        """, "6 | 2 | 9")]
    [InlineData("g.Anchor = Engine.Vector2(1, 2); local a = g.Anchor; g.Anchor = nil; return text(a, g.Anchor)", "(1.00, 2.00) | nil")]
    [InlineData("""
        g.mode = 7
        return text(g.mode, Samples.Mode.On, g.Name, G.Describe(nil), g:Describe(2))
        """, "7 | 4 | gadget | none | gadgetgadget")]
    [InlineData("""
        local n = 0
        local f = function(x) n = x end
        g.init = f
        local d = g.init
        g.init = f
        g:Init()
        return text(type(d), rawequal(d, g.init), n)
        """, "userdata | true | 1.5")]
    [InlineData("G.Rule = function(x) return x * 2 end; local d = G.Rule; G.Rule = nil; return text(type(d), G.Rule)", "userdata | nil")]
    [InlineData("""
        local n = 0
        local f = function(o, v) n = n + v.x end
        g.Moved:AddListener(f)
        g:Move(V3(5, 0, 0))
        g.Moved:RemoveListener(f)
        g:Move(V3(5, 0, 0))
        return text(n)
        """, "5.0")]
    [InlineData("""
        local e, s = g:Letters(), ''
        while e:MoveNext() do s = s .. tostring(e.Current) end
        return text(s, g:First())
        """, "ab | g")]
    [InlineData("""
        local a, b = g:Place(), g:Place()
        return text(a, a.Index, a[2], a == b, rawequal(a, b), E(function() return a == V3(1, 2, 3) end), E(function()
            a.Index = 1
        end):match('undefined field Index'))
        """,
        "Handle<Samples.Gadget> (1073741824, 5) | 1073741824 | 5.0 | true | false | "
        + "Norq.Lua.LuaException: Handle`1 expected, got Vector3. | undefined field Index")]
    [InlineData("""
        return text(g:Big(2^53), E(g.Big, g, 1.5), g:Size2({}), E(function()
            g.Name = 'x'
        end):match('undefined field Name'))
        """,
        "9007199254740992 | bad argument #2 to '?' (number has no integer representation) | 1 | undefined field Name")]
    [InlineData("return text(G.Part, Samples.Gadget_Part)", "nil | Samples.Part")]
    public void Members_convert_their_arguments_and_results(string code, string result) =>
        Assert.Equal(result, ScriptLines.Eval(CodeGenIndex.Bind, $"""
            local V3, G, g = Engine.Vector3, Samples.Gadget, Samples.Gadget()
            {code}
            """));

    /// <summary>
    /// A null error stands for a correct declaration, which must give no diagnostic. The other
    /// cases each break one thing: the name, the type, the missing "r/o" on a property without a
    /// setter, the parameter list (Insert takes an int and a string) or the kind of member.
    /// </summary>
    [Theory]
    [InlineData("  Length  property r/o  int", null)]
    [InlineData("  Size  property r/o  int", "System.String has no property Size")]
    [InlineData("  Length  property r/o  bool", "System.String.Length is a Int32, not a bool")]
    [InlineData("  Length  property  int", "System.String.Length can't be set")]
    [InlineData("  Insert  method  (int, int)", "System.String has no method Insert(int, int)")]
    [InlineData("  Insert  way  ()", "'way' isn't a kind of member")]
    public void A_wrong_declaration_is_reported_at_its_line(string line, string? error)
    {
        // The library that defines object also defines System.String, so this single reference is
        // enough to look up the declared members.
        MetadataReference system = MetadataReference.CreateFromFile(typeof(object).Assembly.Location);
        CSharpCompilation compilation = CSharpCompilation.Create("scripts", references: [system]);
        // The tested line comes after a heading and the type name, which makes it the third line
        // of text.api.
        AdditionalText[] files = [new Text("types.api", "System.String"), new Text("text.api", "# Text\nSystem.String\n" + line)];
        GeneratorDriver driver = CSharpGeneratorDriver.Create([new ScriptApiGenerator().AsSourceGenerator()], files);
        // RunGenerators returns a new driver and leaves the old one unchanged, so the result has
        // to be read from the returned one.
        ImmutableArray<Diagnostic> errors = driver.RunGenerators(compilation).GetRunResult().Diagnostics;
        // SingleOrDefault gives null when there is no diagnostic, which matches the correct case,
        // and throws if one mistake is reported more than once.
        Assert.Equal(error, errors.SingleOrDefault()?.GetMessage());
        // Without an error the array is empty, and errors[0] below would fail.
        if (error == null) return;
        // Line positions count from 0, so 2 is the third line, where the tested declaration
        // stands.
        Assert.Equal(("text.api", 2), (errors[0].Location.GetLineSpan().Path, errors[0].Location.GetLineSpan().StartLinePosition.Line));
    }

    /// <summary>
    /// Keeps a declaration in memory in the form in which the driver hands additional files to
    /// generators.
    /// </summary>
    sealed class Text(string path, string text) : AdditionalText
    {
        /// <summary>
        /// Diagnostics take their path from here, which is how the test can tell text.api from
        /// types.api.
        /// </summary>
        public override string Path => path;
        public override SourceText GetText(CancellationToken cancel) => SourceText.From(text);
    }
}
