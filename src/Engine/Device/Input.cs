using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The player's input since the last frame. New input is only added at the start of a frame.
/// Positions are in pixels from the lower left corner.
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
    /// <summary>Whether a key or a mouse button was pressed in this frame.</summary>
    public static bool anyKeyDown { get; private set; }

    /// <summary>
    /// Buttons are 0 left, 1 right, 2 middle, 3 and 4 at the side. The finger with the id 0 acts as the left button.
    /// </summary>
    public static bool GetMouseButton(int button) => Has(s_buttons, button);
    public static bool GetMouseButtonDown(int button) => Has(s_buttonsDown, button);
    public static bool GetMouseButtonUp(int button) => Has(s_buttonsUp, button);
    public static Vector3 mousePosition { get; private set; }
    /// <summary>Steps of the mouse wheel; up and right are positive.</summary>
    public static Vector2 wheelTurn { get; private set; }

    public static int touchCount => s_touches.Count;
    public static Touch GetTouch(int index) => (uint)index < (uint)s_touches.Count
        ? s_touches[index]
        : throw new ArgumentOutOfRangeException(nameof(index), $"There is no touch {index}: this frame has {s_touches.Count}");

    /// <summary>Whether the pressed left mouse button counts as a touch, for games that are made for touch screens.</summary>
    public static bool mouseIsTouch { get; set; }
    /// <summary>
    /// The id of the touch that the mouse creates, see <see cref="mouseIsTouch"/>; <see cref="Pointer.MOUSE"/> if there is none.
    /// </summary>
    public static int mouseTouchId { get; private set; } = Pointer.MOUSE;
    /// <summary>The id of the pointer that last set <see cref="mousePosition"/>: a finger, or <see cref="Pointer.MOUSE"/>.</summary>
    internal static int mouseFingerId => s_fingerWasLast ? 0 : Pointer.MOUSE;

    /// <summary>All fingers. Includes the mouse unless a finger was the last to set <see cref="mousePosition"/>.</summary>
    public static ReadOnlySpan<Pointer> pointers => CollectionsMarshal.AsSpan(s_pointers);

    /// <summary>Text that was typed in this frame, while the window accepts text.</summary>
    public static string inputString { get; private set; } = "";
    /// <summary>Text that is still being composed in an input method and doesn't count as typed yet.</summary>
    public static string compositionString { get; private set; } = "";

    /// <summary>The pressed keys and typed texts of this frame, in order.</summary>
    internal static ReadOnlySpan<KeyStroke> strokes => CollectionsMarshal.AsSpan(s_strokes);

    internal static bool isShiftHeld => GetKey(KeyCode.LeftShift) || GetKey(KeyCode.RightShift);
    /// <summary>
    /// Whether Ctrl or Command is held. Always false while the right Alt key is held: as AltGr it types characters, and Windows reports it
    /// together with Ctrl.
    /// </summary>
    internal static bool isCommandHeld => !GetKey(KeyCode.RightAlt)
        && (GetKey(KeyCode.LeftControl) || GetKey(KeyCode.RightControl) || GetKey(KeyCode.LeftCommand) || GetKey(KeyCode.RightCommand));

    static bool Has(bool[] set, int index) => (uint)index < (uint)set.Length && set[index];
}
