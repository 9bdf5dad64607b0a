using System.Runtime.InteropServices;
using Engine;
using SDL;

/// <summary>
/// Simulates a player's mouse, fingers and keyboard. The input arrives as window events in the next frame.
/// Positions are in pixels from the lower left corner.
/// </summary>
public static unsafe class TestInput
{
    public static void MoveMouse(float x, float y) => Push(new SDL_Event
    {
        motion = new SDL_MouseMotionEvent { type = SDL_EventType.SDL_EVENT_MOUSE_MOTION, x = Left(x), y = Top(y) },
    });

    /// <param name="button">0 left, 1 right, 2 middle.</param>
    public static void Mouse(bool down, float x, float y, int button = 0) => Push(new SDL_Event
    {
        button = new SDL_MouseButtonEvent
        {
            type = down ? SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP,
            button = (byte)(button == 0 ? 1 : button == 1 ? 3 : 2), down = down, x = Left(x), y = Top(y),
        },
    });

    /// <summary>Drags the mouse along a path with the left button pressed, one point per frame.</summary>
    public static void Drag(params (float x, float y)[] path)
    {
        Mouse(true, path[0].x, path[0].y);
        TestEngine.Frame();
        foreach ((float x, float y) in path[1..])
        {
            MoveMouse(x, y);
            TestEngine.Frame();
        }
        Mouse(false, path[^1].x, path[^1].y);
        TestEngine.Frame();
    }

    public static void Click(float x, float y)
    {
        MoveMouse(x, y);
        TestEngine.Frame();
        Drag((x, y));
    }

    public static void Scroll(float x, float y) => Push(new SDL_Event
    {
        wheel = new SDL_MouseWheelEvent { type = SDL_EventType.SDL_EVENT_MOUSE_WHEEL, x = x, y = y },
    });

    public static void Finger(int finger, TouchPhase phase, float x, float y) => Push(new SDL_Event
    {
        tfinger = new SDL_TouchFingerEvent
        {
            type = phase switch
            {
                TouchPhase.Began => SDL_EventType.SDL_EVENT_FINGER_DOWN,
                TouchPhase.Ended => SDL_EventType.SDL_EVENT_FINGER_UP,
                TouchPhase.Canceled => SDL_EventType.SDL_EVENT_FINGER_CANCELED,
                _ => SDL_EventType.SDL_EVENT_FINGER_MOTION,
            },
            fingerID = (SDL_FingerID)(finger + 100), x = x / Window.width, y = 1 - y / Window.height,
        },
    });

    public static void Key(bool down, SDL_Scancode scancode, SDL_Keycode key) => Push(new SDL_Event
    {
        key = new SDL_KeyboardEvent
        {
            type = down ? SDL_EventType.SDL_EVENT_KEY_DOWN : SDL_EventType.SDL_EVENT_KEY_UP,
            scancode = scancode, key = key, down = down,
        },
    });

    /// <summary>Types a text, like a keyboard or an input method.</summary>
    public static void Type(string text)
    {
        // These few bytes are never freed, because it isn't known here when the event's receiver has read them.
        byte* bytes = (byte*)Marshal.StringToCoTaskMemUTF8(text);
        Push(new SDL_Event { text = new SDL_TextInputEvent { type = SDL_EventType.SDL_EVENT_TEXT_INPUT, text = bytes } });
    }

    /// <summary>Sets the text that an input method is composing, before it is typed.</summary>
    public static void Compose(string text)
    {
        byte* bytes = (byte*)Marshal.StringToCoTaskMemUTF8(text);
        Push(new SDL_Event { edit = new SDL_TextEditingEvent { type = SDL_EventType.SDL_EVENT_TEXT_EDITING, text = bytes } });
    }

    public static void Minimize(bool isMinimized) =>
        Push(isMinimized ? SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED : SDL_EventType.SDL_EVENT_WINDOW_RESTORED);

    public static void Focus(bool hasFocus) =>
        Push(hasFocus ? SDL_EventType.SDL_EVENT_WINDOW_FOCUS_GAINED : SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST);

    static void Push(SDL_EventType window) => Push(new SDL_Event { window = new SDL_WindowEvent { type = window } });

    static float Left(float x) => x / Window.pixelDensity;
    static float Top(float y) => (Window.height - y) / Window.pixelDensity;
    static void Push(SDL_Event e) => SDL3.SDL_PushEvent(&e);
}
