using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// What the player did since the last frame. It changes only between frames.
/// Positions are pixels from the lower left corner.
/// </summary>
public static partial class Input
{
    static readonly bool[] s_keys = new bool[Keys.COUNT], s_keysDown = new bool[Keys.COUNT], s_keysUp = new bool[Keys.COUNT];
    static readonly bool[] s_buttons = new bool[BUTTONS], s_buttonsDown = new bool[BUTTONS], s_buttonsUp = new bool[BUTTONS];
    static readonly List<Touch> s_touches = [];
    static readonly List<Pointer> s_pointers = [];

    public static bool GetKey(KeyCode key) => Has(s_keys, (int)key);
    public static bool GetKeyDown(KeyCode key) => Has(s_keysDown, (int)key);
    public static bool GetKeyUp(KeyCode key) => Has(s_keysUp, (int)key);
    public static bool GetKey(string name) => GetKey(Keys.Named(name));
    public static bool GetKeyDown(string name) => GetKeyDown(Keys.Named(name));
    public static bool GetKeyUp(string name) => GetKeyUp(Keys.Named(name));
    /// <summary>A mouse button counts too.</summary>
    public static bool anyKeyDown { get; private set; }

    /// <summary>Left, right, middle, and two at the side. The first finger on the screen is the left one.</summary>
    public static bool GetMouseButton(int button) => Has(s_buttons, button);
    public static bool GetMouseButtonDown(int button) => Has(s_buttonsDown, button);
    public static bool GetMouseButtonUp(int button) => Has(s_buttonsUp, button);
    public static Vector3 mousePosition { get; private set; }
    /// <summary>Steps of the wheel: up and right are positive.</summary>
    public static Vector2 wheelTurn { get; private set; }

    public static int touchCount => s_touches.Count;
    public static Touch GetTouch(int index) => (uint)index < (uint)s_touches.Count
        ? s_touches[index]
        : throw new ArgumentOutOfRangeException(nameof(index), $"There is no touch {index}: {s_touches.Count} in this frame");

    /// <summary>Lets the pressed left mouse button count as a touch, for games made for the hand.</summary>
    public static bool mouseIsTouch { get; set; }
    /// <summary>The id of that touch, or <see cref="Pointer.MOUSE"/> while there is none.</summary>
    public static int mouseTouchId { get; private set; } = Pointer.MOUSE;
    /// <summary>The finger that is the mouse since it was used last, or <see cref="Pointer.MOUSE"/>.</summary>
    internal static int mouseFingerId => s_fingerWasLast ? 0 : Pointer.MOUSE;

    /// <summary>The mouse, unless a finger was used last, and all fingers.</summary>
    public static ReadOnlySpan<Pointer> pointers => CollectionsMarshal.AsSpan(s_pointers);

    /// <summary>What was typed, while the window takes text.</summary>
    public static string inputString { get; private set; } = "";
    /// <summary>Text that an input method still composes; it isn't typed yet.</summary>
    public static string compositionString { get; private set; } = "";

    /// <summary>What the keyboard did in this frame, in its order.</summary>
    internal static ReadOnlySpan<KeyStroke> strokes => CollectionsMarshal.AsSpan(s_strokes);

    internal static bool isShiftHeld => GetKey(KeyCode.LeftShift) || GetKey(KeyCode.RightShift);
    /// <summary>Not with the right Alt: AltGr types letters, and Windows tells of it as of that key with Ctrl.</summary>
    internal static bool isCommandHeld => !GetKey(KeyCode.RightAlt)
        && (GetKey(KeyCode.LeftControl) || GetKey(KeyCode.RightControl) || GetKey(KeyCode.LeftCommand) || GetKey(KeyCode.RightCommand));

    static bool Has(bool[] set, int index) => (uint)index < (uint)set.Length && set[index];
}
