/*
 * Checks the life cycle of the game: the order in which global systems start and end, restarts,
 * and what must not outlive them. Most tests start the game, leave something behind such as a
 * scene, an entity, a connection or a changed setting, then call Framework.Restart and let
 * Game.Settle finish it. A restart is only requested by the call and carried out in later frames,
 * so the old Lua state can still be used until then. The last tests cover repair, parents for
 * companion objects and the drag threshold.
 */
using System;
using System.Collections;
using System.Collections.Generic;
using System.Diagnostics;
using System.Linq;
using System.Net;
using System.Net.Sockets;
using Engine;
using Engine.Entities;
using Engine.Events;
using Engine.UI;
using Norq.Archive;
using Norq.Client;
using Norq.Localization;
using Norq.Lua;
using Norq.Networking;
using Norq.Pack;
using Xunit;

namespace Norq.Tests.App;

public class FrameworkTests
{
    /// <summary>
    /// The order matters: the first test compares it with the log of the start, and in reverse with
    /// the log of the end.
    /// </summary>
    static readonly Type[] s_systems =
    [
        typeof(ArchiveSystem), typeof(Platform), typeof(SceneObjectPool), typeof(LocalizationSystem),
        typeof(AdaptiveQualitySystem), typeof(AudioSystem), typeof(Gameplay),
    ];

    [Fact]
    public void Global_systems_start_in_order_and_end_in_reverse() => TestEngine.Run(() =>
    {
        using var log = new LogLines();
        Framework framework = Game.Start();
        Assert.Equal(s_systems.Select(type => "[Globals] Initialize " + type.FullName), log.Where(line => line.StartsWith("[Globals]")));
        Assert.Same(Framework.Get<CameraSystem>(), Gameplay.Camera);
        Assert.True(Framework.DefaultWorld.Has<FrameworkStarted>(Framework.DefaultEntity));

        // Drops the lines of the start, so that only those caused by destroying the framework are
        // compared.
        log.Clear();
        Object.DestroyNow(framework.sceneObject);
        Assert.Equal(s_systems.Reverse().Select(type => "[Globals] Revoke " + type.FullName), log.Where(line => line.StartsWith("[Globals]")));
        Assert.False(Framework.Active || Globals.Active || Framework.Lua != null || Framework.DefaultTransform != null);
    });

    [Fact]
    public void Several_restart_requests_restart_the_game_only_once() => TestEngine.Run(() =>
    {
        Framework framework = Game.Start();
        Context first = Framework.Lua!;
        SceneObject canvases = framework.transform.Find("_Canvases")!.sceneObject;
        // The start scene has to stay loaded but lose its added object, while the other scene has
        // to be unloaded completely.
        Scene start = Scene.Find("Setup"), other = Scene.Create("Other");
        other.Take(new SceneObject("Thing"));
        start.Take(new SceneObject("Form"));
        // Unloading scenes removes neither this object nor the next one, which hangs below the
        // framework, so the restart has to find both in other ways.
        Object.DontDestroyOnLoad(new SceneObject("Menu"));
        new SceneObject("Chat").transform.SetParent(framework.transform);
        bool isCalled = false;
        // Must never run, because it would call into a game that no longer exists. The frame of 1
        // s after the restart is long enough to reveal a tween that survived.
        Tweener.delayedCall(0.2f, () => isCalled = true);
        Platform.ShowWebView("<p>News</p>", 0, 0, 100, 100);
        Platform.ShowAlertDialog("Leave?", "", "Yes", null);
        framework.sceneObject.AddComponent<Norq.Lua.Behaviour>(); // as scripts do while they start
        using var log = new LogLines();

        // The script continues after the call, so its Lua state must still exist.
        Assert.Equal("alive", Game.Run("Norq.Framework.Restart() Norq.Framework.Restart() return 'alive'"));
        Framework.Restart(true);
        // The mask covers the screen as soon as a restart is requested, and has to be gone at the
        // end.
        Assert.NotNull(framework.transform.Find("_Mask"));
        Game.Settle();
        TestEngine.Frame(1);
        TestEngine.Frame();

        Assert.False(isCalled);
        Assert.Null(framework.GetComponent<Norq.Lua.Behaviour>());
        // Three requests were made, two by the script and one from here, but user data may be
        // initialised only once.
        Assert.Single(log, line => line == "InitUserdata finished...");
        Assert.NotSame(first, Framework.Lua);
        // The old Lua state must be closed, not merely replaced.
        Assert.Equal(0, first.L);
        Assert.True(start.isLoaded && !other.isLoaded);
        Assert.All(["Thing", "Form", "Menu", "Chat"], name => Assert.Null(SceneObject.Find(name)));
        Assert.Null(SceneObject.Find("_Phone")); // the web view and the dialog are closed
        // The old canvases compare equal to null once they are destroyed, so finding the name
        // again proves that new ones were created.
        Assert.True(canvases == null && framework.transform.Find("_Canvases") != null && framework.transform.Find("_Mask") == null);
        Assert.Same(framework, Framework.Instance);
    });

