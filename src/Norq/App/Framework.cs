using System;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.Localization;
using Norq.Lua;
using Norq.Networking;
using Norq.PlatformServices;
using Norq.Utils.Encoding;

namespace Norq;

/// <summary>
/// The root of the program: starts the global systems, and owns the script state and the start screen. Its object outlives all scenes.
/// </summary>
[UpdatesFirst]
public partial class Framework : Engine.Behaviour
{
    Context? _lua;
    /// <summary>The start scene. A restart doesn't unload it.</summary>
    Scene _scene;

    public static Framework? Instance { get; internal set; }
    public static bool Active => Instance != null;

    public static ArchiveSystem Archives => ArchiveSystem.Instance;
    public static LocalizationSystem Localization => LocalizationSystem.Instance;
    public static AdaptiveQualitySystem AdaptiveQuality => AdaptiveQualitySystem.Instance;
    public static AudioSystem? Audio => AudioSystem.Instance;
    public static Context? Lua => Instance != null ? Instance!._lua : null;

    protected override void OnCreate()
    {
        if (Active)
        {
            Log.Error("Framework", "There is already a Framework, so this one is destroyed.");
            enabled = false;
            Object.Destroy(this);
            return;
        }
        Loop.targetFrameRate = 60;
        _scene = sceneObject.scene; // the start scene, read before DontDestroyOnLoad moves this object to another scene
        // Marks the program's own objects, because a restart may destroy objects without this flag.
        foreach (SceneObject own in FindPersistentObjects()) own.flags |= ObjectFlags.NotEditable;
        AddDeveloperCommands();
        Instance = this;
        Object.DontDestroyOnLoad(sceneObject);
        try
        {
            StartGlobalSystems();
        }
        catch (Exception error)
        {
            ShowFatalError(error);
            return;
        }
        DefaultWorld.Add<FrameworkStarted>(DefaultEntity);
        Tweener.init();
        TerrainVirtualTextureRendererFeature.Init(sceneObject);
        Platform.LogAppEventAll("c_p_010_launch_game");
        StartRun(isRepair: false);
    }

    static void StartGlobalSystems()
    {
        Globals.Register<ArchiveSystem>();
        Globals.Register<Platform>();
        Globals.Register<SceneObjectPool>();
        Globals.Register<LocalizationSystem>();
        Globals.Register<AdaptiveQualitySystem>();
        Globals.Register<AudioSystem>();
        foreach (Type type in GlobalSystemAttribute.GetTypes()) Globals.Register(type, type);
        Globals.Initialize();
    }

    /// <summary>
    /// Without the global systems there is neither a game nor a start screen, so the device's own dialog shows the error.
    /// </summary>
    void ShowFatalError(Exception error)
    {
        Log.Exception("Framework", error);
        enabled = false;
        SceneObject services = SceneObject.Find(AndroidUtils.SERVICES) ?? new SceneObject(AndroidUtils.SERVICES);
        services.AddComponent<UIService>().ShowAlertDialogWithSingleButton("The game can't start",
            $"Please start it again. If that doesn't help, reinstall it.\n\n{error.Message}", "Quit", static _ => Platform.Quit());
    }

    protected override void OnUpdate()
    {
        NetworkSystem.AdvanceAll(Time.unscaledDeltaTime);
        Archives.Advance();
        AdaptiveQuality.Advance();
        _lua?.OnUpdate();
    }

    /// <summary>Closes before the engine destroys any objects, because the global systems still need theirs.</summary>
    protected override void OnQuit() => Close();

    protected override void OnDestroy() => Close();

    void Close()
    {
        if (!ReferenceEquals(Instance, this)) return;
        Clear();
        Globals.Revoke();
        DestroyEntityParents();
        Instance = null;
    }

    static string Text(string key) => Localization.GetText(key);

    /// <summary>Closes the script state, and resets engine settings that scripts may have changed.</summary>
    void Clear()
    {
        CloseLua();
        foreach (Lua.Behaviour script in GetComponentsInChildren<Lua.Behaviour>(true)) Object.Destroy(script);
        Tweener.reset();
        Time.timeScale = 1;
        AudioListener.pause = false;
        AudioListener.volume = 1;
    }

    /// <summary>
    /// Closes the script state and all connections. Otherwise a restart would connect the player to the game server twice.
    /// </summary>
    void CloseLua()
    {
        _lua?.Dispose();
        _lua = null;
        _requestAppVersionTask?.Stop(); // would wait forever, because the next line closes its connection
        NetworkSystem.DisConnectAll();
    }

    /// <summary>Replaces the script state by a new one.</summary>
    public static void RestartLua()
    {
        Instance!.CloseLua();
        Instance._lua = new Context(LuaLoader);
    }

    public static byte[]? LuaLoader(string fileName, out string chunkName)
    {
        chunkName = fileName;
        byte[]? bytes = Archives.Fetch("Scripts/" + fileName);
        if (bytes != null) CipherScript(fileName, bytes);
        return bytes;
    }

    /// <summary>Encrypts or decrypts a script. The key is the hash of its name without folder and extension.</summary>
    public static void CipherScript(string fileName, byte[] bytes) =>
        Rc4.Encode(bytes, ArchiveManifest.GetPassword(Path.GetFileNameWithoutExtension(fileName)));
}
