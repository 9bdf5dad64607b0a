using Norq.Lua.CodeGen;

namespace Norq.Lua;

/// <summary>Everything that scripts can reach. The types and their members are declared in the folder Api.</summary>
public static class ScriptApi
{
    static bool s_installed;

    /// <summary>From now on each new Lua state gets all types. Once a process, after the hand-written units.</summary>
    public static void Install()
    {
        if (s_installed) return;
        s_installed = true;
        Context.Registrations.Add(CodeGenIndex.Bind);
    }

    /// <summary>Gives them to a single state.</summary>
    public static void Bind(Context context) => CodeGenIndex.Bind(context);
}
