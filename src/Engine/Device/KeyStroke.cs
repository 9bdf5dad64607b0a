namespace Engine;

/// <summary>
/// One thing that the keyboard did, a key pressed or a text typed, with what was held then.
/// Several may come in one frame.
/// </summary>
/// <param name="isCommand">Control, or on a Mac Command.</param>
readonly record struct KeyStroke(KeyCode key, string text, bool isShift, bool isCommand);
