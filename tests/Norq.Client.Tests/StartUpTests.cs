/*
 * Brings up a simulated device with its balance server and file server, and checks which start-up
 * steps ran, which alert appeared and whether the game came to run. A test first arranges folders,
 * servers or preferences, then passes a body to `device.Run`, where `Device.Until` waits for a
 * state before the next assertion or press of an alert. Several runs of one device stand for
 * restarts of the program that keep its data, so the order of runs and changes matters. Changes
 * under `content` take effect only after `Packer.Pack`, and the balance server must announce the
 * matching minor version for the device to look for them.
 */
using System;
using System.IO;
using System.Linq;
using System.Threading.Tasks;
using Engine;
using Norq.Archive;
using Norq.DevServers;
using Norq.Pack;
using Norq.PlatformServices;
using Xunit;

namespace Norq.Client.Tests;

/// <summary>Tests the start-up from the first frame to the running game, including the recovery from errors.</summary>
public class StartUpTests
{
    /// <summary>
    /// Needs both conditions: a content version above 0 is running and the start screen is gone. A
    /// test that continues after this doesn't catch the start-up halfway.
    /// </summary>
    static void UntilGame() => Device.Until(() => Device.Running > 0 && Device.Screen == null);

    [Fact]
    public void A_new_device_uses_packaged_content_and_downloads_newer_files()
    {
        using var device = new Device();
        device.Run(() =>
        {
            using var log = new LogLines();
            UntilGame();
            Assert.Equal(3, Device.Running);
            // The game can already run while packaged files are still being extracted, so the end
            // of that step is awaited separately.
            Device.Until(() => device.Events.Contains("040_extract_end"));
            // The end of the extraction and the `c_extract` events are left out, because the
            // extraction overlaps the later steps and has no fixed place among them. The remaining
            // steps must match in number and order, so a new start-up step also needs its place in
            // this list.
            Assert.Equal(
                ["010_launch_game", "015_check_memory_start", "015_check_memory_end",
                    "020_consent_start", "020_consent_end", "030_privacy_start", "030_privacy_end", "040_extract_start",
                    "050_check_manifest_start", "050_check_manifest_end", "060_check_file_start", "060_check_file_end",
                    "070_update_manifest_start", "070_update_manifest_end", "080_detect_broken_start", "080_detect_broken_end",
                    "090_wifi_confirm_start", "090_wifi_confirm_end", "100_update_file_start", "100_update_file_end"],
                device.Events.Where(step => step != "040_extract_end" && !step.StartsWith("c_extract")));
            // The device reported version 1, that of its package, although version 3 runs in the
            // end. The user data is initialized once for each script state, so a count of 2 shows
            // that the scripts were started again with the newer files.
            Assert.Equal((1u, 2), (device.Balance.LastClient.MinorVersion, log.Count(line => line == "InitUserdata finished...")));
            Assert.False(Window.staysAwake);
        });
    }

