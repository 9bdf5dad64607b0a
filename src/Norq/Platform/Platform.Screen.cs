using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Norq.PlatformServices;

namespace Norq;

// The machine and its screen.
public partial class Platform
{
    /// <summary>The first screen mode that shows the game in a window. The lower modes, 0 and 1, are full-screen.</summary>
    const int FIRST_WINDOWED_MODE = 2;

    const string SCREEN_MODE = "Screen fullscreen mode";
    const string SCREEN_WIDTH = "Screen resolution width", SCREEN_HEIGHT = "Screen resolution height";

    public static void Quit() => Window.Leave();

    /// <summary>
    /// Opens a web page in the browser. Rejects anything but web pages, because the address comes from scripts and servers.
    /// </summary>
    public static void OpenURL(string? url)
    {
        if (Window.OpenPage(url ?? "")) return;
        string problem = $"\"{url}\" can't be opened";
        Log.Warning("Platform", problem);
        Instance?._ui.ShowToast(problem, eToastMessageLength.LONG); // the player probably pressed a button and expects a reaction
    }

    public static string GetDeviceVersion() => SystemInfo.deviceModel;
    public static string GetOperatingSystem() => RuntimeInformation.OSDescription;
    /// <summary>In MB. The setting "memory" replaces the actual size, to simulate another device.</summary>
    public static int GetMemorySize() => int.TryParse(Settings.Get("memory"), out int size) ? size : SystemInfo.systemMemorySize;
    /// <summary>Whether the player may have to pay for downloaded data. A desktop can't tell, so this is a setting.</summary>
    public static bool IsOnMobileNetwork() => Settings.Get("mobileNetwork") == "true";
    public static bool SupportsRenderTextureFormat(int format) => Enum.IsDefined((RenderTextureFormat)format);

    public static Vector2 GetScreenSize() => new(Window.width, Window.height);
    public static Rect GetScreenSafeArea() => Window.safeArea;
    /// <summary>The screen's pixel density relative to 160 dpi; at least 1.</summary>
    public static float GetDevicePixelRatio() => Math.Max(1, Window.displayScale * 96 / 160);

    public static Vector2[] GetAvaliableScreenSize() => DistinctSizes(Window.GetResolutions());

    /// <summary>Sorted by area, largest first. Resolutions that differ only in their refresh rate are listed once.</summary>
    internal static Vector2[] DistinctSizes(Vector2Int[] resolutions)
    {
        var sizes = new List<Vector2>();
        foreach (Vector2Int size in resolutions)
        {
            var known = new Vector2(size.x, size.y);
            if (sizes.Contains(known)) continue;
            int index = sizes.Count;
            while (index > 0 && sizes[index - 1].x * sizes[index - 1].y < known.x * known.y) index--;
            sizes.Insert(index, known);
        }
        return [.. sizes];
    }

    /// <summary>Applies the size in pixels, limited to the largest that this machine supports, and saves it for the next start.</summary>
    public static void SetScreenSize(int width, int height, int mode)
    {
        if (width == 0 || height == 0) return;
        Vector2Int largest = Window.largestSize;
        width = Math.Clamp(width, 1, largest.x);
        height = Math.Clamp(height, 1, largest.y);
        Window.fullScreen = mode < FIRST_WINDOWED_MODE;
        Window.SetSize(Numbers.ToInt32(width / Window.pixelDensity), Numbers.ToInt32(height / Window.pixelDensity));
        Preferences.SetInt(SCREEN_MODE, mode);
        Preferences.SetInt(SCREEN_WIDTH, width);
        Preferences.SetInt(SCREEN_HEIGHT, height);
        Preferences.Save();
    }

    /// <summary>Applies the size that was set in an earlier run, if any.</summary>
    public static void RestoreScreenSize() =>
        SetScreenSize(Preferences.GetInt(SCREEN_WIDTH), Preferences.GetInt(SCREEN_HEIGHT), Preferences.GetInt(SCREEN_MODE));
}
