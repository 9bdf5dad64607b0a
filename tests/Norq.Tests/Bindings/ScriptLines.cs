using System;
using Norq.Lua;
using Norq.Tests.Lua;

namespace Norq.Tests.Bindings;

/// <summary>Runs lines of script in a new state with bound types.</summary>
static class ScriptLines
{
    /// <summary>E gives the first line of a call's error, text the text forms of all values.</summary>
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

    /// <summary>The text forms of a script's values on the program's own types.</summary>
    /// <param name="locals">Lines in front of it.</param>
    public static string? Values(string locals, string script) => Eval(ScriptApi.Bind, $"{locals}\n{ReturnTexts(script)}");

    /// <summary>A line that returns the text forms of expressions, if they stand in one line, or of what several lines return.</summary>
    public static string ReturnTexts(string script) =>
        script.Contains('\n') ? $"return text((function()\n{script}\nend)())" : $"return text({script})";

    public static string? Eval(Action<Context> bind, string code)
    {
        using TestContext test = new();
        bind(test.Context);
        return test.Eval(HELPERS + code);
    }
}
