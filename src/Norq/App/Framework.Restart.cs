using System;
using System.Collections;
using Engine;
using Norq.Lua;
using Stack = Norq.Lua.Stack;

namespace Norq;

// What scripts, alerts and developers ask of the running program.
public partial class Framework
{
    Routine? _resourceCleanTask, _requestAppVersionTask;

    /// <summary>Begins again with new scripts, from the next frame on. Ignored while that is under way.</summary>
    public static void Restart() => Restart(false);

    /// <param name="isRepair">Looks at every content file and mends what is broken.</param>
    public static void Restart(bool isRepair)
    {
        Framework framework = Instance!;
        if (framework._transition) return;
        Platform.NotifyGameMsg("restart");
        framework.StartRun(isRepair);
    }

    /// <summary>Forgets the game servers of earlier runs, so that the start-up asks for new ones.</summary>
    public static void RestartToRepair()
    {
        ForgetGameServers(3);
        if (Instance!._transition) return;
        Instance.StopAllRoutines();
        Restart(true);
    }

    /// <summary>Leaves it to the scripts if they can: they say goodbye to the game server first.</summary>
    public static void ClearLuaAndRestart()
    {
        if (!AskScriptsToRestart()) Restart(false);
    }

    static bool AskScriptsToRestart()
    {
        if (Lua is not { } lua || lua.L == 0) return false;
        try
        {
            using LuaFunction ask = lua.Load("""
                local application = type(G) == "table" and G.Application
                local restart = type(application) == "table" and application.Restart
                if restart then restart(application) end
                return restart and true or false
                """, "restart");
            ask.Call(lua.L, 0, 1);
            bool isAsked = Stack.CheckBoolean(lua.L, -1);
            Stack.Pop(lua.L, 1);
            return isAsked;
        }
        catch (LuaException error)
        {
            Log.Exception("Framework", error);
            return false;
        }
    }

    /// <param name="collect">Also frees what only dropped objects still hold; that takes a moment.</param>
    public static void UnloadUnusedAssets(bool collect = false)
    {
        if (Instance!._resourceCleanTask is { isDone: false }) return;
        Instance._resourceCleanTask = Instance.StartRoutine(UnloadAssets(collect));
    }

    static IEnumerator UnloadAssets(bool collect)
    {
        if (collect)
        {
            Lua?.Collect();
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        yield return GpuAsset.UnloadUnused();
    }

    /// <summary>See <see cref="RunRequestAppVersion"/>. Only the last one who asks gets an answer.</summary>
    public static void RequestAppVersion(Action<uint, uint, string>? callback)
    {
        Instance!._requestAppVersionTask?.Stop();
        Instance._requestAppVersionTask = Instance.StartRoutine(RunRequestAppVersion(callback));
    }

    static void ForgetGameServers(int slots)
    {
        for (int slot = 0; slot < slots; slot++)
        {
            Preferences.DeleteKey("!SETTINGS_GS_IP_" + slot);
            Preferences.DeleteKey("!SETTINGS_GS_PORT_" + slot);
        }
        Preferences.Save();
    }
}
