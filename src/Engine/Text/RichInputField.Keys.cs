using System;
using Engine;

namespace Text;

// Handles keyboard input of the focused field.
// Key strokes change its text before the scripts' updates. Return and Escape end the input after the scripts' updates.
public sealed partial class RichInputField
{
    static RichInputField? s_focused;
    /// <summary>The field that loses the focus after the scripts' updates, because Return or Escape was pressed in this frame.</summary>
    static RichInputField? s_ending;
    /// <summary>How many of this frame's key strokes have been processed.</summary>
    static int s_appliedStrokes;

    /// <summary>Whether this field receives keyboard input.</summary>
    public bool isFocused => ReferenceEquals(s_focused, this);

    /// <summary>Called in each frame before the components' updates.</summary>
    internal static void ProcessInput()
    {
        s_appliedStrokes = 0;
        s_ending = null;
        ApplyStrokes(mayEnd: false);
        if (s_ending is null && s_focused is { } field && EditKeys.TryRepeat(out KeyStroke held)) field.ApplyStroke(held, mayEnd: false);
    }

    /// <summary>
    /// Lets Return and Escape end the input, and makes the caret blink. Called in each frame after the components' late updates.
    /// </summary>
    internal static void FinishInput()
    {
        // Ends the input after the scripts' updates. Otherwise, a script that opens the field on Return would immediately reopen it.
        if (s_ending is not null) ApplyStrokes(mayEnd: true);
        s_focused?.Blink();
    }

    /// <summary>
    /// Applies this frame's remaining key strokes to the focused field.
    /// Between two key strokes, callbacks may move the focus to another field.
    /// </summary>
    static void ApplyStrokes(bool mayEnd)
    {
        if (s_focused is { } known && !known.IsInteractable()) known.StopEditing();
        for (; s_focused is { } field && s_appliedStrokes < Input.strokes.Length; s_appliedStrokes++)
        {
            KeyStroke stroke = Input.strokes[s_appliedStrokes];
            EditKeys.Hold(stroke.key);
            if (field.ApplyStroke(stroke, mayEnd)) continue;
            s_ending = field;
            return;
        }
    }

    /// <summary>Applies a key stroke. Returns false if it must be applied again after the scripts' updates.</summary>
    /// <param name="mayEnd">Whether Return and Escape may end the input. This is only allowed after the scripts' updates.</param>
    bool ApplyStroke(in KeyStroke stroke, bool mayEnd)
    {
        EditKeys.Result result = EditKeys.Apply(stroke, _edited, textComponent, _isMultiline, _characterLimit, _isSecret);
        bool isEnd = result is EditKeys.Result.Submitted or EditKeys.Result.Cancelled;
        try
        {
            // Escape is processed before and after the scripts' updates.
            // The old text is only restored the first time, because scripts may change the text in between.
            if (result == EditKeys.Result.Cancelled && s_ending is null) _edited.text = _textBefore;
            if (result != EditKeys.Result.Nothing && !ApplyText()) ShowText();
            if (isEnd && mayEnd) StopEditing();
            if (result == EditKeys.Result.Submitted && mayEnd) _onSubmit?.Invoke(_text);
        }
        catch (Exception exception)
        {
            Report(exception);
        }
        return mayEnd || !isEnd || !isFocused;
    }

    /// <summary>Stores and shows the edited text, and notifies the listeners. Returns false if the text hasn't changed.</summary>
    bool ApplyText()
    {
        if (_edited.text == _text) return false;
        _text = _edited.text;
        ShowText();
        _onValueChanged?.Invoke(_text);
        return true;
    }
}
