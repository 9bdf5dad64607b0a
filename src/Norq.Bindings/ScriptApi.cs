using Norq.Lua.CodeGen;

namespace Norq.Lua;

/// <summary>Gives scripts the C# types that are declared in the folder Api.</summary>
public static class ScriptApi
{
    static bool s_installed;

    /// <summary>
    /// Makes the types from the folder Api available in all Lua states that are created from now on. Only the first call has an effect.
    /// </summary>
    public static void Install()
    {
        if (s_installed) return;
        s_installed = true;
        Context.Registrations.Add(CodeGenIndex.Bind);
    }

    /// <summary>Makes the types from the folder Api available in a single Lua state.</summary>
    public static void Bind(Context context) => CodeGenIndex.Bind(context);
}
