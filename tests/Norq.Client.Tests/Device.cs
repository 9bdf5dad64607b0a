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

[assembly: CollectionBehavior(DisableTestParallelization = true)] // a game is one a process

namespace Norq.Client.Tests;

/// <summary>A device with a small game of its own and the servers that it asks. The game is steered as a player does it, by pointer.</summary>
sealed class Device : IDisposable
{
    /// <summary>
    /// Has all that an entry script may do: a module, a table, the start screen, a behaviour, and the hand-over in two frames.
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
    /// <summary>What the start-up told of itself, without the prefix of all.</summary>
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

    /// <summary>The package has version 1, the server 3: one script is newer there.</summary>
    /// <param name="setup">The entry script; null takes the demonstration in place of a small game.</param>
    public Device(string? setup = GAME)
    {
        if (setup != null) PackGame(setup);
        _package = setup != null ? _folder[Packer.PACKAGE] : Demonstration.Package;
        Files = new FileServer(setup != null ? _folder[Packer.REMOTE] : Demonstration.Remote);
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

    /// <summary>The package has all that the server has.</summary>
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

    /// <summary>Whether the game has taken over, and with which content.</summary>
    public static int Running => Preferences.GetInt("running");

    /// <summary>Starts the program, and ends it after what happens there.</summary>
    public void Run(Action body) => TestEngine.Run(() =>
    {
        Preferences.DeleteKey("running");
        Events.Clear();
        ApplicationPackage.Open(_package);
        Setup.Open(Demonstration.Resources);
        body();
    });

    /// <summary>
    /// Frames until something has happened, of which some take real time:
    /// the servers must answer before the game has waited for too long.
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
    /// <summary>What an alert says, if there is one.</summary>
    public static string? Alert => TextAt("top/alert/mid/content/text");

    /// <summary>Clicks where a button is.</summary>
    public static void Press(string button)
    {
        TestEngine.Frame();
        Press(Screen!.Find(button)!);
    }

    public static void Press(Transform button)
    {
        Vector2 middle = ((RectTransform)button).GetWorldRect().center;
        TestInput.Click(middle.x, middle.y);
    }

    /// <param name="number">1 is on the left.</param>
    public static void PressAlert(int number = 1) => Press("top/alert/mid/content/custom/btn_custom_" + number);
}
