using System;
using SDL;
using static SDL.SDL3;

namespace Engine;

/// <summary>The program's window; invisible when drawing offscreen. Opening it also opens the <see cref="GraphicsDevice"/>.</summary>
public static unsafe partial class Window
{
    /// <summary>
    /// Smallest size to which the player can resize the window, unless it was opened smaller. In points or pixels, depending on the system.
    /// </summary>
    const int MIN_WIDTH = 640, MIN_HEIGHT = 360;

    static SDL_Window* s_window;
    static SDL_GLContextState* s_context;

    public static bool isOpen => s_window != null;
    public static bool isOffscreen { get; private set; }
    /// <summary>Whether the program should end, usually because the player closed the window.</summary>
    public static bool isClosing { get; private set; }
    public static bool hasFocus { get; private set; }
    public static bool isMinimized { get; private set; }

    /// <summary>In pixels. The size given to <see cref="Open"/> is in points, which can be larger.</summary>
    public static int width { get; private set; }
    public static int height { get; private set; }
    public static float pixelDensity { get; private set; } = 1;
    /// <summary>Recommended scale for texts and controls with sizes in pixels; 1 on a standard display.</summary>
    public static float displayScale { get; private set; } = 1;

    /// <param name="offscreen">Whether to draw without a display.</param>
    public static void Open(string title, int width, int height, bool offscreen = false)
    {
        if (isOpen) throw new InvalidOperationException("The window is already open");
        isOffscreen = offscreen;
        isClosing = false;
        // Disables SDL's own mouse events for touches, because the first finger already acts as the mouse, see Input.
        SDL_SetHint("SDL_TOUCH_MOUSE_EVENTS", "0");
        SDL_SetHint("SDL_IME_IMPLEMENTED_UI", "composition"); // input fields show the composed text, the system shows the suggestions
        // Windows lacks what this driver needs, but can draw to a window that is never shown.
        if (offscreen && !OperatingSystem.IsWindows()) SDL_SetHint("SDL_VIDEO_DRIVER", "offscreen");
        if (!SDL_Init(SDL_InitFlags.SDL_INIT_VIDEO)) throw CreateError();
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 4);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 1);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GLContextFlag flags = SDL_GLContextFlag.SDL_GL_CONTEXT_FORWARD_COMPATIBLE_FLAG;
#if DEBUG
        flags |= SDL_GLContextFlag.SDL_GL_CONTEXT_DEBUG_FLAG;
