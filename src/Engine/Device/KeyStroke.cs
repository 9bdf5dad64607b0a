namespace Engine;

/// <summary>
/// A pressed key or a typed text, and the modifier keys that were held.
/// A frame can have several.
/// </summary>
/// <param name="isCommand">Whether Ctrl or Command was held, see <see cref="Input.isCommandHeld"/>.</param>
readonly record struct KeyStroke(KeyCode key, string text, bool isShift, bool isCommand);
