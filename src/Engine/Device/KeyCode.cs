/*
 * Translates keyboard input and key names into one set of key numbers. A key press goes through
 * Keys.Of, which tries the typed character, then a table of scancodes, then the positions of
 * letters and digits. A name goes through Keys.Named, whose table the static constructor fills
 * from the enum itself, so a new member gets a name without further work. Several steps add an
 * offset to a member, so the runs of letters, digits, keypad digits and function keys must stay in
 * order.
 */
using System;
using System.Collections.Generic;
using SDL;

namespace Engine;

/// <summary>Keys by number. Except on the keypad, a key that types an ASCII character has that character's code, in lower case.</summary>
public enum KeyCode
{
    None = 0, Backspace = 8, Tab = 9, Return = 13, Escape = 27, Space = 32,
    Quote = 39, Comma = 44, Minus = 45, Period = 46, Slash = 47,
    Digit0 = 48, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
    Semicolon = 59, Equals = 61, LeftBracket = 91, Backslash = 92, RightBracket = 93, BackQuote = 96,
    A = 97, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    Delete = 127,
    Keypad0 = 256, Keypad1, Keypad2, Keypad3, Keypad4, Keypad5, Keypad6, Keypad7, Keypad8, Keypad9,
    KeypadPeriod, KeypadDivide, KeypadMultiply, KeypadMinus, KeypadPlus, KeypadEnter, KeypadEquals,
    UpArrow = 273, DownArrow, RightArrow, LeftArrow, Insert, Home, End, PageUp, PageDown,
    F1 = 282, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    NumLock = 300, CapsLock, ScrollLock, RightShift, LeftShift, RightControl, LeftControl, RightAlt, LeftAlt, RightCommand, LeftCommand,
    Print = 316, Pause = 319, Menu = 320,
}

/// <summary>Finds keys by the names that scripts use, and by the codes that the keyboard sends.</summary>
static class Keys
{
    /// <summary>
    /// One more than the highest code, Menu (320), so that an array of this length has a place for
    /// each member. Must grow if a higher member is added.
    /// </summary>
    public const int COUNT = 321;

    /// <summary>
    /// Holds short names that the static constructor doesn't derive. They come on top of the
    /// derived ones: LeftControl answers to "left ctrl" and to "left control".
    /// </summary>
    static readonly Dictionary<string, KeyCode> s_names = new(StringComparer.OrdinalIgnoreCase)
    {
        ["up"] = KeyCode.UpArrow, ["down"] = KeyCode.DownArrow, ["left"] = KeyCode.LeftArrow, ["right"] = KeyCode.RightArrow,
        ["left ctrl"] = KeyCode.LeftControl, ["right ctrl"] = KeyCode.RightControl, ["enter"] = KeyCode.KeypadEnter,
    };

    /// <summary>
    /// Keys that SDL reports without an ASCII code, by their position. The static constructor adds
    /// F1 to F12 and the keypad's 1 to 9.
    /// </summary>
    static readonly Dictionary<SDL_Scancode, KeyCode> s_unprinted = new()
    {
        [SDL_Scancode.SDL_SCANCODE_KP_0] = KeyCode.Keypad0, [SDL_Scancode.SDL_SCANCODE_KP_PERIOD] = KeyCode.KeypadPeriod,
        [SDL_Scancode.SDL_SCANCODE_KP_DIVIDE] = KeyCode.KeypadDivide, [SDL_Scancode.SDL_SCANCODE_KP_MULTIPLY] = KeyCode.KeypadMultiply,
        [SDL_Scancode.SDL_SCANCODE_KP_MINUS] = KeyCode.KeypadMinus, [SDL_Scancode.SDL_SCANCODE_KP_PLUS] = KeyCode.KeypadPlus,
        [SDL_Scancode.SDL_SCANCODE_KP_ENTER] = KeyCode.KeypadEnter, [SDL_Scancode.SDL_SCANCODE_KP_EQUALS] = KeyCode.KeypadEquals,
        [SDL_Scancode.SDL_SCANCODE_UP] = KeyCode.UpArrow, [SDL_Scancode.SDL_SCANCODE_DOWN] = KeyCode.DownArrow,
        [SDL_Scancode.SDL_SCANCODE_RIGHT] = KeyCode.RightArrow, [SDL_Scancode.SDL_SCANCODE_LEFT] = KeyCode.LeftArrow,
        [SDL_Scancode.SDL_SCANCODE_INSERT] = KeyCode.Insert, [SDL_Scancode.SDL_SCANCODE_HOME] = KeyCode.Home,
        [SDL_Scancode.SDL_SCANCODE_END] = KeyCode.End,
        [SDL_Scancode.SDL_SCANCODE_PAGEUP] = KeyCode.PageUp, [SDL_Scancode.SDL_SCANCODE_PAGEDOWN] = KeyCode.PageDown,
        [SDL_Scancode.SDL_SCANCODE_NUMLOCKCLEAR] = KeyCode.NumLock, [SDL_Scancode.SDL_SCANCODE_CAPSLOCK] = KeyCode.CapsLock,
        [SDL_Scancode.SDL_SCANCODE_SCROLLLOCK] = KeyCode.ScrollLock,
        [SDL_Scancode.SDL_SCANCODE_RSHIFT] = KeyCode.RightShift, [SDL_Scancode.SDL_SCANCODE_LSHIFT] = KeyCode.LeftShift,
        [SDL_Scancode.SDL_SCANCODE_RCTRL] = KeyCode.RightControl, [SDL_Scancode.SDL_SCANCODE_LCTRL] = KeyCode.LeftControl,
        [SDL_Scancode.SDL_SCANCODE_RALT] = KeyCode.RightAlt, [SDL_Scancode.SDL_SCANCODE_LALT] = KeyCode.LeftAlt,
        [SDL_Scancode.SDL_SCANCODE_RGUI] = KeyCode.RightCommand, [SDL_Scancode.SDL_SCANCODE_LGUI] = KeyCode.LeftCommand,
        [SDL_Scancode.SDL_SCANCODE_PRINTSCREEN] = KeyCode.Print, [SDL_Scancode.SDL_SCANCODE_PAUSE] = KeyCode.Pause,
        [SDL_Scancode.SDL_SCANCODE_APPLICATION] = KeyCode.Menu,
    };

