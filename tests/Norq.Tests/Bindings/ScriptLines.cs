using System;
using Norq.Lua;
using Norq.Tests.Lua;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts in a new Lua state with bound types.</summary>
static class ScriptLines
{
    /// <summary>
    /// Lua functions for test scripts. E(f, ...) calls f and returns the first line of its error message, or false if there is no error.
    /// text(...) joins all its arguments into one string.
    /// </summary>
    public const string HELPERS = """
        local function E(f, ...)
            local ok, m = pcall(f, ...)
            return not ok and m:match('[^\n]*')
        end
        local function text(...)
            local r = table.pack(...)
            for i = 1, r.n do r[i] = tostring(r[i]) end
            return table.concat(r, ' | ')
        end

        """;

    /// <summary>Runs a script that can use the program's own types, and returns its values as text.</summary>
    /// <param name="locals">Lines to run before the script.</param>
    public static string? Values(string locals, string script) => Eval(ScriptApi.Bind, $"{locals}\n{ReturnTexts(script)}");

    /// <summary>
    /// Returns Lua code that runs a script and converts its values to text.
    /// A script of one line is a list of expressions; a longer one has to return its values.
    /// </summary>
    public static string ReturnTexts(string script) =>
        script.Contains('\n') ? $"return text((function()\n{script}\nend)())" : $"return text({script})";

    public static string? Eval(Action<Context> bind, string code)
    {
        using TestContext test = new();
        bind(test.Context);
        return test.Eval(HELPERS + code);
    }
}
