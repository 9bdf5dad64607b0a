using System.Collections;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.Lua;
using Norq.PlatformServices;
using Stack = Norq.Lua.Stack;

namespace Norq.Client;

/// <summary>Opens the packed scene of the table and hands it to its script in each run of the game, until the game's start does.</summary>
sealed class TableScene : Component
{
    public static void Open()
    {
        Bundle.Load(Path.Combine(ApplicationPackage.Folder, ArchiveManifest.GetFileNameFromHashValue(ArchiveManifest.GetHashValue("Assets/table"))));
        var keeper = new SceneObject("Table");
        Object.DontDestroyOnLoad(keeper);
        keeper.AddComponent<TableScene>();
    }

    protected override void OnCreate() => StartRoutine(Run());

    static IEnumerator Run()
    {
        Context? scripts = null;
        while (true)
        {
            // A restart closes the scene with the script state of its run.
            while (Framework.Lua == scripts || Framework.Lua == null) yield return null;
            scripts = Framework.Lua;
            yield return Framework.Archives.Initialize(ArchiveDatabase.Create().internalManifest!); // for the sounds
            SceneLoad load = Scene.LoadAsync("Table", additive: true);
            yield return load;
            var motion = new SceneObject("Motion");
            load.scene.Take(motion);
            StartScript(scripts, motion);
        }
    }

    /// <summary>The script returns a function that takes the object to drive the scene from.</summary>
    static void StartScript(Context scripts, SceneObject motion)
    {
        nint L = scripts.L;
        using LuaFunction script = scripts.LoadFromFile("Table");
        script.Call(L, 0, 1);
        using LuaFunction start = LuaFunction.Check(L, -1);
        Stack.Pop(L, 1);
        Stack.PushUserdata(L, motion);
        start.Call(L, 1, 0);
    }
}
