using System;
using System.Globalization;
using System.IO;
using System.Runtime.InteropServices;
using Engine;
using Norq;
using Norq.Client;
using Norq.Lua;
using Norq.PlatformServices;

try
{
    Options options = Options.Parse(args);
    if (options.help)
    {
        Console.WriteLine(Options.USAGE);
        return 0;
    }
    if (options.settings != null) Settings.Load(options.settings);
    if (options.data != null) Settings.Set("data", Path.GetFullPath(options.data));
    Phone.Install();
    if (File.Exists(Platform.persistentDataPath))
        throw new FormatException($"The game keeps its files in a folder, but {Platform.persistentDataPath} is a file.");
    // The game needs this folder, so an error ends the program.
    Directory.CreateDirectory(Platform.persistentDataPath);
    Preferences.Open(Path.Combine(Platform.persistentDataPath, "preferences.json"));

    using PosixSignalRegistration interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, Leave);
    using PosixSignalRegistration ended = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Leave);
    using PosixSignalRegistration closed = PosixSignalRegistration.Create(PosixSignal.SIGHUP, Leave);
    using LocalServers? servers = LocalServers.Start();
    Loop.Start("Norq", options.width, options.height, options.offscreen);
    Input.mouseIsTouch = true; // the game was made for phones, which have no mouse
    if (!options.hasSize) Platform.RestoreScreenSize();
    ScriptApi.Install();
    Setup.Open(Path.Combine(ApplicationPackage.Folder, ApplicationPackage.RESOURCES));
    if (!Envs.IsProduction) DebugConsole.Listen();
    Loop.Run(options.frames, Step());
    if (options.screenshot != null) Screenshot.Write(options.screenshot);
    return Loop.Stop() ? Environment.ExitCode : 1;
}
catch (Exception error) when (Cause(error)
    is DeviceException or DllNotFoundException or FormatException or IOException or InvalidDataException or UnauthorizedAccessException)
{
    // The messages of these exceptions tell the user what is wrong with the machine, an option or a file.
    Log.Error("", Cause(error).Message);
    // On Windows, the program has no terminal, so players would only see this message if they redirected it.
    if (OperatingSystem.IsWindows() && Console.OpenStandardError() == Stream.Null) MessageBoxW(0, Cause(error).Message, "Norq", icon: 0x10);
    return 1;
}

// Returns the seconds of game time per frame from the setting "demo.step"; 0 for real time.
// With a fixed step, a demo can run faster than real time.
static float Step()
{
    string text = Settings.Get("demo.step", "0");
    bool isStep = float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out float step) && step is >= 0 and <= 1;
    return isStep ? step : throw new FormatException($"The setting \"demo.step\" must be a number of seconds from 0 to 1, not \"{text}\".");
}

// Ends the game like the window's close button, so that the player's settings are saved.
// A second signal ends it immediately, except SIGHUP, which a closing terminal sends twice.
static void Leave(PosixSignalContext signal)
{
    signal.Cancel = !Window.isClosing || signal.Signal == PosixSignal.SIGHUP;
    if (!Window.isClosing) Log.Error("", "The game ends after this frame. Another Ctrl+C ends it immediately.");
    Window.Leave();
}

// Unwraps an exception that was thrown in a static initializer, for example because of an invalid setting.
static Exception Cause(Exception error) => error is TypeInitializationException { InnerException: { } cause } ? cause : error;

[DllImport("user32", CharSet = CharSet.Unicode)]
static extern int MessageBoxW(nint window, string text, string title, uint icon);
