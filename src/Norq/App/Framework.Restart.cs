using System;
using System.Collections;
using Engine;
using Norq.Lua;
using Stack = Norq.Lua.Stack;

namespace Norq;

// Restarts and repairs the game, unloads unused assets, and asks for the newest version of the application.
public partial class Framework
{
    Routine? _resourceCleanTask, _requestAppVersionTask;

    /// <summary>Restarts the game, including its scripts. Ignored while an earlier restart is still removing the previous run.</summary>
    public static void Restart() => Restart(false);

    /// <param name="isRepair">Whether to check all content files and replace broken ones.</param>
    public static void Restart(bool isRepair)
    {
        Framework framework = Instance!;
        if (framework._transition) return;
        Platform.NotifyGameMsg("restart");
        framework.StartRun(isRepair);
    }

    /// <summary>
    /// Restarts the game to check all content files and replace broken ones. Also deletes the stored addresses of game servers.
    /// </summary>
    public static void RestartToRepair()
    {
        ForgetGameServers(3);
        if (Instance!._transition) return;
        Instance.StopAllRoutines();
        Restart(true);
    }

    /// <summary>Restarts the game. Leaves this to the scripts if possible, so that they can log out of the game server first.</summary>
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

    /// <param name="collect">Whether to collect garbage first. This takes longer, but also frees the assets of unused objects.</param>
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

    /// <summary>Starts <see cref="RunRequestAppVersion"/> as a routine, and stops the previous one if it is still running.</summary>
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