    [Fact]
    public void Other_objects_of_the_start_scene_reappear_after_a_restart() => TestEngine.Run(() =>
    {
        Game.Start();
        SceneObject[] roots = [.. ((string[])["Lamp", "Spare lamp"]).Select(name => new SceneObject(name) { flags = ObjectFlags.NotEditable })];
        foreach (SceneObject root in roots) Scene.Find("Setup").Take(root);
        // One object is already inactive before the prelude is cleared. The restart may show only
        // what ClearPrelude has hidden, so this one must stay hidden.
        roots[1].SetActive(false);
        Framework.ClearPrelude();
        Assert.All(roots, root => Assert.False(root.activeSelf));
        Framework.Restart();
        Game.Settle();
        Assert.Equal([true, false], roots.Select(root => root.activeSelf));
    });

    [Fact]
    public void A_missed_reminder_is_shown_while_the_game_starts() => TestEngine.Run(() =>
    {
        // Posted before the game starts, like a message that is already waiting, so the toast has
        // to work during the start.
        MainThread.Post(() => Toast.Show("Your barracks are finished", isLong: true));
        Game.Start();
        Assert.NotNull(SceneObject.Find("Toasts"));
    });

    /// <summary>Scripts may still run for a frame after they have requested a restart.</summary>
    [Fact]
    public void A_scene_and_a_dialog_that_open_during_a_restart_are_closed_too() => TestEngine.Run(() =>
    {
        Game.Start();
        Func<string, SceneObject[]?> stored = Scene.FindStored;
        SceneObject field = SceneObject.CreateTemplate("Field");
        // Replaces the scene lookup, so that a scene that isn't stored can be loaded. The original
        // lookup is put back right after the load request.
        Scene.FindStored = name => [field];
        Framework.Restart();
        // The hook removes itself first, so it runs in just one frame, after the restart was
        // requested but before it is complete.
        Framework.UpdateInMainThread = () =>
        {
            Framework.UpdateInMainThread = null;
            Scene.LoadAsync("Field", additive: true);
            Platform.ShowAlertDialog("Connection lost", "", "Retry", null);
            Scene.FindStored = stored;
        };
        Game.Settle();
        Assert.Null(SceneObject.Find("_Phone"));
        Assert.Equal("Setup", Assert.Single(Enumerable.Range(0, Scene.count).Select(i => Scene.GetSceneAt(i).name)));
    });

    [Fact]
    public void Scripts_cannot_replace_the_framework_or_kill_the_process() => TestEngine.Run(() =>
    {
        Framework framework = Game.Start();
        Context scripts = Framework.Lua!;
        // The exit call must return to the script, or "alive" would never arrive. It only asks the
        // window to close and stores the exit code.
        Assert.Equal("alive", Game.Run("""
            Engine.SceneObject("Second"):AddComponent(Norq.Framework)
            os.exit(3, true)
            return "alive"
            """));
        // Gives the second framework time to start, in case it would take over.
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        Assert.Equal((true, 3), (Window.isClosing, Environment.ExitCode));
        Environment.ExitCode = 0; // otherwise the test run would end with this exit code
        Assert.Same(framework, Framework.Instance);
        Assert.Same(scripts, Framework.Lua);
        Assert.Null(SceneObject.Find("Second")!.GetComponent<Framework>());
    });

