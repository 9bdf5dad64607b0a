/*
 * Turns key strokes into edits of an EditedText and tells the caller through Result what came of
 * them. A newly pressed key goes to Hold, and TryRepeat, when polled, makes further strokes from
 * it that suit Apply like the first one. The held key and the time of its next repeat are static,
 * so a single key repeats at a time, whichever text is edited.
 */
using System;
using Engine;

namespace Text;

/// <summary>Applies key strokes to a text: typing, moving the caret, selecting, and the clipboard. Some held keys repeat.</summary>
static class EditKeys
{
    /// <summary>
    /// Changed also covers a moved caret or selection with the same text. Submitted and Cancelled
    /// leave the text as it is.
    /// </summary>
    public enum Result { Nothing, Changed, Submitted, Cancelled }

    const float FIRST_REPEAT_SECONDS = 0.4f, REPEAT_SECONDS = 0.035f;

    static KeyCode s_held;
    static double s_nextRepeat;

    public static void Hold(KeyCode key)
    {
        // Other keys leave the previous held key in place. V is here for pasting: its repeats
        // carry no text, so without the command key they do nothing.
        if (key is KeyCode.Backspace or KeyCode.Delete or KeyCode.Home or KeyCode.End
            or KeyCode.V or >= KeyCode.UpArrow and <= KeyCode.LeftArrow)
        {
            s_held = key;
            s_nextRepeat = Time.unscaledTime + FIRST_REPEAT_SECONDS;
        }
    }

    /// <summary>Returns the held key if it has been held long enough to count as pressed again.</summary>
    public static bool TryRepeat(out KeyStroke stroke)
    {
        stroke = new KeyStroke(s_held, "", Input.isShiftHeld, Input.isCommandHeld);
        if (!Input.GetKey(s_held) || Time.unscaledTime < s_nextRepeat || Input.compositionString.Length > 0) return false;
        // Counts from now, not from the missed time, so a slow frame gives one repeat instead of a
        // burst.
        s_nextRepeat = Time.unscaledTime + REPEAT_SECONDS;
        return true;
    }

    /// <param name="shown">The displayed text, which is needed to move the caret to the line above or below.</param>
    /// <param name="isSecret">Whether the text is hidden, like a password, and can't be copied.</param>
    public static Result Apply(in KeyStroke stroke, EditedText edited, RichText? shown, bool isMultiline, int limit, bool isSecret)
    {
        bool extends = stroke.isShift;
        bool command = stroke.isCommand;
        string before = edited.text;
        int anchor = edited.anchor;
        int caret = edited.caret;
        switch (stroke.key)
        {
            case KeyCode.None when !command: edited.Insert(stroke.text, limit); break;
            case KeyCode.Backspace: edited.Delete(forward: false, word: command); break;
            case KeyCode.Delete: edited.Delete(forward: true, word: command); break;
            case KeyCode.LeftArrow: edited.Move(forward: false, word: command, extends); break;
            case KeyCode.RightArrow: edited.Move(forward: true, word: command, extends); break;
            case KeyCode.UpArrow when shown is not null:
                edited.MoveTo(isMultiline ? shown.CaretLinesBelow(edited.caret, -1) : 0, extends);
                break;
            case KeyCode.DownArrow when shown is not null:
                edited.MoveTo(isMultiline ? shown.CaretLinesBelow(edited.caret, 1) : edited.text.Length, extends);
                break;
            // On the first line LastIndexOf gives -1, so the caret goes to 0. In "ab\ncd" with the
            // caret at 4, it finds 2 and the caret goes to 3.
            case KeyCode.Home: edited.MoveTo(command ? 0 : edited.text.AsSpan(0, edited.caret).LastIndexOf('\n') + 1, extends); break;
            case KeyCode.End:
                int end = edited.text.IndexOf('\n', edited.caret);
                edited.MoveTo(command || end < 0 ? edited.text.Length : end, extends);
                break;
            case KeyCode.Escape: return Result.Cancelled;
            case KeyCode.Return or KeyCode.KeypadEnter when !isMultiline: return Result.Submitted;
            case KeyCode.Return or KeyCode.KeypadEnter: edited.Insert("\n", limit); return Result.Changed;
            default:
                if (command) ApplyCommand(stroke.key, edited, isMultiline, limit, isSecret);
                break;
        }
        // Edits build new strings, so comparing references is enough to notice them without
        // reading the characters.
        return ReferenceEquals(before, edited.text) && anchor == edited.anchor && caret == edited.caret ? Result.Nothing : Result.Changed;
    }

    static void ApplyCommand(KeyCode key, EditedText edited, bool isMultiline, int limit, bool isSecret)
    {
        switch (key)
        {
            case KeyCode.A:
                edited.Select(0, edited.text.Length);
                break;
            // The clipboard must be filled before Insert, which replaces the selection by nothing
            // and so empties it.
            case KeyCode.X or KeyCode.C when !isSecret && edited.start < edited.end:
                Window.clipboard = edited.selected;
                if (key == KeyCode.X) edited.Insert("", limit);
                break;
            case KeyCode.V:
                // The pair is replaced first; otherwise "\r\n" would become two line breaks.
                string pasted = Window.clipboard.Replace("\r\n", "\n").Replace('\r', '\n');
                edited.Insert(isMultiline ? pasted : pasted.Replace('\n', ' '), limit);
                break;
        }
    }
}