    static Keys()
    {
        for (int i = 0; i < 12; i++) s_unprinted.Add(SDL_Scancode.SDL_SCANCODE_F1 + i, KeyCode.F1 + i);
        // Starts at 1 because SDL numbers the keypad's 0 after its 9, while KeyCode puts it before
        // 1. That key has its own entry above.
        for (int i = 0; i < 9; i++) s_unprinted.Add(SDL_Scancode.SDL_SCANCODE_KP_1 + i, KeyCode.Keypad1 + i);
        foreach (KeyCode key in Enum.GetValues<KeyCode>())
        {
            // "Digit1" is called "1", "Semicolon" ";", "LeftShift" "left shift", "Keypad1" "[1]".
            string name = key.ToString();
            // Space (32) and Delete (127) lie just outside these bounds and keep their words. The
            // last branch splits words from the end, so that an inserted space shifts only letters
            // that were already checked.
            if (key > KeyCode.Space && key < KeyCode.Delete) name = ((char)key).ToString();
            else if (key >= KeyCode.Keypad0 && key <= KeyCode.Keypad9) name = $"[{key - KeyCode.Keypad0}]";
            else
                for (int i = name.Length - 1; i > 0; i--)
                    if (char.IsUpper(name[i])) name = name.Insert(i, " ");
            s_names.TryAdd(name, key);
        }
    }

    /// <summary>
    /// Ignores case, because the table does. An unknown name throws an error rather than giving
    /// None.
    /// </summary>
    public static KeyCode Named(string name)
        => s_names.TryGetValue(name, out KeyCode key) ? key : throw new ArgumentException($"No key is named '{name}'");

    /// <summary>
    /// Finds a key by the character that it types in the player's keyboard layout. If this isn't an ASCII character, finds the key by its
    /// position on the keyboard.
    /// </summary>
    public static KeyCode Of(SDL_Keycode key, SDL_Scancode scancode)
    {
        // SDL sets a high bit in the codes of keys without a character, such as arrows, and of
        // keypad keys, so these go on to the table. The cast isn't checked: & (38) gives a value
        // that has no member.
        if ((uint)key < 128) return (KeyCode)key;
        if (s_unprinted.TryGetValue(scancode, out KeyCode code)) return code;
        if (scancode is >= SDL_Scancode.SDL_SCANCODE_A and <= SDL_Scancode.SDL_SCANCODE_Z)
            return KeyCode.A + (scancode - SDL_Scancode.SDL_SCANCODE_A);
        // If the key at the position of 2 types é (233), the result is Digit1 + 1, which is
        // Digit2.
        if (scancode is >= SDL_Scancode.SDL_SCANCODE_1 and <= SDL_Scancode.SDL_SCANCODE_9)
            return KeyCode.Digit1 + (scancode - SDL_Scancode.SDL_SCANCODE_1);
        // SDL numbers 0 after 9, so the offset used for 1 to 9 would be wrong for it.
        return scancode == SDL_Scancode.SDL_SCANCODE_0 ? KeyCode.Digit0 : KeyCode.None;
    }
}
