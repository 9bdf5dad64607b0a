using System;
using System.Threading;
using Engine;
using Norq.Lua;
using Norq.PlatformServices;

namespace Norq.Tests.App;

/// <summary>Runs the framework with the content of the demo game, for tests inside <see cref="TestEngine.Run"/>.</summary>
static class Game
{
    static Context? s_bound;

    /// <summary>Opens the built-in resources, such as fonts, for tests that don't need a running game.</summary>
    public static void OpenResources() => Resources.Open(DemoGame.Resources);

    /// <summary>Starts the framework and runs frames until the start screen is open.</summary>
    public static Framework Start()
    {
        ApplicationPackage.Open(DemoGame.Package);
        Setup.Open(DemoGame.Resources);
        TestEngine.Frame();
        new SceneObject("_Console").transform.SetParent(Framework.Instance!.transform);
        Framework.Instance.AddDeveloperCommands();
        Settle();
        return Framework.Instance;
    }

    /// <summary>Runs frames until the start screen has opened after a start or restart.</summary>
    public static void Settle()
    {
        for (int frame = 0; Framework.Instance!.isRestarting; frame++)
        {
            if (frame > 5000) throw new TimeoutException("The restart doesn't end");
            TestEngine.Frame();
            Thread.Sleep(1); // lets the search for unused assets advance, which runs in the background
        }
    }

    /// <summary>Runs a script in the current Lua state, with the complete script API, and returns its result as text.</summary>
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
