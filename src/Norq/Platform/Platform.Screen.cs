using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Norq.PlatformServices;

namespace Norq;

// The machine and its screen, as the engine knows them.
public partial class Platform
{
    /// <summary>
    /// Full-screen modes from here on have a window: 0 and 1 fill the screen, 2 is a large window, 3 one of the size asked for.
    /// </summary>
    const int MAXIMIZED_WINDOW = 2;

    const string SCREEN_MODE = "Screen fullscreen mode";
    const string SCREEN_WIDTH = "Screen resolution width", SCREEN_HEIGHT = "Screen resolution height";

    public static void Quit() => Window.Leave();

    /// <summary>Scripts and servers name the address, so only web pages open.</summary>
    public static void OpenURL(string? url)
    {
        if (Window.OpenPage(url ?? "")) return;
        string problem = $"\"{url}\" can't be opened";
        Log.Warning("Platform", problem);
        Instance?._ui.ShowToast(problem, eToastMessageLength.LONG); // the player pressed something and waits
    }

    public static string GetDeviceVersion() => SystemInfo.deviceModel;
    public static string GetOperatingSystem() => RuntimeInformation.OSDescription;
    /// <summary>In MB. The setting "memory" stands in for another device.</summary>
    public static int GetMemorySize() => int.TryParse(Settings.Get("memory"), out int size) ? size : SystemInfo.systemMemorySize;
    /// <summary>Where the player may pay for what is downloaded. A desktop doesn't know, so it is a setting.</summary>
    public static bool IsOnMobileNetwork() => Settings.Get("mobileNetwork") == "true";
    public static bool SupportsRenderTextureFormat(int format) => Enum.IsDefined((RenderTextureFormat)format);

    public static Vector2 GetScreenSize() => new(Window.width, Window.height);
    public static Rect GetScreenSafeArea() => Window.safeArea;
    /// <summary>Dots in what was an inch on the first phones; at least 1.</summary>
    public static float GetDevicePixelRatio() => Math.Max(1, Window.displayScale * 96 / 160);

    public static Vector2[] GetAvaliableScreenSize() => DistinctSizes(Window.GetResolutions());

    /// <summary>The largest area first. Sizes that differ in their refresh rate only are one.</summary>
    internal static Vector2[] DistinctSizes(Vector2Int[] resolutions)
    {
        var sizes = new List<Vector2>();
        foreach (Vector2Int size in resolutions)
        {
            var known = new Vector2(size.x, size.y);
            if (sizes.Contains(known)) continue;
            int place = sizes.Count;
            while (place > 0 && sizes[place - 1].x * sizes[place - 1].y < known.x * known.y) place--;
            sizes.Insert(place, known);
        }
        return [.. sizes];
    }

    /// <summary>Remembered for the next start. A size that this machine can't have becomes the nearest one.</summary>
    public static void SetScreenSize(int width, int height, int mode)
    {
        if (width == 0 || height == 0) return;
        Vector2Int largest = Window.largestSize;
        width = Math.Clamp(width, 1, largest.x);
        height = Math.Clamp(height, 1, largest.y);
        Window.fullScreen = mode < MAXIMIZED_WINDOW;
        Window.SetSize(Numbers.ToInt32(width / Window.pixelDensity), Numbers.ToInt32(height / Window.pixelDensity));
        Preferences.SetInt(SCREEN_MODE, mode);
        Preferences.SetInt(SCREEN_WIDTH, width);
        Preferences.SetInt(SCREEN_HEIGHT, height);
        Preferences.Save();
    }

    /// <summary>What was set in an earlier run, if anything was.</summary>
    public static void RestoreScreenSize() =>
        SetScreenSize(Preferences.GetInt(SCREEN_WIDTH), Preferences.GetInt(SCREEN_HEIGHT), Preferences.GetInt(SCREEN_MODE));
}
