using System;
using Engine;

namespace Text;

// Shows the field's text, with the text that an input method is composing, and scrolls it so that the caret is visible.
public sealed partial class RichInputField
{
    const float BLINK_SECONDS = 0.5f;

    string _composed = "";
    double _blinkStart;

    void ShowText()
    {
        if (textComponent is not { } shown) return;
        _composed = isFocused ? Input.compositionString : "";
        shown.hasTags = false;
        shown.wraps = _isMultiline;
        string text = _composed.Length == 0 ? _text : _text.Insert(Math.Min(_edited.end, _text.Length), _composed);
        string? before = shown.text;
        shown.text = _isSecret ? new string('•', text.Length) : text;
        if (shown.text != before) MarkLayoutDirty();
        if (placeholder is { } hint) hint.enabled = shown.text.Length == 0;
        _blinkStart = Time.unscaledTime;
        if (!isFocused)
        {
            shown.offset = Vector2.zero;
            if (_caret != null) _caret.enabled = false;
            return;
        }
        int index = (_composed.Length > 0 ? _edited.end : _edited.caret) + _composed.Length;
        Scroll(shown, index);
        ShowCaret(shown, index);
    }

    /// <summary>Scrolls the text again, because the field now has space for more or less of it.</summary>
    protected override void OnDimensionsChanged()
    {
        if (isFocused) ShowText();
    }

    /// <summary>
    /// Returns the preferred size: that of the text plus the margins around it. An empty text is as high as one line.
    /// </summary>
    float GetPreferredSize(int axis)
    {
        if (textComponent is not { } shown) return -1;
        float size = axis == 0 ? shown.preferredWidth : shown.preferredHeight;
        if (axis == 1 && string.IsNullOrEmpty(shown.text)) size += shown.CaretAt(0).height;
        for (Transform? t = shown.transform; t is RectTransform part && !ReferenceEquals(part, transform); t = t.parentOrNull)
            if ((part.anchorMax - part.anchorMin).At(axis) == 1) size -= part.sizeDelta.At(axis);
        return size;
    }

    /// <summary>Scrolls the text only as far as needed to make the caret visible. Text that fits isn't scrolled.</summary>
    static void Scroll(RichTextUI shown, int index)
    {
        Rect space = shown.area, caret = shown.CaretAt(index);
        Vector2 size = shown.contentSize, offset = shown.offset;
        offset.x += Math.Max(space.x - caret.x, 0) - Math.Max(caret.x - space.xMax, 0);
        offset.y += Math.Max(space.y - caret.y, 0) - Math.Max(caret.yMax - space.yMax, 0);
        shown.offset = new Vector2(size.x <= space.width ? 0 : offset.x, size.y <= space.height ? 0 : offset.y);
    }

    void ShowCaret(RichTextUI shown, int index)
    {
        if (_caret == null)
        {
            _caret = new SceneObject("Caret", typeof(RectTransform)) { flags = ObjectFlags.NotSaved }.AddComponent<InputCaret>();
            RectTransform rect = _caret.rectTransform;
            rect.SetParent(shown.transform, false);
            rect.anchorMin = Vector2.zero;
            rect.anchorMax = Vector2.one;
            rect.pivot = shown.rectTransform.pivot;
            rect.sizeDelta = Vector2.zero;
            _caret.raycastTarget = false;
        }
        _caret.enabled = true;
        _caret.target = shown;
        _caret.color = shown.color;
        _caret.selectionColor = _selectionColor;
        _caret.caret = index;
        (_caret.selectionStart, _caret.selectionEnd) = _composed.Length > 0 ? (0, 0) : (_edited.start, _edited.end);
        _caret.composedStart = index - _composed.Length;
        _caret.composedEnd = index;
        _caret.isCaretVisible = true;
        _caret.MarkVerticesDirty();
        StartTextInput(shown, index);
    }

    /// <summary>Starts text input, and tells the input method where to show its suggestions.</summary>
    void StartTextInput(RichTextUI shown, int index)
    {
        Camera? camera = shown.canvas?.rootCanvas.eventCamera;
        Rect caret = shown.CaretAt(index);
        Vector2 low = RectTransformUtility.WorldToScreenPoint(camera, shown.transform.TransformPoint(caret.min.xy()));
        Vector2 high = RectTransformUtility.WorldToScreenPoint(camera, shown.transform.TransformPoint(caret.max.xy()));
        Window.StartText(new Rect(low, Vector2.Max(high - low, Vector2.one)));
    }

    void Blink()
    {
        if (Input.compositionString != _composed) ShowText();
        if (_caret == null) return;
        bool isVisible = (int)((Time.unscaledTime - _blinkStart) / BLINK_SECONDS) % 2 == 0;
        if (_caret.isCaretVisible == isVisible) return;
        _caret.isCaretVisible = isVisible;
        _caret.MarkVerticesDirty();
    }
}