    /// <summary>The restart drops the scripts' handles, so nothing else could remove these units afterwards.</summary>
    [Fact]
    public void A_restart_removes_all_units() => TestEngine.Run(() =>
    {
        Game.Start();
        // Counts what the game itself creates, so the test doesn't depend on that number.
        int entities = Framework.DefaultWorld.Everything.Count;
        Entity leader = Gameplay.UnitGroup!.Create(Vector3.zero, Quaternion.identity, "Company");
        SoldierUnit.Create(leader, new UnitData(), Color.white, false);
        new SceneObject("Patrol").AddComponent<PveBattleUnitGroup>().Create(ArcadeTeam.ENEMY);
        TerrainAircraftUnit.CreateBattleField(Vector3.zero, 10);
        TestEngine.Frame();
        // The four new entities are the leader, its soldier, the patrol and the battlefield.
        Assert.Equal(entities + 4, Framework.DefaultWorld.Everything.Count);
        EngineEvent<HitEvent>? previous = Gameplay.UnitGroup.onAttackEffect;

        Framework.Restart();
        Game.Settle();
        // The event must be a new object, or listeners of the old scripts would still be called.
        Assert.True(Gameplay.UnitGroup.onAttackEffect is { } fresh && fresh != previous);
        Assert.Equal(entities, Framework.DefaultWorld.Everything.Count);
        Assert.True(SceneObject.Find("Company") is null && SceneObject.Find("Patrol") is null);
    });

    /// <summary>If map objects stayed, they would still be visible during the next login.</summary>
    [Fact]
    public void A_restart_removes_the_objects_of_the_map() => TestEngine.Run(() =>
    {
        Game.Start();
        // The map is 256 wide, so this is its middle, far from any edge that could hide the tower.
        var centre = new Vector3(128, 0, 128);
        var maker = new SceneObjectsMaker();
        maker.Place(maker.AddTemplate(SceneObject.CreateTemplate("Tower"), new Bounds(Vector3.zero, Vector3.one), levels: 4), centre);
        TerrainRuntimeData map = Maps.Flat(256);
        map.sceneObjects = maker.Make(4);
        Gameplay.InitializeTerrain(map);
        Camera camera = new SceneObject("Eye").AddComponent<Camera>();
        // Looks straight down from a height of 9, which keeps the tower in view.
        camera.transform.SetPositionAndRotation(centre + 9 * Vector3.up, Quaternion.Euler(90, 0, 0));
        Gameplay.Camera!.Camera = camera;
        // The tower isn't there at once, so a few frames pass. Without this check, its absence
        // after the restart would prove nothing.
        for (int i = 0; i < 4; i++) TestEngine.Frame();
        Assert.NotNull(SceneObject.Find("Tower"));

        Framework.Restart();
        Game.Settle();
        Assert.Null(SceneObject.Find("Tower"));
    });

    /// <summary>Connections and restarts don't depend on game time, so they also work while the game is paused.</summary>
    [Fact]
    public void A_paused_game_can_restart() => TestEngine.Run(() =>
    {
        Game.Start();
        Game.Run("Engine.Time.timeScale, Engine.AudioListener.pause, Engine.AudioListener.volume = 0, true, 0.5");
        Game.Run("Norq.Framework.AdaptiveQuality:SetRenderFrameInterval(20)");
        using TcpListener silent = new(IPAddress.Loopback, 0);
        silent.Start();
        using NetworkSystem connection = new();
        NetworkErrorCode? end = null;
        connection.OnSocketError = error => end = error;
        connection.Connect("127.0.0.1", ((IPEndPoint)silent.LocalEndpoint).Port);
        // The listener never accepts or answers. The 33 s in these frames have to exceed the time
        // limit although the time scale is 0.
        for (int i = 0; i < 3; i++) TestEngine.Frame(11);
        Assert.Equal(NetworkErrorCode.ConnectFailed_Timeout, end);

        Framework.Restart();
        Game.Settle();
        // The script had changed all four values. A time scale of 0 or an interval of 20 would
        // otherwise carry over to the new game.
        Assert.Equal((1f, false, 1f, 1), (Time.timeScale, AudioListener.pause, AudioListener.volume, Loop.renderFrameInterval));
    });

    /// <summary>If the old scripts' connections stayed open, the game server would mistake the new scripts for a second player.</summary>
    [Fact]
    public void Replacing_the_scripts_closes_their_connections() => TestEngine.Run(() =>
    {
        // Port 0 lets the system choose a free port, which the script then receives as part of its
        // text.
        Game.Start();
        using TcpListener server = new(IPAddress.Loopback, 0);
        server.Start();
        Game.Run($"server = Norq.Networking.NetworkSystem() server:Connect('127.0.0.1', {((IPEndPoint)server.LocalEndpoint).Port})");
        using Socket player = server.AcceptSocket();
        Framework.RestartLua();
        // Nothing is ever sent, so the socket can become readable only because the other side has
        // ended the connection.
        Assert.True(player.Poll(TimeSpan.FromSeconds(5), SelectMode.SelectRead)); // the connection was closed, or reset before it was open
    });

