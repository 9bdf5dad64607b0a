using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Runtime.CompilerServices;
using System.Threading;
using Engine;
using Norq.Archive;
using Norq.DevServers;
using Norq.Lua;
using Norq.Pack;
using Norq.PlatformServices;
using Text;
using Xunit;

[assembly: CollectionBehavior(DisableTestParallelization = true)] // there is only one game in a process

namespace Norq.Client.Tests;

/// <summary>Simulates a device with a game, and the game's servers.</summary>
sealed class Device : IDisposable
{
    /// <summary>
    /// An entry script that uses a module, a table, the start screen and a behaviour.
    /// It calls Finish and ClearPrelude in different frames.
    /// </summary>
    public const string GAME = """
        local rows, say = loadblt("Rows"), require("Say")
        return function(root, screen)
            screen:UpdateText(say(rows[7].name))
            screen:ResetAnchor(1, true)
            screen:UpdateProgress(0.5)
            local frames = 0
            Engine.SceneObject("Keeper"):AddComponent(Norq.Lua.Behaviour):Attach { Update = function()
                frames = frames + 1
                if frames == 1 then screen:Finish(Norq.PreludeContextStatus.SUCCESS) end
                if frames ~= 3 then return end
                screen:ClearPrelude()
                Engine.Preferences.SetInt("running", Norq.Envs.BundleMinorVersion)
            end }
        end
        """;

    readonly TempFolder _folder = new();
    readonly string _package;
    readonly string? _memory = Settings.Get("memory");

    public BalanceServer Balance { get; }
    public FileServer Files { get; }
    /// <summary>Names of the analytics events that were logged, without the prefix "c_p_".</summary>
    public List<string> Events { get; } = [];

    [ModuleInitializer]
    internal static void Prepare()
    {
        string folder = Directory.CreateTempSubdirectory("norq-client-").FullName;
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(folder, recursive: true);
        Settings.Set("data", folder);
        Phone.Install();
        ScriptApi.Install();
    }

    /// <summary>
    /// Creates a device on which version 1 of a small test game is installed. The file server offers version 3 with a new entry script.
    /// </summary>
    /// <param name="setup">The entry script of version 3; null to use the demo game instead of the test game.</param>
    public Device(string? setup = GAME)
    {
        if (setup != null) PackGame(setup);
        _package = setup != null ? _folder[Packer.PACKAGE] : DemoGame.Package;
        Files = new FileServer(setup != null ? _folder[Packer.REMOTE] : DemoGame.Remote);
        Balance = new BalanceServer { FileServer = Files.Address, MinorVersion = static () => 3 };
        Settings.Set("balanceServerPort", Balance.Port.ToString());
        ArchiveManifest.PERSISTENT_DATA_PATH = _folder["data"];
        ArchiveManifest.ARCHIVE_DATA_PATH = _folder["data/ArchiveData"];
        ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH = _folder["data/ExternArchiveData"];
        Preferences.Open(_folder["data/preferences.json"]);
        PhoneClass.Of("utils.NativeUtils").Do("LogAppEvent", call =>
        {
            if (call.Text(0) == "firebase") Events.Add(call.Text(1).Replace("c_p_", ""));
        });
    }

    void PackGame(string setup)
    {
        _folder.Write("content/package/config", "{}");
        _folder.Write("content/scripts/Rows.tsv", "id:int\tname:str\n7\tlamps\n");
        _folder.Write("content/scripts/Setup.lua", "error('the old script runs')");
        _folder.Write("content/scripts/Say.lua", "return function(name) return 'Lighting the ' .. name end");
        Packer.Pack(_folder["content"], _folder.Path);
        _folder.Write("content/scripts/Setup.lua", setup);
        Packer.Pack(_folder["content"], _folder.Path, update: true);
    }

    /// <summary>Copies the server's newest release into the package.</summary>
    public void PackageNewest()
    {
        foreach (string file in Directory.GetFiles(_folder[Packer.REMOTE]))
            File.Copy(file, Path.Combine(_package, Path.GetFileName(file)), overwrite: true);
    }

    public string this[string name] => _folder[name];

    public void Dispose()
    {
        Settings.Set("memory", _memory);
        Balance.Dispose();
        Files.Dispose();
        _folder.Dispose();
    }

    /// <summary>Minor version of the running content; 0 until <see cref="GAME"/> has taken over from the start screen.</summary>
    public static int Running => Preferences.GetInt("running");

    /// <summary>Starts the program, runs the body, and ends the program.</summary>
    public void Run(Action body) => TestEngine.Run(() =>
    {
        Preferences.DeleteKey("running");
        Events.Clear();
        ApplicationPackage.Open(_package);
        Setup.Open(DemoGame.Resources);
        body();
    });

    /// <summary>
    /// Runs frames until a condition is met. Pauses for a moment after each frame, to give the servers time to answer.
    /// </summary>
    public static void Until(Func<bool> happened, float seconds = 1 / 100f)
    {
        for (long start = Stopwatch.GetTimestamp(); !happened();)
        {
            bool isLate = Stopwatch.GetElapsedTime(start).TotalSeconds > 60;
            if (isLate) throw new TimeoutException("The start screen says: " + TextAt("content/text") + " / " + Alert);
            TestEngine.Frame(seconds);
            Thread.Sleep(1);
        }
    }

    public static Transform? Screen => Framework.Instance != null ? Framework.Instance.transform.Find("_Canvases/_Overlays/_Prelude") : null;
    public static bool Shows(string panel) => Screen?.Find(panel) is { } found && found.sceneObject.activeInHierarchy;
    public static string? TextAt(string path) => Shows(path) ? Screen!.Find(path)!.GetComponent<RichTextUI>()!.text : null;
    /// <summary>The text of the visible alert; null if there is none.</summary>
    public static string? Alert => TextAt("top/alert/mid/content/text");

    /// <summary>Clicks the centre of a button on the start screen.</summary>
    public static void Press(string button)
    {
        TestEngine.Frame();
        Press(Screen!.Find(button)!);
    }

    public static void Press(Transform button)
    {
        Vector2 center = ((RectTransform)button).GetWorldRect().center;
        TestInput.Click(center.x, center.y);
    }

    /// <param name="number">1 is the left button.</param>
    public static void PressAlert(int number = 1) => Press("top/alert/mid/content/custom/btn_custom_" + number);
}