#endif
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_FLAGS, (int)flags);
        s_window = SDL_CreateWindow(title, width, height, SDL_WindowFlags.SDL_WINDOW_HIDDEN
            | SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_RESIZABLE | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY);
        if (s_window != null) s_context = SDL_GL_CreateContext(s_window);
        if (s_context == null)
        {
            DeviceException error = CreateError();
            Quit();
            throw error;
        }
        if (!offscreen)
        {
            SDL_SetWindowMinimumSize(s_window, Math.Min(width, MIN_WIDTH), Math.Min(height, MIN_HEIGHT));
            Enlarge(width, height);
            SDL_ShowWindow(s_window);
        }
        SDL_GL_MakeCurrent(s_window, s_context);
        vSync = !offscreen;
        hasFocus = true;
        try
        {
            GraphicsDevice.Open(name => SDL_GL_GetProcAddress(name));
            Measure();
            GraphicsDevice.Resize(Window.width, Window.height);
        }
        catch
        {
            Quit();
            throw;
        }
    }

    /// <summary>Returns false if objects on the graphics card were never disposed; the log names them.</summary>
    public static bool Close()
    {
        GraphicsDevice.Close();
        bool clean = !GpuResource.ReportLeaks();
        Quit();
        return clean;
    }

    public static bool vSync
    {
        get;
        set
        {
            field = value;
            SDL_GL_SetSwapInterval(value ? 1 : 0);
        }
    }

    public static bool fullScreen
    {
        get => (SDL_GetWindowFlags(s_window) & SDL_WindowFlags.SDL_WINDOW_FULLSCREEN) != 0;
        set => SDL_SetWindowFullscreen(s_window, value);
    }

    /// <summary>In pixels divided by <see cref="pixelDensity"/>. Takes effect in the next frame at the earliest.</summary>
    public static void SetSize(int width, int height)
    {
        SDL_SyncWindow(s_window); // waits, because the window may still be leaving full-screen mode
        // A maximised window would ignore the new size, so it is restored to its normal size first.
        if ((SDL_GetWindowFlags(s_window) & SDL_WindowFlags.SDL_WINDOW_MAXIMIZED) != 0) SDL_RestoreWindow(s_window);
        SDL_SetWindowSize(s_window, width, height);
        Center();
    }

    /// <summary>Largest size that the graphics card can draw and the display can show, in pixels.</summary>
    public static Vector2Int largestSize
    {
        get
        {
            int limit = GraphicsDevice.maxTextureSize;
            SDL_Rect screen;
            if (isOffscreen || !SDL_GetDisplayBounds(SDL_GetDisplayForWindow(s_window), &screen)) return new Vector2Int(limit, limit);
            return new Vector2Int(Math.Min(Numbers.ToInt32(screen.w * pixelDensity), limit),
                Math.Min(Numbers.ToInt32(screen.h * pixelDensity), limit));
        }
    }

    public static string clipboard
    {
        get => SDL_GetClipboardText() ?? "";
        set => SDL_SetClipboardText(value);
    }

    /// <summary>The area that isn't covered by notches or rounded corners, in pixels from the lower left corner.</summary>
    public static Rect safeArea
    {
        get
        {
            SDL_Rect area;
            if (!SDL_GetWindowSafeArea(s_window, &area)) return new Rect(0, 0, width, height);
            return new Rect(area.x * pixelDensity, height - (area.y + area.h) * pixelDensity, area.w * pixelDensity, area.h * pixelDensity);
        }
    }

    /// <summary>Starts to accept typed text. An input method shows its suggestions beside the area, which is in pixels.</summary>
    public static void StartText(Rect area)
    {
        var rect = new SDL_Rect
        {
            x = Numbers.ToInt32(area.x / pixelDensity), y = Numbers.ToInt32((height - area.yMax) / pixelDensity),
            w = Numbers.ToInt32(area.width / pixelDensity), h = Numbers.ToInt32(area.height / pixelDensity),
        };
        SDL_SetTextInputArea(s_window, &rect, 0);
        SDL_StartTextInput(s_window);
    }

    public static void StopText()
    {
        SDL_StopTextInput(s_window);
        Input.OnComposition(""); // there may be no event when the composition ends
    }

    /// <summary>Whether the system shows an on-screen keyboard.</summary>
    public static bool isKeyboardShown => SDL_ScreenKeyboardShown(s_window);

    /// <summary>
    /// Processes the events since the last frame, up to the first one that must wait for the next frame, see
    /// <see cref="Input.FitsIntoFrame"/>.
    /// </summary>
    internal static void ReadEvents()
    {
        Input.Begin();
        SDL_PumpEvents();
        SDL_Event e;
        while (NextEvent(&e, SDL_EventAction.SDL_PEEKEVENT) && Input.FitsIntoFrame(e) && NextEvent(&e, SDL_EventAction.SDL_GETEVENT))
            switch (e.Type)
            {
                case SDL_EventType.SDL_EVENT_QUIT:
                case SDL_EventType.SDL_EVENT_WINDOW_CLOSE_REQUESTED: isClosing = true; break;
                case SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED:
                    isMinimized = true;
                    Input.OnMouseLost();
                    break;
                case SDL_EventType.SDL_EVENT_WINDOW_RESTORED:
                case SDL_EventType.SDL_EVENT_WINDOW_MAXIMIZED: isMinimized = false; break;
                case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_GAINED: hasFocus = true; break;
                case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST:
                    hasFocus = false;
                    Input.OnMouseLost();
                    break;
                case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
                case SDL_EventType.SDL_EVENT_WINDOW_DISPLAY_SCALE_CHANGED: Resize(); break;
                case SDL_EventType.SDL_EVENT_KEY_DOWN:
                case SDL_EventType.SDL_EVENT_KEY_UP: Input.OnKey(e.key); break;
                case SDL_EventType.SDL_EVENT_TEXT_INPUT: Input.OnText(e.text.GetText() ?? ""); break;
                case SDL_EventType.SDL_EVENT_TEXT_EDITING: Input.OnComposition(e.edit.GetText() ?? ""); break;
                case SDL_EventType.SDL_EVENT_MOUSE_MOTION: Input.OnMouse(ToPixels(e.motion.x, e.motion.y)); break;
                case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN:
                case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP:
                    Input.OnMouse(ToPixels(e.button.x, e.button.y));
                    Input.OnMouseButton(e.button.Button, e.button.down);
                    break;
                case SDL_EventType.SDL_EVENT_MOUSE_WHEEL: Input.OnWheel(new Vector2(e.wheel.x, e.wheel.y)); break;
                case SDL_EventType.SDL_EVENT_FINGER_DOWN:
                case SDL_EventType.SDL_EVENT_FINGER_MOTION:
                case SDL_EventType.SDL_EVENT_FINGER_UP:
                case SDL_EventType.SDL_EVENT_FINGER_CANCELED:
                    Input.OnFinger(e.tfinger.fingerID, new Vector2(e.tfinger.x * width, (1 - e.tfinger.y) * height), e.Type);
                    break;
            }
        Input.Complete();
    }

    static bool NextEvent(SDL_Event* e, SDL_EventAction action) =>
        SDL_PeepEvents(e, 1, action, (uint)SDL_EventType.SDL_EVENT_FIRST, (uint)SDL_EventType.SDL_EVENT_LAST) > 0;

    /// <summary>Shows the drawn frame.</summary>
    internal static void Show()
    {
        if (isOffscreen || isMinimized) return;
        GraphicsDevice.CopyToWindow();
        SDL_GL_SwapWindow(s_window);
    }

    static Vector2 ToPixels(float x, float y) => new(x * pixelDensity, height - y * pixelDensity);

    static void Resize()
    {
        int w = width;
        int h = height;
        Measure();
        if (w != width || h != height) GraphicsDevice.Resize(width, height);
    }

    /// <summary>
    /// Enlarges the window by the display's scale on systems that measure windows in pixels instead of points. There, it would otherwise be
    /// too small on a high-density display.
    /// </summary>
    static void Enlarge(int width, int height)
    {
        float scale = SDL_GetWindowDisplayScale(s_window) / SDL_GetWindowPixelDensity(s_window);
        if (scale <= 1 || GetSpace() is not { w: > 0 } space) return;
        SDL_SetWindowSize(s_window, Math.Min((int)(width * scale), space.w), Math.Min((int)(height * scale), space.h));
        Center();
    }

    /// <summary>Centres the window after its size was changed. Windows would leave a part of it outside the screen.</summary>
    static void Center()
    {
        if (!OperatingSystem.IsWindows() || fullScreen) return;
        SDL_Rect space = GetSpace();
        int w, h;
        SDL_GetWindowSize(s_window, &w, &h);
        SDL_SetWindowPosition(s_window, space.x + Math.Max(space.w - w, 0) / 2, space.y + Math.Max(space.h - h, 0) / 2);
    }

    /// <summary>The part of the display that the window can use, without the window's frame; empty if unknown.</summary>
    static SDL_Rect GetSpace()
    {
        SDL_Rect usable;
        int top, left, bottom, right;
        if (!SDL_GetDisplayUsableBounds(SDL_GetDisplayForWindow(s_window), &usable)) return default;
        SDL_GetWindowBordersSize(s_window, &top, &left, &bottom, &right);
        return new SDL_Rect { x = usable.x + left, y = usable.y + top, w = usable.w - left - right, h = usable.h - top - bottom };
    }

    static void Measure()
    {
        int w, h;
        SDL_GetWindowSizeInPixels(s_window, &w, &h);
        width = Math.Clamp(w, 1, GraphicsDevice.maxTextureSize); // a window across several displays can be too large
        height = Math.Clamp(h, 1, GraphicsDevice.maxTextureSize);
        pixelDensity = SDL_GetWindowPixelDensity(s_window) is > 0 and var density ? density : 1;
        displayScale = SDL_GetWindowDisplayScale(s_window) is > 0 and var scale ? scale : 1;
    }

    static void Quit()
    {
        if (s_context != null) SDL_GL_DestroyContext(s_context);
        if (s_window != null) SDL_DestroyWindow(s_window);
        s_context = null;
        s_window = null;
        SDL_Quit();
    }

    /// <summary>Creates an error that says what to install or do, based on SDL's message.</summary>
    static DeviceException CreateError()
    {
        string reason = SDL_GetError() ?? "";
        if (reason.Contains("GL"))
            return new DeviceException($"OpenGL 4.1 can't be used here ({reason}): "
                + "update the graphics driver, or on Debian install 'libgl1' and 'libegl1'.");
        return new DeviceException(isOffscreen
            ? $"Drawing without a display doesn't work here ({reason}): install 'libegl1'."
            : $"There is no display to open a window on ({reason}): use --offscreen to draw without one.");
    }
}