    [Fact]
    public void A_restart_resets_what_scripts_have_set_for_the_map() => TestEngine.Run(() =>
    {
        Game.Start();
        // Returns the current values as text and then changes them, so the same script both
        // records the state and spoils it. If the restart missed one, the second text would
        // contain true, 9 or 0 in its place. The result of Create is included, so it must repeat
        // too.
        const string state = """
            local camera, contours, things = Norq.Gameplay.Camera, Norq.Framework.WonderChunkContour, Norq.Gameplay.TerrainObjects
            local text = ("%s %s %s %s"):format(
                camera.LockLod, camera.Plane, contours.OverrideWonderChunkContourMode, things:Create(0, 0, 1))
            camera.LockLod, camera.Plane, contours.OverrideWonderChunkContourMode = true, 9, 0
            return text
            """;
        string first = Game.Run(state);
        Framework.Restart();
        Game.Settle();
        Assert.Equal(first, Game.Run(state));
    });

    /// <summary>Runs in a process of its own, where no other test allocates memory.</summary>
    [Fact]
    public void Restarts_leak_no_memory_and_no_objects()
    {
        using TempFolder data = new();
        using Process run = Program.Start(data.Path, Program.RESTARTS);
        // Reads all output before waiting. A child that fills the pipe would block, and waiting
        // first would then never end.
        string output = run.StandardOutput.ReadToEnd();
        run.WaitForExit();
        Assert.True(run.ExitCode == 0, output);
    }

    internal static void RestartManyTimes() => TestEngine.Run(() =>
    {
        Game.Start();
        // The first restarts may fill caches and pools, so they run before anything is measured.
        RestartOften(20);
        int objects = CountObjects();
        // Only a leak grows in every round, so the smallest growth counts.
        long smallestGrowth = long.MaxValue;
        for (int round = 0; round < 3; round++)
        {
            long memory = GC.GetTotalMemory(forceFullCollection: true);
            RestartOften(30);
            smallestGrowth = Math.Min(smallestGrowth, GC.GetTotalMemory(forceFullCollection: true) - memory);
        }
        Assert.Equal(objects, CountObjects());
        // Memory may also shrink, so there is no lower limit. The upper limit allows about 3.3 kB
        // for each of the 30 restarts in a round.
        Assert.InRange(smallestGrowth, long.MinValue, 100_000);
    });

    /// <summary>
    /// Alternates between the console and a script, because both ways of requesting a restart must
    /// be free of leaks.
    /// </summary>
    static void RestartOften(int times)
    {
        for (int i = 0; i < times; i++)
        {
            if (i % 2 == 0) DebugConsole.Run("restart");
            else Game.Run("Norq.Framework.Restart()");
            Game.Settle();
            TestEngine.Frame();
        }
    }

    /// <summary>
    /// Includes inactive components below the framework. Loaded scenes are added because a scene
    /// that stays behind wouldn't appear among them.
    /// </summary>
    static int CountObjects() => Object.FindFirstObjectByType<Framework>()!.GetComponentsInChildren<Component>(true).Length + Scene.count;

    /// <summary>
    /// Fails only after its first yield, so the exception occurs in the middle of a restart and not
    /// in the call that requests it. The switch is static because the test has no reference to the
    /// instance.
    /// </summary>
    sealed class Broken : IGlobalSystem
    {
        public static bool s_fails;

        public IEnumerator OnReset()
        {
            yield return null;
            if (s_fails) throw new InvalidOperationException("no reset today");
        }
    }

    [Fact]
    public void A_restart_that_fails_can_be_tried_again() => TestEngine.Run(() =>
    {
        // Must happen before the start, which creates the registered systems.
        Globals.Register<Broken>();
        Framework framework = Game.Start();

        Broken.s_fails = true;
        using var log = new LogLines();
        Framework.Restart();
        Game.Settle();
        TestEngine.Frame();
        Assert.Contains(log, line => line.Contains("no reset today"));
        // After the failure the player must not be stuck behind the mask, and the canvases must be
        // there again.
        Assert.True(framework.transform.Find("_Mask") == null && framework.transform.Find("_Canvases") != null);

        Broken.s_fails = false;
        Context? before = Framework.Lua;
        Framework.Restart();
        Game.Settle();
        // A different Lua state shows that the second attempt went through, so the failed one left
        // no flag that blocks it.
        Assert.True(Framework.Lua != null && Framework.Lua != before);
    });