    [Fact]
    public void A_device_that_knows_its_game_server_starts_without_the_balance_server()
    {
        using var device = new Device();
        // This run leaves content on the device. The balance server is then shut down for the rest
        // of the test, so the later runs have to manage without it.
        device.Run(UntilGame);
        device.Balance.Dispose();
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith("[4] ", Device.Alert);
        });
        // The address and the port are the only things that change between the run that ended in
        // alert 4 and the run that reaches the game.
        Preferences.SetString("!SETTINGS_GS_IP_2", "10.0.0.1");
        Preferences.SetInt("!SETTINGS_GS_PORT_2", 7000);
        device.Run(UntilGame);
        // With the file check as the last event, the start-up went on to the game without the
        // update steps 070 to 100 after it.
        Assert.Equal("060_check_file_end", device.Events[^1]);
    }

    /// <summary>
    /// The device already knows its game server, but it mustn't skip the update:
    /// the new application's package doesn't contain the game's assets.
    /// </summary>
    [Fact]
    public void The_game_starts_after_a_new_application_is_installed_over_an_old_one()
    {
        // The assertion comes before the game's own script, so the game can't start unless the
        // archive `ui/Flag` is known to the device.
        using var device = new Device("assert(Norq.Framework.Archives:Contains('ui/Flag')) " + Device.GAME);
        Directory.CreateDirectory(device["content/assets/ui"]);
        File.WriteAllText(device["content/assets/ui/Flag.json"], "{}");
        // The asset is added after the device and its package were created. It therefore reaches
        // the device as an update, which makes version 4 out of 3.
        Packer.Pack(device["content"], device[""], update: true);
        // The list of files is loaded again at each request, so the announced version follows the
        // packs below without being set each time.
        device.Balance.MinorVersion = () => ArchiveManifest.Load(device[Packer.REMOTE])!.minorVersion;
        device.Run(UntilGame);
        Preferences.SetString("!SETTINGS_GS_IP_2", "10.0.0.1");
        Preferences.SetInt("!SETTINGS_GS_PORT_2", 7000);
        // The loop publishes versions 5, 6 and 7. The first two are updates; only the last is
        // packed with `update: false`, as for a new application, and the device skips from 4 to 7.
        for (int release = 5; release < 8; release++)
        {
            // The appended text is a Lua comment, so the file differs for each pack while the
            // script behaves as before.
            File.AppendAllText(device["content/scripts/Say.lua"], "-- better");
            Packer.Pack(device["content"], device[""], update: release < 7);
        }
        device.Run(UntilGame);
        Assert.Equal(7, Device.Running);
    }

    [Fact]
    public void Without_packaged_content_everything_is_downloaded()
    {
        using var device = new Device();
        // The config stays, because it holds the version code of the program and isn't part of the
        // game's content.
        foreach (string file in Directory.GetFiles(device[Packer.PACKAGE]))
            if (Path.GetFileName(file) != "config") File.Delete(file);
        device.Run(UntilGame);
        // Without a packaged list of files, the device has no content version to report and sends
        // 0.
        Assert.Equal((3, 0u), (Device.Running, device.Balance.LastClient.MinorVersion));
        // The published folder also contains the list of files, so equal counts mean that the list
        // was stored on the device together with the archives.
        Assert.Equal(Directory.GetFiles(device[Packer.REMOTE]).Length, Directory.GetFiles(device["data/ExternArchiveData"]).Length);
    }

    /// <summary>
    /// The limit itself is still too little: 3072 is refused and 3073 is enough.
    /// </summary>
    [Theory]
    [InlineData(3072, false)]
    [InlineData(3073, true)]
    public void A_device_with_too_little_memory_does_not_start_the_game(int memory, bool isEnough)
    {
        using var device = new Device();
        Settings.Set("memory", memory.ToString());
        device.Run(() =>
        {
            // Waiting for either outcome lets a wrong decision fail in the assertion below instead
            // of in a wait for something that won't come.
            Device.Until(() => Device.Alert != null || Device.Running > 0);
            Assert.Equal(isEnough, Device.Running > 0);
            Assert.Equal(!isEnough, device.Events.Contains("c_memory_too_low"));
            if (isEnough) return;
            // This alert offers no second attempt, since more tries wouldn't add memory. Pressing
            // it closes the program.
            Device.PressAlert();
            Assert.True(Window.isClosing);
        });
    }

    /// <summary>In each case, either the balance server or the file server fails until the alert appears.</summary>
    [Theory]
    [InlineData(Misbehaviour.CloseAtOnce, FileFault.None, "[4] ")]
    [InlineData(Misbehaviour.CloseAfterSeed, FileFault.None, "[4] ")]
    [InlineData(Misbehaviour.AnswerHalf, FileFault.None, "[4] ")]
    [InlineData(Misbehaviour.SendNoSeed, FileFault.None, "[4] ")]
    [InlineData(Misbehaviour.NeverAnswer, FileFault.None, "[4] ")]
    [InlineData(Misbehaviour.None, FileFault.Missing, "[2] ")]
    [InlineData(Misbehaviour.None, FileFault.Damaged, "[2] ")]
    [InlineData(Misbehaviour.None, FileFault.Breaks, "[2] ")]
    public void The_alert_about_a_server_error_lets_the_player_try_again(Misbehaviour balance, FileFault files, string alert)
    {
        using var device = new Device();
        (device.Balance.Misbehaviour, device.Files.Fault) = (balance, files);
        device.Run(() =>
        {
            // In these two cases the client gets nothing that it could recognize as an error, and
            // has to give up after waiting. They therefore use the larger value of 1/8 instead of
            // 1/100.
            bool isSilent = balance is Misbehaviour.SendNoSeed or Misbehaviour.NeverAnswer;
            Device.Until(() => Device.Alert != null, seconds: isSilent ? 1 / 8f : 1 / 100f);
            Assert.StartsWith(alert, Device.Alert);
            (device.Balance.Misbehaviour, device.Files.Fault) = (Misbehaviour.None, FileFault.None);
            // The faults are lifted before the press, because the press itself starts the next
            // attempt. In the other order, that attempt could run into the same fault.
            Device.PressAlert();
            UntilGame();
        });
        // A further run shows that the failed attempt left nothing in the device's data that
        // prevents a later start.
        device.Run(UntilGame);
    }

    [Theory]
    [InlineData(FileFault.Missing)]
    [InlineData(FileFault.Damaged)]
    [InlineData(FileFault.Breaks)]
    public void A_file_that_cannot_be_updated_is_named_in_the_alert(FileFault fault)
    {
        using var device = new Device();
        string name = ArchiveManifest.GetFileName("Scripts/Setup");
        // Only this one file is faulty, unlike with `Files.Fault`. The list of files still
        // arrives, so the start-up gets as far as alert 3, which can name the file, instead of
        // ending in alert 2.
        device.Files.Faults[name] = fault;
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith("[3] " + name, Device.Alert);
            device.Files.Faults.Clear();
            Device.PressAlert();
            UntilGame();
        });
    }

    /// <summary>
    /// Code 5 has an alert of its own. Code 9 shares alert 4 with a balance server that doesn't
    /// answer properly. Code 4 comes with a store address, and its alert has a text without a
    /// number.
    /// </summary>
    [Theory]
    [InlineData((ushort)5, "", "[7] ")]
    [InlineData((ushort)9, "", "[4] ")]
    [InlineData((ushort)4, "https://example.org/", "There is a new version")]
    public void Each_error_code_of_the_balance_server_has_its_alert(ushort code, string store, string alert)
    {
        using var device = new Device();
        (device.Balance.Code, device.Balance.FileServer, device.Balance.AppStore) = (code, "", store);
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith(alert, Device.Alert);
            // Only the case with a store address has something to open; the other two end here.
            if (store.Length == 0) return;
            using var log = new LogLines();
            Device.PressAlert(); // there is no browser in tests
            Assert.Contains($"[Platform] \"{store}\" can't be opened", log);
            Assert.StartsWith(alert, Device.Alert); // the player must install the new version
        });
    }

    /// <summary>
    /// Over a mobile network, downloads of 300 MB and more need the player's permission, because players may have to pay for the data.
    /// </summary>
    [Theory]
    [InlineData(true, 314_572_800, true)]
    [InlineData(true, 314_572_799, false)]
    [InlineData(false, 314_572_800, false)]
    public void A_large_download_over_a_mobile_network_needs_the_players_permission(bool isMobile, int size, bool isAsking)
    {
        using var device = new Device();
        ArchiveManifest manifest = ArchiveManifest.Load(device[Packer.REMOTE])!;
        // Only the size in the list is changed, not the archive. The start-up decides by the
        // listed size, so no large file is needed. 314,572,800 bytes are 300 × 1024 × 1024 and are
        // asked about; one byte less is not.
        int setup = Array.FindIndex(manifest.items, item => item.name == "Scripts/Setup");
        manifest.items[setup].size = size;
        string published = Path.Combine(device[Packer.REMOTE], ArchiveManifest.GetFileName("ArchiveManifest"));
        // The changed list must replace the published one under the same file name and with the
        // password that belongs to that name, or the device couldn't read it.
        ArchiveUtils.Save(manifest, published, ArchiveManifest.GetPassword("ArchiveManifest"));
        Settings.Set("mobileNetwork", isMobile ? "true" : null);
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null || device.Events.Contains("100_update_file_start"));
            // Where no question is expected, the wait ended because the download began, and there
            // must be no alert at all.
            Assert.Equal(isAsking ? "New files must be downloaded. Continue? (300.00MB)" : null, Device.Alert);
            if (!isAsking) return;
            Device.PressAlert(2); // the player refuses the download, which restarts the game
            // The refused alert has to disappear first. Without this wait, the next one would be
            // satisfied at once by the old alert.
            Device.Until(() => Device.Alert == null);
            Device.Until(() => Device.Alert != null);
            // The memory check is among the first steps, so its second start shows that the
            // refusal began the whole start-up again and didn't just repeat the question.
            Assert.Equal(2, device.Events.Count(step => step == "015_check_memory_start"));
            Device.PressAlert(1);
            Device.Until(() => device.Events.Contains("100_update_file_start"));
        });
        Settings.Set("mobileNetwork", null);
    }

    /// <summary>The server considers the content current, although the device has none. The game must not start like that.</summary>
    [Fact]
    public void The_game_does_not_start_without_a_list_of_its_files()
    {
        using var device = new Device();
        foreach (string file in Directory.GetFiles(device[Packer.PACKAGE]))
            if (Path.GetFileName(file) != "config") File.Delete(file);
        // A device without content reports version 0. The same number from the server means that
        // there is no newer version, so the comparison of versions alone gives no reason to
        // download anything.
        device.Balance.MinorVersion = static () => 0;
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith("[2] ", Device.Alert);
            // 3 is the version that is really published, so the next attempt finds a difference
            // and downloads the files.
            device.Balance.MinorVersion = static () => 3;
            Device.PressAlert();
            UntilGame();
        });
    }

    /// <summary>
    /// The first three scripts fail when called, by returning something other than a function, and
    /// while being loaded. The last two first leave a covering image behind, one as a child of the
    /// start screen and one on a canvas of its own with sorting order 200. The alert must remain
    /// usable in spite of them.
    /// </summary>
    [Theory]
    [InlineData("return function() error('oh') end")]
    [InlineData("return 5")]
    [InlineData("return nothing.at.all")]
    [InlineData("""
        return function(_, screen)
            local login = Engine.SceneObject("Login")
            login:AddComponent(Engine.RectTransform).sizeDelta = Engine.Vector2(9999, 9999)
            login:AddComponent(Engine.UI.Image)
            login.transform:SetParent(screen.transform, false)
            error("and nothing of it works")
        end
        """)]
    [InlineData("""
        return function()
            local login = Engine.SceneObject("Login")
            login:AddComponent(Engine.Canvas).sortingOrder = 200
            login:AddComponent(Engine.UI.GraphicRaycaster)
            login:AddComponent(Engine.UI.Image)
            error("and nothing of it works")
        end
        """)]
    public void A_game_that_does_not_start_can_be_repaired(string setup)
    {
        using var device = new Device(setup);
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith("The game could not start.", Device.Alert);
            // The script is corrected only after the alert appeared, so the broken version 3 is
            // already on the device. The repair must fetch version 4, which the server announces
            // from here on.
            File.WriteAllText(device["content/scripts/Setup.lua"], Device.GAME);
            Packer.Pack(device["content"], device[""], update: true);
            device.Balance.MinorVersion = static () => 4;
            Device.PressAlert(2);
            UntilGame();
            Assert.Equal(4, Device.Running);
        });
    }

    /// <summary>The game's entry script requests an update with status 2, and a repair with an undefined status such as 5.</summary>
    [Theory]
    [InlineData(2, 2)]
    [InlineData(5, 1)]
    [InlineData(5, 2)] // the scripts ask for a repair, but there is also newer content, so they are restarted with it
    public void Scripts_can_request_an_update_or_a_repair(int status, int scriptStates)
    {
        // The counter is kept in the preferences because it must survive a new script state. On
        // the first start, the script leaves objects and a halved time scale behind and asks for
        // the given status. From the second start on, it hands over to the normal game. That
        // script is wrapped in a function, so that its own `return` delivers the value of `game`
        // instead of ending this script.
        using var device = new Device($$"""
            local game = (function() {{Device.GAME}} end)()
            return function(root, screen)
                local count = Engine.Preferences.GetInt("starts") + 1
                Engine.Preferences.SetInt("starts", count)
                if count > 1 then return game(root, screen) end
                screen:SetUIVisible(false) -- as for a login
                Engine.SceneObject("Form"):AddComponent(Engine.Canvas)
                Engine.Object.DontDestroyOnLoad(Engine.SceneObject("Menu"):AddComponent(Engine.Canvas))
                Engine.SceneObject("Timers") -- of a module that keeps running
                Engine.Time.timeScale = 0.5
                screen:Finish({{status}})
            end
            """);
        device.PackageNewest(); // so that the first start needs no download
        device.Run(() =>
        {
            using var log = new LogLines();
            Device.Until(() => Preferences.GetInt("starts") == 1);
            Scene.Create("Login"); // the scripts may have created a scene before they request the update or repair
            // Newer content is published only while the first start is already asking for its
            // repair. Any earlier, the normal update would have fetched it.
            if ((status, scriptStates) == (5, 2))
            {
                File.AppendAllText(device["content/scripts/Say.lua"], "-- now right");
                Packer.Pack(device["content"], device[""], update: true);
                device.Balance.MinorVersion = static () => 4;
            }
            Device.Until(() => Preferences.GetInt("starts") == 2);
            // In all cases the start screen shows its text again, although the script had hidden
            // it, and the script's canvases are gone, even the one marked with
            // `DontDestroyOnLoad`.
            Assert.True(Device.Shows("content/text") && SceneObject.Find("Form") is null && SceneObject.Find("Menu") is null);
            // If the same scripts continue, their `Timers` object and the time scale of 0.5 are
            // kept. If a second state replaces them, the object is removed and the scale is back
            // at 1.
            Assert.Equal((scriptStates == 1, scriptStates == 1 ? 0.5f : 1), (SceneObject.Find("Timers") is not null, Time.timeScale));
            UntilGame();
            Assert.False(Scene.Find("Login").isValid);
            // Both numbers are needed: the entry script runs twice in each case, but the user data
            // is initialized only once if the script state is kept.
            Assert.Equal((2, scriptStates), (Preferences.GetInt("starts"), log.Count(line => line == "InitUserdata finished...")));
            Assert.Contains($"PRELUDE StateConnectToCheckVersion 3 needRepair {status == 5}", log);
            // The files are checked for repair only in the case (5, 1). With status 2 no repair
            // was requested, and in the case (5, 2) the newer content leads to an update instead.
            Assert.Equal((status, scriptStates) == (5, 1), log.Any(line => line.EndsWith("RunCheckFiles... repair True")));
        });
    }

    [Fact]
    public void A_component_of_the_start_scene_can_replace_the_scripts()
    {
        // This script fails as soon as it runs, so a finished terrain shows that the component
        // took the place of the scripts.
        using var device = new Device("error('a script runs')");
        device.Run(() =>
        {
            // The component is attached to the framework's own object, so a frame has to pass for
            // the framework to exist.
            TestEngine.Frame();
            Framework.Instance!.sceneObject.AddComponent<TerrainSetup>().data = Maps.Flat(64);
            // The second round repeats the checks after a restart. The terrain was enlarged to 128
            // before it, so a size of 64 can only come from the component setting up its own map
            // again.
            for (int start = 0; start < 2; start++)
            {
                Device.Until(() => Framework.Terrain.GetSize().x == 64);
                TestEngine.Frame();
                Assert.Null(Device.Screen);
                Gameplay.InitializeTerrain(Maps.Flat(128));
                Assert.Equal(new Vector2(128, 128), Framework.Terrain.GetSize());
                Framework.Restart();
            }
        });
    }

    [Fact]
    public void A_repair_that_does_not_help_is_not_repeated()
    {
        // The script asks for a repair at each start, so without a limit the device would repair
        // and restart forever.
        using var device = new Device("return function(root, screen) screen:Finish(5) end");
        device.PackageNewest();
        device.Run(() =>
        {
            using var log = new LogLines();
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith("The game could not start.", Device.Alert);
            // One launch is the normal start and the other follows the repair. The second request
            // ends in the alert instead of a third launch.
            Assert.Equal(2, log.Count(line => line.StartsWith("PRELUDE StateLaunch")));
        });
    }

    /// <summary>
    /// Copying a large package takes minutes, and the program may be killed meanwhile. A repair then has to finish copying the files, not
    /// download them.
    /// </summary>
    [Fact]
    public void A_repair_waits_for_packaged_files()
    {
        using var device = new Device();
        device.PackageNewest();
        PhoneClass files = PhoneClass.Of("fs.FsHandler");
        Func<PhoneArguments, object?> extract = files["extractAssetFiles"]!;
        // The real extraction begins a second later, so the restarted device reaches its repair
        // while packaged files are still missing.
        files["extractAssetFiles"] = call => Task.Delay(1000).ContinueWith(_ => extract(call));
        try
        {
            device.Run(() =>
            {
                UntilGame();
                Device.Until(() => device.Events.Contains("040_extract_end"));
                // Renaming the files makes the folder look like one whose copying was cut off: the
                // archives are missing under their real names, and partial files lie around.
                foreach (string file in Directory.GetFiles(device["data/ArchiveData"])) File.Move(file, file + ".half");
                // Without the stored version, the extraction no longer counts as finished and has
                // to run again.
                Preferences.DeleteKey("!EXTRACT_INTERNAL_VERSION");
                Preferences.DeleteKey("running");
                Framework.RestartToRepair();
                UntilGame();
                Assert.Equal(1, device.Files.Requests); // only the list of files was downloaded
                // The repeated extraction must also clear away the partial files, not just add the
                // missing archives.
                Assert.DoesNotContain(Directory.GetFiles(device["data/ArchiveData"]), file => file.EndsWith(".half"));
            });
        }
        finally
        {
            // The replaced function belongs to a class that is looked up by name and not to this
            // device, so it's put back even if the test fails.
            files["extractAssetFiles"] = extract;
        }
    }

    /// <summary>Version 8 of the program is interrupted while it extracts its files. Then version 7 is started again.</summary>
    [Fact]
    public void A_reinstalled_version_removes_files_of_a_version_whose_installation_was_interrupted()
    {
        using var device = new Device();
        // The run ends as soon as the step `last` was reported. With `040_extract_start`, this
        // interrupts the program in the middle of its installation.
        void Start(int version, string last)
        {
            File.WriteAllText(device["package/config"], $$"""{ "VersionCode": "{{version}}" }""");
            device.Run(() => Device.Until(() => device.Events.Contains(last)));
        }
        Start(7, "040_extract_end");
        Start(8, "040_extract_start");
        string leftover = Path.Combine(device["data/ArchiveData"], ArchiveManifest.GetFileName("Scripts/Other"));
        // The empty file stands for an archive that version 8 had already brought along and that
        // version 7 doesn't have.
        File.WriteAllText(leftover, "");
        // Version 7 had completed its extraction before, but the folder was touched since. The
        // leftover must be gone by the time the file check ends.
        Start(7, "060_check_file_end");
        Assert.False(File.Exists(leftover));
    }

    /// <summary>The alert appears because the download folder can't be created: there is already a file with its name.</summary>
    [Fact]
    public void The_alert_about_a_file_that_cannot_be_written_contains_the_reason()
    {
        using var device = new Device();
        string downloads = device["data/ExternArchiveData"];
        // The parent folder must exist for the file to be written, so it's created here, before
        // the device has run at all.
        File.WriteAllText(Path.Combine(Directory.CreateDirectory(device["data"]).FullName, "ExternArchiveData"), "");
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith("[2] the list of files", Device.Alert);
            Assert.Contains(downloads, Device.Alert);
            // The first obstacle is removed so that the second attempt gets further. The folders
            // that follow each contain another folder, so they aren't empty and have to be deleted
            // with their contents.
            File.Delete(downloads);
            // The start-up must also replace folders that have the names of downloaded files.
            foreach (string name in (string[])["ArchiveManifest", "Scripts/Setup"])
                Directory.CreateDirectory(Path.Combine(downloads, ArchiveManifest.GetFileName(name), "inside"));
            Device.PressAlert();
            UntilGame();
        });
    }

    /// <summary>Scripts may still call functions of the start screen when it is gone.</summary>
    [Fact]
    public void Scripts_may_still_hold_the_start_screen_after_it_was_closed()
    {
        // The checks wait for the second frame after `Finish(1)`. Before `ClearPrelude`,
        // transform, status, address and port give `true`, `1`, `nil` and `0`, which join to
        // `true1nil0`. Afterwards the transform is nil. `try` catches the error of each call and
        // keeps only its sentence beginning with "The", without the position in the script.
        using var device = new Device("""
            return function(root, screen)
                local frames, text = 0, {}
                local function try(name, ...)
                    local isFine, problem = pcall(screen[name], screen, ...)
                    text[#text + 1] = name .. (isFine and " works" or ": " .. problem:match("The [^\n]*%."))
                end
                screen:Finish(1)
                Engine.SceneObject("Keeper"):AddComponent(Norq.Lua.Behaviour):Attach { Update = function()
                    frames = frames + 1
                    if frames ~= 2 then return end
                    text[1] = tostring(screen.transform ~= nil) .. screen.status .. tostring(screen.ip) .. screen.port
                    screen:ClearPrelude()
                    text[2] = tostring(screen.transform)
                    try("PlayBGM") try("StopBGM") try("UpdateMinorProgress", 1) try("UpdateText", "?")
                    Engine.Preferences.SetString("said", table.concat(text, ", "))
                end }
            end
            """);
        device.Run(() =>
        {
            // The script stores the text in one piece after its last call, so a text that isn't
            // empty is complete.
            Device.Until(() => Preferences.GetString("said").Length > 0);
            Assert.Equal(
                "true1nil0, nil, PlayBGM works, StopBGM works, UpdateMinorProgress works, UpdateText: The start screen is gone.",
                Preferences.GetString("said"));
            // The start scene may stay loaded, but none of its root objects may still be active.
            Assert.DoesNotContain(Scene.Find("Setup").GetRootObjects(), root => root.activeSelf);
        });
    }
}
