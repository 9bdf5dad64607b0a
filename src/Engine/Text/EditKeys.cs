using System;
using Engine;

namespace Text;

/// <summary>What the keyboard does to a text: typing, moving, selecting, the clipboard. A held key repeats.</summary>
static class EditKeys
{
    public enum Result { Nothing, Changed, Submitted, Cancelled }

    const float FIRST_REPEAT_SECONDS = 0.4f, REPEAT_SECONDS = 0.035f;

    static KeyCode s_held;
    static float s_nextRepeat;

    public static bool isShiftHeld => Input.GetKey(KeyCode.LeftShift) || Input.GetKey(KeyCode.RightShift);

    /// <summary>The key for commands: Control, and on a Mac Command.</summary>
    static bool isCommandHeld => Input.GetKey(KeyCode.LeftControl) || Input.GetKey(KeyCode.RightControl) || Input.GetKey(KeyCode.LeftCommand) || Input.GetKey(KeyCode.RightCommand);

    /// <param name="shown">Knows which characters stand above one another.</param>
    /// <param name="isSecret">Nothing of it may be copied.</param>
    public static Result Apply(EditedText edited, RichText? shown, bool isMultiline, int limit, bool isSecret)
    {
        // An input method that composes has the keys for itself.
        if (Input.compositionString.Length > 0) return Result.Nothing;
        bool extends = isShiftHeld, command = isCommandHeld;
        (string before, int anchor, int caret) = (edited.text, edited.anchor, edited.caret);
        if (Hits(KeyCode.Backspace)) edited.Delete(forward: false, word: command);
        if (Hits(KeyCode.Delete)) edited.Delete(forward: true, word: command);
        if (Hits(KeyCode.LeftArrow)) edited.Move(forward: false, word: command, extends);
        if (Hits(KeyCode.RightArrow)) edited.Move(forward: true, word: command, extends);
        if (shown is not null && Hits(KeyCode.UpArrow)) edited.MoveTo(isMultiline ? shown.CaretBeyond(edited.caret, -1) : 0, extends);
        if (shown is not null && Hits(KeyCode.DownArrow)) edited.MoveTo(isMultiline ? shown.CaretBeyond(edited.caret, 1) : edited.text.Length, extends);
        if (Hits(KeyCode.Home)) edited.MoveTo(command ? 0 : edited.text.LastIndexOf('\n', Math.Max(edited.caret - 1, 0)) + 1, extends);
        if (Hits(KeyCode.End)) edited.MoveTo(command || edited.text.IndexOf('\n', edited.caret) is not (>= 0 and var end) ? edited.text.Length : end, extends);
        if (command) ApplyCommand(edited, isMultiline, limit, isSecret);
        else if (Input.inputString.Length > 0) edited.Insert(Input.inputString, limit);

        if (Input.GetKeyDown(KeyCode.Escape)) return Result.Cancelled;
        if (Input.GetKeyDown(KeyCode.Return) || Input.GetKeyDown(KeyCode.KeypadEnter))
        {
            if (!isMultiline) return Result.Submitted;
            edited.Insert("\n", limit);
        }
        return ReferenceEquals(before, edited.text) && anchor == edited.anchor && caret == edited.caret ? Result.Nothing : Result.Changed;
    }

    static void ApplyCommand(EditedText edited, bool isMultiline, int limit, bool isSecret)
    {
        if (Input.GetKeyDown(KeyCode.A)) edited.Select(0, edited.text.Length);
        bool cuts = Input.GetKeyDown(KeyCode.X) && !isSecret;
        if ((cuts || Input.GetKeyDown(KeyCode.C) && !isSecret) && edited.start < edited.end) Window.clipboard = edited.selected;
        if (cuts && edited.start < edited.end) edited.Insert("", limit);
        if (!Hits(KeyCode.V)) return;
        string pasted = Window.clipboard.Replace("\r\n", "\n").Replace('\r', '\n');
        edited.Insert(isMultiline ? pasted : pasted.Replace('\n', ' '), limit);
    }

    static bool Hits(KeyCode key)
    {
        if (Input.GetKeyDown(key))
        {
            (s_held, s_nextRepeat) = (key, Time.unscaledTime + FIRST_REPEAT_SECONDS);
            return true;
        }
        if (s_held != key || !Input.GetKey(key) || Time.unscaledTime < s_nextRepeat) return false;
        s_nextRepeat = Time.unscaledTime + REPEAT_SECONDS;
        return true;
    }
}
