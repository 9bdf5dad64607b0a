/*
 * Runs the built client as a separate process and checks what can be seen from outside: exit code,
 * standard error, log lines, screenshots and the preferences left in the data folder. Except for
 * the tests of wrong options and of the help, a test first writes a settings.json into its own
 * temporary folder and passes its path. Tests that only need the outcome call Start, which blocks
 * until the process ends. Tests that send commands or signals, or that change the environment or
 * the standard streams, create the process themselves. Where such a test reads the output line by
 * line, the end of the output also ends its loop.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Linq;
using System.Runtime.InteropServices;
using System.Text.Json;
using System.Threading;
using Engine;
using Norq.Archive;
using Norq.Pack;
using Xunit;

namespace Norq.Client.Tests;

public class ProgramTests
{
    /// <summary>
    /// The executable is expected next to the test assembly, so the client has to be built into the
    /// output folder of the tests.
    /// </summary>
    static readonly string PROGRAM = Path.Combine(AppContext.BaseDirectory, "Norq.Client");

    /// <summary>A script plays the game. It saves a screenshot of each chapter in build/tour, for developers to look at.</summary>
    [Fact]
    public void The_demo_game_can_be_played_from_an_empty_folder_to_the_end()
    {
        using var folder = new TempFolder();
        string screenshots = Path.Combine(Repository.Folder, "build/tour");
        // Pictures of an earlier run would be included in the count of five below.
        if (Directory.Exists(screenshots)) Directory.Delete(screenshots, recursive: true);
        string tour = File.ReadAllText(Path.Combine(Repository.Folder, "tests/Tour.json"));
        // Values read as object stay JSON elements and are written back unchanged. So the settings
        // below are those of Tour.json, except for the two entries that are set here.
        var values = JsonSerializer.Deserialize<Dictionary<string, object>>(tour)!;
        values["package"] = DemoGame.Package;
        values["pictures"] = screenshots;
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(values));
        (int code, string errors) = Start(
            "--settings", settings, "--data", folder["data"], "--offscreen", "--size", "1280x720", "--screenshot", folder["last.png"]);
        // Comparing both values at once makes a failure show the error text together with the exit
        // code.
        Assert.Equal((0, ""), (code, errors));
        Assert.Equal(5, Directory.GetFiles(screenshots, "*.png").Length);
        // The pixels are stored row by row with four bytes each. In a picture of 1280x720, the
        // centre therefore starts at byte (360 * 1280 + 640) * 4 = 1,845,760.
        byte[] pixels = ImageCodec.Decode(File.ReadAllBytes(folder["last.png"]), out int width, out int height);
        Assert.Equal((1280, 720), (width, height));
        // The centre of the screen shows the demo game's island, which is green.
        int centre = (height / 2 * width + width / 2) * 4;
        (byte red, byte green, byte blue) = (pixels[centre], pixels[centre + 1], pixels[centre + 2]);
        Assert.True(green > red && red > blue, $"({red}, {green}, {blue}) isn't green");
        // A complete game leaves this number at 0. The test below stores 1 instead, which makes
        // the same script look for the progress of an earlier game.
        Assert.Contains("\"toured\": 0", File.ReadAllText(folder["data/preferences.json"]));
    }

    /// <summary>If the program kept running, the process that started it would wait forever.</summary>
    [Theory]
    [InlineData("Nowhere", "There is no content file \"Scripts/Nowhere\"")]
    [InlineData("Tour", "progress was lost")]
    public void The_program_exits_with_an_error_if_the_script_that_plays_the_game_fails(string script, string expected)
    {
        using var folder = new TempFolder();
        // The value of demo.script is looked up below "Scripts/", as the expected message for
        // "Nowhere" shows. That case fails because the script doesn't exist, the case "Tour"
        // because the script itself finds an error.
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new Dictionary<string, string>
        {
            ["package"] = DemoGame.Package, ["demo.script"] = script, ["demo.step"] = "0.05",
        }));
        folder.Write("data/preferences.json", """{"integers": {"toured": 1}}"""); // the script then expects the progress of an earlier game
        (int code, string errors) = Start("--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "9999", "--size", "96x54");
        Assert.Equal(1, code);
        Assert.Contains(expected, errors);
    }

    /// <summary>
    /// The test talks with the running program: it reads the log and answers certain lines with a
    /// command. The limit of 120 frames ends the program, and with it the loop, even if no restart
    /// happens.
    /// </summary>
    [Fact]
    public void Developers_can_restart_the_game_from_the_terminal()
    {
        using var folder = new TempFolder();
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new { package = DemoGame.Package, production = false }));
        using Process program = Process.Start(new ProcessStartInfo(PROGRAM,
            ["--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "120", "--size", "96x54"])
            { RedirectStandardInput = true, RedirectStandardOutput = true })!;
        // Counts how often the game has initialised its user data. The first start counts as well,
        // so three means two restarts.
        var states = 0;
        string last = "";
        // ReadLine returns null when the program has closed its output, so the loop needs no other
        // condition to end.
        while (program.StandardOutput.ReadLine() is { } line)
        {
            if (line.StartsWith("[Globals]")) last = line;
            if (line == "InitUserdata finished...") states++;
            else if (line != "will restart !") continue;
            // The game ignores the command until the start screen is open, so the test keeps repeating the command.
            if (states < 3) program.StandardInput.WriteLine("restart");
        }
        program.WaitForExit();
        // A clean exit still has to revoke the global systems after several restarts. The
        // ArchiveSystem must be the last one in the log.
        Assert.Equal((0, true, "[Globals] Revoke Norq.Archive.ArchiveSystem"), (program.ExitCode, states >= 3, last));
    }

    [Fact]
    public void A_restart_loads_content_that_was_packed_meanwhile()
    {
        using var folder = new TempFolder();
        // Packs a release whose only script prints its name. The print statement is outside the
        // returned function, so the line appears as soon as the script is loaded, once for each
        // load.
        void Pack(string release)
        {
            folder.Write("content/package/config", "{}");
            folder.Write("content/scripts/Setup.lua", $"""
                print('{release} release')
                return function(root, screen) screen:Finish(Norq.PreludeContextStatus.SUCCESS) end
                """);
            Packer.Pack(folder["content"], folder.Path, update: true);
        }
        // The first release must exist before the program starts, because the setting "remote"
        // points to the packed folder.
        Pack("first");
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(
            new { package = DemoGame.Package, remote = folder[Packer.REMOTE], production = false }));
        using Process program = Process.Start(new ProcessStartInfo(PROGRAM,
            ["--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "5000", "--size", "96x54"])
            { RedirectStandardInput = true, RedirectStandardOutput = true })!;
        List<string> releases = [];
        // The loop ends after two releases, or earlier if the program ends. In the latter case the
        // list is too short and the comparison below fails.
        while (releases.Count < 2 && program.StandardOutput.ReadLine() is { } line)
        {
            if (!line.EndsWith(" release")) continue;
            releases.Add(line);
            // The new release has to be complete before the command is sent. Otherwise the restart
            // could still find the first one, and the list would contain "first release" twice.
            Pack("second");
            program.StandardInput.WriteLine("restart");
        }
        // After the second release, nothing more is expected from the program, so the test doesn't
        // wait for the rest of the 5000 frames.
        program.Kill();
        Assert.Equal(["first release", "second release"], releases);
    }

    /// <summary>Each copy numbers its own releases, but all copies keep their downloads in the same folder.</summary>
    [Fact]
    public void Each_copy_of_the_program_plays_its_own_content()
    {
        using var folder = new TempFolder();
        // This manifest is in the data folder that both copies share. Its modification time shows
        // whether a run has written it again.
        string manifest = Path.Combine(folder["data/ExternArchiveData"], ArchiveManifest.GetFileName(ArchiveManifest.ARCHIVE_MANIFEST_NAME));
        DateTime Play(string copy)
        {
            // Only the remote folder differs between the copies. The settings file is overwritten
            // for each run, which is possible because Start returns after the program has ended.
            var own = new { package = DemoGame.Package, remote = folder[$"{copy}/{Packer.REMOTE}"] };
            string settings = folder.Write("settings.json", JsonSerializer.Serialize(own));
            Assert.Equal((0, ""), Start("--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "9999", "--size", "96x54"));
            // The script stores the name of its copy, so this shows whose content was really
            // played, not just that some content was.
            Assert.Contains($"\"copy\": \"{copy}\"", File.ReadAllText(folder["data/preferences.json"]));
            return File.GetLastWriteTimeUtc(manifest);
        }
        // Both copies are packed from the same source folder, one after the other. Each one is
        // played at once, so the second finds the downloads of the first in the data folder.
        foreach (string copy in (string[])["first", "second"])
        {
            folder.Write("content/package/config", "{}");
            folder.Write("content/scripts/Setup.lua", $"return function() Engine.Preferences.SetString('copy', '{copy}') Norq.Platform.Quit() end");
            Packer.Pack(folder["content"], folder[copy]);
            Play(copy);
        }
        // The downloads now belong to the second copy, so this run has to replace them. The run
        // after it finds its own files, and the manifest must keep its time.
        DateTime downloaded = Play("first");
        Assert.Equal(downloaded, Play("first")); // nothing is downloaded again
    }

    /// <summary>
    /// On a cloud platform, the program may run before the player gets a device. The stored game server is that of the previous player.
    /// </summary>
    [Fact]
    public void A_Chinese_edition_for_cloud_devices_waits_until_its_device_is_assigned()
    {
        using var folder = new TempFolder();
        folder.Write("content/package/config", "{}");
        // The identifier is stored while the script is being loaded. If the content were started
        // before the device is assigned, the preferences wouldn't contain "device 7".
        folder.Write("content/scripts/Setup.lua", """
            Engine.Preferences.SetString('started on', Norq.Platform.GetDeviceUniverseUniqueIdentifier())
            return function() Norq.Platform.Quit() end
            """);
        Packer.Pack(folder["content"], folder.Path);
        // The first 20 answers contain no identifier, so the program has to keep asking and gets
        // "device 7" with the 21st answer.
        string[] identifiers = [.. Enumerable.Repeat("", 20), "device 7"]; // the program asks for its identifier in each frame
        string answers = folder.Write("answers.json", JsonSerializer.Serialize(
            identifiers.Select(result => new { method = "DeviceInfo.getUniverseUniqueIdentifier", result })));
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(
            new { package = DemoGame.Package, remote = folder[Packer.REMOTE], production = false, FeatureSpecStr = "cloud, cn", answers }));
        // This is the game server of the previous player. It must be stored before the start, so
        // that the check at the end can prove its removal.
        folder.Write("data/preferences.json", """{"texts": {"!SETTINGS_GS_IP_0": "10.0.0.1"}, "integers": {"!SETTINGS_GS_PORT_0": 7000}}""");
        Assert.Equal((0, ""), Start("--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "9999", "--size", "96x54"));
        string preferences = File.ReadAllText(folder["data/preferences.json"]);
        Assert.Contains("\"started on\": \"device 7\"", preferences);
        Assert.DoesNotContain("10.0.0.1", preferences);
    }

    [Theory]
    [InlineData("", 700, 400)]
    [InlineData("--size 96x54", 96, 54)]
    public void The_players_window_size_is_restored_unless_an_option_sets_it(string options, int expectedWidth, int expectedHeight)
    {
        using var folder = new TempFolder();
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new { package = DemoGame.Package }));
        // Without an option, the stored 700x400 must be used. In the second case the same values
        // are stored, but "--size 96x54" has precedence.
        folder.Write("data/preferences.json",
            """{"integers": {"Screen fullscreen mode": 3, "Screen resolution width": 700, "Screen resolution height": 400}}""");
        // Splitting an empty string would give one empty argument, which the program would receive
        // as an option. Removing empty entries avoids this.
        Assert.Equal((0, ""), Start([.. options.Split(' ', StringSplitOptions.RemoveEmptyEntries),
            "--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "3", "--screenshot", folder["last.png"]]));
        // An offscreen run has no window to measure, so the size of its screenshot is checked
        // instead.
        ImageCodec.Decode(File.ReadAllBytes(folder["last.png"]), out int width, out int height);
        Assert.Equal((expectedWidth, expectedHeight), (width, height));
    }

    /// <summary>The player may start the program from any folder, and the program's own folder may be read-only.</summary>
    [Fact]
    public void The_setting_for_saved_data_names_a_folder_in_the_users_data()
    {
        using var folder = new TempFolder();
        // The folder name is relative and the option --data is missing. So the program has to
        // resolve "own" against XDG_DATA_HOME, which the test redirects to its temporary folder.
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new { package = DemoGame.Package, data = "own" }));
        using Process program = Process.Start(new ProcessStartInfo(PROGRAM, ["--settings", settings, "--offscreen", "--frames", "3", "--size", "96x54"])
            { RedirectStandardOutput = true, Environment = { ["XDG_DATA_HOME"] = folder.Path } })!;
        // The output has to be read before waiting: if nobody emptied the pipe, the program could
        // block on a full one and never exit.
        program.StandardOutput.ReadToEnd();
        program.WaitForExit();
        Assert.True(Directory.Exists(folder["own"]));
    }

    /// <summary>
    /// Process.Kill ends a process without giving it a chance to react, so other signals need this
    /// function of the C library. It returns 0 if the signal was sent.
    /// </summary>
    [DllImport("libc", EntryPoint = "kill")]
    static extern int Send(int process, int signal);

    [Theory]
    [InlineData(1)] // SIGHUP: the terminal was closed
    [InlineData(2)] // SIGINT: Ctrl+C
    [InlineData(15)]
    public void A_signal_ends_the_program_cleanly(int signal)
    {
        using var folder = new TempFolder();
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new { package = DemoGame.Package }));
        // The program inherits ignored signals from the process that runs the tests, such as SIGHUP from nohup.
        // The tool "env" makes the program react to them again.
        using Process program = Process.Start(new ProcessStartInfo("env",
            ["--default-signal=HUP,INT", PROGRAM, "--settings", settings, "--data", folder["data"], "--offscreen", "--size", "96x54"])
            { RedirectStandardOutput = true, RedirectStandardError = true })!;
        // The program is started without a limit of frames. If it ignored the signal, the loop
        // below would wait forever, so the program is killed after 60 seconds and the exit code
        // makes the test fail.
        using var timeout = new Timer(_ => program.Kill(), null, 60_000, Timeout.Infinite);
        string last = "";
        while (program.StandardOutput.ReadLine() is { } line)
        {
            if (line != "NetworkSystem destructor called.") last = line; // the garbage collector may log this at any time
            // The signal is sent when the start screen checks the user's consent, so the program
            // is already running its states. The tool "env" replaces itself with the program, so
            // the process identifier is that of the client.
            if (line == "PRELUDE StateCheckUserConsent") Assert.Equal(0, Send(program.Id, signal));
        }
        program.WaitForExit();
        Assert.Equal((0, "[Globals] Revoke Norq.Archive.ArchiveSystem"), (program.ExitCode, last));
        Assert.Contains("Another Ctrl+C ends it immediately.", program.StandardError.ReadToEnd());
    }

    /// <summary>
    /// Simulates a closed terminal: reading fails because the standard input is a folder, and writing because the output is a full disk.
    /// </summary>
    [Fact]
    public void The_program_runs_without_a_terminal()
    {
        using var folder = new TempFolder();
        // In the shell command below, the empty argument becomes $0, so "$@" begins with PROGRAM.
        // Because of exec, the program takes the place of the shell and its exit code is the one
        // that the test sees.
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new { package = DemoGame.Package, production = false }));
        using Process program = Process.Start("sh",
            ["-c", "exec \"$@\" </ >/dev/full 2>&1", "", PROGRAM, "--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "3"]);
        // Nothing can be read from the program here, since its output and its errors both go to
        // the full disk. Only the exit code remains to be checked.
        program.WaitForExit();
        Assert.Equal(0, program.ExitCode);
    }

    /// <summary>
    /// The options are split at spaces, so no value in these cases may contain one.
    /// </summary>
    [Theory]
    [InlineData("--frames 0", "'--frames 0' isn't valid")]
    [InlineData("--size 12", "'--size 12' isn't valid")]
    [InlineData("--screenshot", "'--screenshot' isn't valid")]
    [InlineData("--colour red", "Unknown option '--colour'")]
    [InlineData("--settings missing.json --offscreen", "missing.json")]
    [InlineData("--data /dev/null/x --offscreen", "/dev/null")]
    [InlineData("--data /etc/hostname --offscreen", "a folder, but /etc/hostname is a file.")]
    public void A_wrong_option_is_reported_in_one_sentence(string options, string expected)
    {
        (int code, string errors) = Start(options.Split(' '));
        Assert.Equal(1, code);
        Assert.Contains(expected, errors.Split('\n')[0]);
        // Lines of a .NET stack trace begin like this. The user should get the sentence alone,
        // without the trace of an exception.
        Assert.DoesNotContain("   at ", errors);
    }

    [Fact]
    public void A_wrong_setting_is_reported_in_one_sentence()
    {
        using var folder = new TempFolder();
        // Two dots in a row leave an empty part, which isn't a number. The whole error output is
        // compared, so any additional line would fail the test.
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new { package = DemoGame.Package, version = "1..0" }));
        Assert.Equal((1, "\"1..0\" is not a version: expected numbers separated by dots.\n"),
            Start("--settings", settings, "--data", folder["data"], "--offscreen"));
    }

    [Fact]
    public void A_missing_library_is_reported_by_name()
    {
        using var folder = new TempFolder();
        // The loader searches LD_LIBRARY_PATH before the folders of the system. It therefore finds
        // this empty file, which can't be loaded, even if the real library is installed.
        folder.Write("libEGL.so.1", "");
        string settings = folder.Write("settings.json", JsonSerializer.Serialize(new { package = DemoGame.Package }));
        using Process program = Process.Start(new ProcessStartInfo(PROGRAM,
            ["--settings", settings, "--data", folder["data"], "--offscreen", "--frames", "3", "--size", "96x54"])
            { RedirectStandardError = true, Environment = { ["LD_LIBRARY_PATH"] = folder.Path } })!;
        Assert.StartsWith("OpenGL 4.1 can't be used here (Could not load EGL library)", program.StandardError.ReadToEnd());
        program.WaitForExit();
        Assert.Equal(1, program.ExitCode);
    }

    /// <summary>
    /// Start discards the standard output, so this only demands that the help isn't written to the
    /// standard error.
    /// </summary>
    [Fact]
    public void Asking_for_help_is_not_an_error() => Assert.Equal((0, ""), Start("--help"));

    /// <summary>
    /// Returns after the program has ended and has no time limit. The options must therefore make
    /// the program end on its own: by a number of frames, a script that quits, or an error.
    /// </summary>
    static (int code, string errors) Start(params string[] options)
    {
        using Process program = Process.Start(new ProcessStartInfo(PROGRAM, options) { RedirectStandardError = true, RedirectStandardOutput = true })!;
        program.OutputDataReceived += (_, _) => { };
        // The output is emptied in the background. Otherwise a program with much output could
        // block on the full pipe while the next line waits for the end of its errors.
        program.BeginOutputReadLine();
        string errors = program.StandardError.ReadToEnd();
        program.WaitForExit();
        return (program.ExitCode, errors);
    }
}
