using Norq.Lua.CodeGen;

namespace Norq.Lua;

/// <summary>Gives scripts the C# types that are declared in the folder Api.</summary>
public static class ScriptApi
{
    static bool s_installed;

    /// <summary>Registers all types with every new Lua state, after the hand-written types. Only the first call has an effect.</summary>
    public static void Install()
    {
        if (s_installed) return;
        s_installed = true;
        Context.Registrations.Add(CodeGenIndex.Bind);
    }

    /// <summary>Registers all types with a single Lua state.</summary>
    public static void Bind(Context context) => CodeGenIndex.Bind(context);
}