    /// <summary>For example, scripts download players' portraits for a list, and no longer need them when the list is closed.</summary>
    [Fact]
    public void A_texture_that_scripts_no_longer_use_is_freed_on_request() => TestEngine.Run(() =>
    {
        Game.Start();
        // The texture is created in a function of its own. A local variable here could keep it
        // alive and hide the result.
        WeakReference texture = Show();
        // Creates a million short-lived tables, which makes Lua's collector work through its
        // cycles. It runs once while the texture is in use and once after the variable is cleared,
        // so the script's handle can be collected before the unused assets are unloaded.
        const string A_WHILE = "for i = 1, 1000000 do local garbage = { i } end ";
        Game.Run(A_WHILE + "picture = nil " + A_WHILE + "Norq.Framework.UnloadUnusedAssets(true)");
        Assert.False(texture.IsAlive);

        static WeakReference Show()
        {
            Texture2D texture = new(8, 8);
            SceneObject row = new("Row", typeof(RectTransform), typeof(RawImage));
            row.GetComponent<RawImage>()!.texture = texture;
            Game.Run("picture = Engine.SceneObject.Find('Row'):GetComponent(Engine.UI.RawImage).texture");
            // From here on only the Lua variable refers to the texture, apart from the weak
            // reference, which doesn't keep it alive.
            row.GetComponent<RawImage>()!.texture = null;
            return new WeakReference(texture);
        }
    });

    [Fact]
    public void A_repair_deletes_the_stored_game_servers() => TestEngine.Run(() =>
    {
        Game.Start();
        Framework.UnloadUnusedAssets(true);
        // A repair deletes slots 0 to 2. Slot 3 is filled to show that other keys stay, and is
        // deleted by the test afterwards.
        for (int slot = 0; slot < 4; slot++) Preferences.SetString("!SETTINGS_GS_IP_" + slot, "10.0.0.1");
        Framework.RestartToRepair();
        Assert.True(Framework.Instance!.isRestarting);
        Assert.Equal(["", "", "", "10.0.0.1"], Enumerable.Range(0, 4).Select(slot => Preferences.GetString("!SETTINGS_GS_IP_" + slot)));
        Preferences.DeleteKey("!SETTINGS_GS_IP_3");
        Game.Settle();
    });

    /// <summary>
    /// Only the first case has a usable handler, which also checks that it receives its own table
    /// as self. If the table or function is missing, or the function throws, the framework has to
    /// restart by itself.
    /// </summary>
    [Theory]
    [InlineData("G = {Application = {Restart = function(self) asked = self == G.Application end}}", false)]
    [InlineData("G = {Application = 5}", true)]
    [InlineData("G = nil", true)]
    [InlineData("G = {Application = {}}", true)]
    [InlineData("G = {Application = {Restart = function() error('oh') end}}", true)]
    public void Scripts_handle_a_restart_themselves_if_they_can(string scripts, bool isRestarting) => TestEngine.Run(() =>
    {
        Game.Start();
        Game.Run(scripts);
        Framework.ClearLuaAndRestart();
        Assert.Equal(isRestarting, Framework.Instance!.isRestarting);
        // Runs before the restart is carried out, so it still reads the old Lua state. A handler
        // that was never called leaves the variable nil.
        Assert.Equal(isRestarting ? "nil" : "true", Game.Run("return asked and 'true'"));
        Game.Settle();
    });

    /// <summary>
    /// One processor still gives two parents, and eight give only four. Each read of
    /// DefaultTransform moves on to the next parent, starting with number 1. One read more than
    /// there are parents shows the wrap: 1, 0, 1 for two of them.
    /// </summary>
    [Theory]
    [InlineData(1, 2)]
    [InlineData(3, 3)]
    [InlineData(8, 4)]
    public void Companion_objects_are_distributed_over_several_parents(int processors, int count) => TestEngine.Run(() =>
    {
        Framework.CreateEntityParents(processors);
        IEnumerable<string> names = Enumerable.Range(1, count + 1).Select(i => "_Entities" + i % count);
        Assert.Equal(names, names.Select(_ => Framework.DefaultTransform!.name));
    });

    /// <summary>
    /// The threshold is 5 pixels times the ratio, rounded down: 2.75 gives 13.75 and thus 13. An
    /// infinite ratio falls back to 5.
    /// </summary>
    [Theory]
    [InlineData(1, 5)]
    [InlineData(2, 10)]
    [InlineData(2.75f, 13)]
    [InlineData(float.PositiveInfinity, 5)]
    public void The_drag_threshold_grows_with_the_pixel_density(float pixelRatio, int pixels) =>
        Assert.Equal(pixels, Framework.DragThreshold(pixelRatio));
}
