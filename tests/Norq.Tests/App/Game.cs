using System;
using System.Threading;
using Engine;
using Norq.Lua;
using Norq.PlatformServices;

namespace Norq.Tests.App;

/// <summary>The framework on the game's own content, for tests that run in the engine.</summary>
static class Game
{
    static Context? s_bound;

    /// <summary>The built-in fonts and pictures, for tests that need no running game.</summary>
    public static void OpenResources() => Resources.Open(Demonstration.Resources);

    /// <summary>Starts it and steps it up to the start screen.</summary>
    public static Framework Start()
    {
        ApplicationPackage.Open(Demonstration.Package);
        Setup.Open(Demonstration.Resources);
        TestEngine.Frame();
        new SceneObject("_Console").transform.SetParent(Framework.Instance!.transform);
        Framework.Instance.AddDeveloperCommands();
        Settle();
        return Framework.Instance;
    }

    /// <summary>Steps it until a restart is over.</summary>
    public static void Settle()
    {
        for (int frame = 0; Framework.Instance!.isRestarting; frame++)
        {
            if (frame > 5000) throw new TimeoutException("The restart doesn't end");
            TestEngine.Frame();
            Thread.Sleep(1); // the search for unused assets runs beside it
        }
    }

    /// <summary>Runs a script in the present state, with all that scripts can reach, and gives its result as text.</summary>
    public static string Run(string code)
    {
        Context scripts = Framework.Lua!;
        if (s_bound != scripts) ScriptApi.Bind(s_bound = scripts);
        using LuaFunction script = scripts.Load(code, "test");
        script.Call(scripts.L, 0, 1);
        string text = Stack.IsNil(scripts.L, -1) ? "nil" : Stack.CheckStr(scripts.L, -1)!;
        Stack.Pop(scripts.L, 1);
        return text;
    }
}
