using System;
using SDL;
using static SDL.SDL3;

namespace Engine;

// The display that shows the window, and services of the operating system.
public static unsafe partial class Window
{
    /// <summary>The display's orientation: 1 portrait, 2 flipped portrait, 3 landscape, 4 flipped landscape, 0 if unknown.</summary>
    public static int orientation => SDL_GetCurrentDisplayOrientation(SDL_GetDisplayForWindow(s_window)) switch
    {
        SDL_DisplayOrientation.SDL_ORIENTATION_PORTRAIT => 1,
        SDL_DisplayOrientation.SDL_ORIENTATION_PORTRAIT_FLIPPED => 2,
        SDL_DisplayOrientation.SDL_ORIENTATION_LANDSCAPE => 3,
        SDL_DisplayOrientation.SDL_ORIENTATION_LANDSCAPE_FLIPPED => 4,
        _ => 0,
    };

    /// <summary>All full-screen sizes of the display in pixels. Sizes with several refresh rates appear several times.</summary>
    public static Vector2Int[] GetResolutions()
    {
        int count;
        SDL_DisplayMode** modes = SDL_GetFullscreenDisplayModes(SDL_GetDisplayForWindow(s_window), &count);
        if (modes == null) return [];
        var sizes = new Vector2Int[count];
        for (int i = 0; i < count; i++)
        {
            float density = modes[i]->pixel_density;
            sizes[i] = new Vector2Int(Numbers.ToInt32(modes[i]->w * density), Numbers.ToInt32(modes[i]->h * density));
        }
        SDL_free(modes);
        return sizes;
    }

    /// <summary>
    /// Opens a web page in the player's browser.
    /// Refuses everything but web addresses, because the system would also open files or run programs.
    /// </summary>
    public static bool OpenPage(string address) =>
        Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) && uri.Scheme is "http" or "https"
        && !isOffscreen && SDL_OpenURL(uri.AbsoluteUri);

    /// <summary>The language and country that the player has chosen in the system, such as "zh_TW"; empty if unknown.</summary>
    public static string systemLocale
    {
        get
        {
            SDL_Locale** locales = SDL_GetPreferredLocales(null);
            if (locales == null) return "";
            string name = locales[0] == null ? "" : $"{PtrToStringUTF8(locales[0]->language)}_{PtrToStringUTF8(locales[0]->country)}";
            SDL_free(locales);
            return name;
        }
    }

    /// <summary>Whether the screen stays on while there is no input.</summary>
    public static bool staysAwake
    {
        get => !SDL_ScreenSaverEnabled();
        set => _ = value ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
    }

    /// <summary>Ends the program after this frame, as when the player closes the window.</summary>
    public static void Leave() => isClosing = true;
}
