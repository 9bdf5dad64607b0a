using System;
using SDL;
using static SDL.SDL3;

namespace Engine;

// The screen that the window stands on, and what the system does for a program.
public static unsafe partial class Window
{
    /// <summary>How the device is held: 1 upright, 2 upside down, 3 and 4 on its left and right side, 0 where nobody knows.</summary>
    public static int orientation => SDL_GetCurrentDisplayOrientation(SDL_GetDisplayForWindow(s_window)) switch
    {
        SDL_DisplayOrientation.SDL_ORIENTATION_PORTRAIT => 1,
        SDL_DisplayOrientation.SDL_ORIENTATION_PORTRAIT_FLIPPED => 2,
        SDL_DisplayOrientation.SDL_ORIENTATION_LANDSCAPE => 3,
        SDL_DisplayOrientation.SDL_ORIENTATION_LANDSCAPE_FLIPPED => 4,
        _ => 0,
    };

    /// <summary>All sizes in pixels that the screen can show, one for each refresh rate.</summary>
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
    /// Shows a page in the player's browser.
    /// Anything but a web address is refused: the system would open or run it as well.
    /// </summary>
    public static bool OpenPage(string address) =>
        Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) && uri.Scheme is "http" or "https"
        && !isOffscreen && SDL_OpenURL(uri.AbsoluteUri);

    /// <summary>Keeps the screen on although nobody touches anything.</summary>
    public static bool staysAwake
    {
        get => !SDL_ScreenSaverEnabled();
        set => _ = value ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
    }

    /// <summary>Ends the program after this frame, as when the player closes the window.</summary>
    public static void Leave() => isClosing = true;
}
