using System.Collections;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.Lua;
using Norq.PlatformServices;
using Norq.Utils.Encoding;
using Stack = Norq.Lua.Stack;

namespace Norq.Client;

/// <summary>Opens the packed scene of the table and hands it to its script, until the game's start does.</summary>
sealed class TableScene : Component
{
    Context? _scripts;

    public static void Open()
    {
        Bundle.Load(PackagedFile("Assets/table"));
        new SceneObject("Motion").AddComponent<TableScene>();
    }

    protected override void OnCreate() => StartRoutine(OpenScene());

    IEnumerator OpenScene()
    {
        yield return Scene.LoadAsync("Table", additive: true);
        StartScript();
    }

    /// <summary>The script returns a function that takes the object to drive the scene from.</summary>
    void StartScript()
    {
        ScriptApi.Install();
        _scripts = new Context(LoadScript);
        nint L = _scripts.L;
        using LuaFunction script = _scripts.LoadFromFile("Table");
        script.Call(L, 0, 1);
        using LuaFunction start = LuaFunction.Check(L, -1);
        Stack.Pop(L, 1);
        Stack.PushUserdata(L, sceneObject);
        start.Call(L, 1, 0);
    }

    protected override void OnUpdate() => _scripts?.OnUpdate();
    protected override void OnDestroy() => _scripts?.Dispose();

    /// <summary>Scripts are enciphered under the last part of their name.</summary>
    static byte[]? LoadScript(string path, out string chunkName)
    {
        chunkName = path;
        byte[] bytes = File.ReadAllBytes(PackagedFile("Scripts/" + path));
        Rc4.Encode(bytes, ArchiveManifest.GetPasswordFromHashValue(ArchiveManifest.GetHashValue(Path.GetFileName(path))));
        return bytes;
    }

    static string PackagedFile(string name) => Path.Combine(ApplicationPackage.Folder, ArchiveManifest.GetFileNameFromHashValue(ArchiveManifest.GetHashValue(name)));
}
