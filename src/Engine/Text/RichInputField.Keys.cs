using System;
using Engine;

namespace Text;

// One field has the keyboard. What the player types, or takes back with Escape, counts before the scripts' updates,
// so they find it there, also when one of them closes the field with the same key.
// The end of the input waits until they are through: one of them may open the field with the key that ends it.
public sealed partial class RichInputField
{
    static RichInputField? s_focused;
    /// <summary>The one whose input still has to end.</summary>
    static RichInputField? s_ending;
    /// <summary>How many of the frame's strokes are done with.</summary>
    static int s_taken;

    /// <summary>Whether typed text arrives here now.</summary>
    public bool isFocused => ReferenceEquals(s_focused, this);

    /// <summary>The frame's step before all updates.</summary>
    internal static void TakeText()
    {
        (s_taken, s_ending) = (0, null);
        TakeStrokes(mayEnd: false);
        if (s_ending is null && s_focused is { } field && EditKeys.TryRepeat(out KeyStroke held)) field.Take(held, mayEnd: false);
    }

    /// <summary>The frame's step after them.</summary>
    internal static void TakeEnd()
    {
        if (s_ending is not null) TakeStrokes(mayEnd: true);
        s_focused?.Blink();
    }

    /// <summary>Each goes to the field that has the keyboard by then: a listener may have handed it on.</summary>
    static void TakeStrokes(bool mayEnd)
    {
        if (s_focused is { } known && !known.IsInteractable()) known.StopEditing();
        for (; s_focused is { } field && s_taken < Input.strokes.Length; s_taken++)
        {
            KeyStroke stroke = Input.strokes[s_taken];
            EditKeys.Hold(stroke.key);
            if (field.Take(stroke, mayEnd)) continue;
            s_ending = field;
            return;
        }
    }

    /// <summary>False for a key that still has to end the input.</summary>
    bool Take(in KeyStroke stroke, bool mayEnd)
    {
        EditKeys.Result result = EditKeys.Apply(stroke, _edited, textComponent, _isMultiline, _characterLimit, _isSecret);
        bool isEnd = result is EditKeys.Result.Submitted or EditKeys.Result.Cancelled;
        try
        {
            // Not again when it ends: a script may have set another text.
            if (result == EditKeys.Result.Cancelled && s_ending is null) _edited.text = _textBefore;
            if (result != EditKeys.Result.Nothing && !Follow()) ShowText();
            if (isEnd && mayEnd) StopEditing();
            if (result == EditKeys.Result.Submitted && mayEnd) _onSubmit?.Invoke(_text);
        }
        catch (Exception exception)
        {
            Report(exception);
        }
        return mayEnd || !isEnd || !isFocused;
    }

    /// <summary>Takes over what was typed. False when nothing was.</summary>
    bool Follow()
    {
        if (_edited.text == _text) return false;
        _text = _edited.text;
        ShowText();
        _onValueChanged?.Invoke(_text);
        return true;
    }
}
