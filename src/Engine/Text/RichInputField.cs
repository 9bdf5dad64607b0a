using System;
using Engine;
using Engine.Events;
using Engine.EventSystems;
using Engine.UI;

namespace Text;

[Stored]
public sealed partial class InputChangeEvent : EngineEvent<string?>;
[Stored]
public sealed partial class InputSubmitEvent : EngineEvent<string?>;
[Stored]
public sealed partial class InputSelectionEvent : EngineEvent<string?>;

/// <summary>
/// A field in which the player types text. If it is interactable, it gets the keyboard focus when selected or pressed.
/// It stays selected when Return or Escape ends the input.
/// </summary>
[Stored]
public sealed partial class RichInputField : Selectable, ILayoutElement, IInitializePotentialDragHandler, IDragHandler
{
    [Stored] string _text = "";
    /// <summary>Displays the text. Should be inside a <see cref="RectMask2D"/>, which clips text that doesn't fit.</summary>
    [Stored] RichTextUI? _textComponent;
    /// <summary>Visible while there is no text.</summary>
    [Stored] Graphic? _placeholder;
    /// <summary>Maximum number of characters; 0 for no limit.</summary>
    [Stored] int _characterLimit;
    /// <summary>Whether Return starts a new line instead of ending the input.</summary>
    [Stored] bool _isMultiline;
    /// <summary>Whether each character is shown as a dot.</summary>
    [Stored] bool _isSecret;
    [Stored] Color _selectionColor = new(0.184f, 0.651f, 0.627f, 0.35f);
    [Stored] InputChangeEvent? _onValueChanged = new();
    [Stored] InputSubmitEvent? _onEndEdit = new(), _onSubmit = new();
    [Stored] InputSelectionEvent? _onSelect = new(), _onDeselect = new();

    readonly EditedText _edited = new();
    string _textBefore = "";
    InputCaret? _caret;

    /// <summary>Called with the new text after each change, except by <see cref="SetTextWithoutNotify"/>.</summary>
    public InputChangeEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }
    /// <summary>Called when the field loses the keyboard focus.</summary>
    public InputSubmitEvent? onEndEdit { get => _onEndEdit; set => _onEndEdit = value; }
    /// <summary>Called when Return ends the input.</summary>
    public InputSubmitEvent? onSubmit { get => _onSubmit; set => _onSubmit = value; }
    public InputSelectionEvent? onSelect { get => _onSelect; set => _onSelect = value; }
    public InputSelectionEvent? onDeselect { get => _onDeselect; set => _onDeselect = value; }

    public string? text { get => _text; set => Set(value, notifies: true); }
    public void SetTextWithoutNotify(string? text) => Set(text, notifies: false);

    public RichTextUI? textComponent { get => _textComponent == null ? null : _textComponent; set => Show(ref _textComponent, value); }
    public Graphic? placeholder { get => _placeholder == null ? null : _placeholder; set => Show(ref _placeholder, value); }
    public int characterLimit { get => _characterLimit; set => _characterLimit = Math.Max(value, 0); }
    public bool isMultiline { get => _isMultiline; set => Show(ref _isMultiline, value); }
    public bool isSecret { get => _isSecret; set => Show(ref _isSecret, value); }

    // These positions count grapheme clusters, which readers see as one character each.
    // The properties with "String" in their names are indices into the string instead.
    public int caretPosition { get => selectionFocusPosition; set => selectionAnchorPosition = selectionFocusPosition = value; }
    public int selectionAnchorPosition
    {
        get => CountTo(_edited.anchor);
        set => selectionStringAnchorPosition = EditedText.OffsetOf(value, _edited.text);
    }

    public int selectionFocusPosition
    {
        get => CountTo(_edited.caret);
        set => selectionStringFocusPosition = EditedText.OffsetOf(value, _edited.text);
    }

    public int selectionStringAnchorPosition
    {
        get => _edited.anchor;
        set
        {
            _edited.anchor = value;
            ShowText();
        }
    }

    public int selectionStringFocusPosition
    {
        get => _edited.caret;
        set
        {
            _edited.caret = value;
            ShowText();
        }
    }

    public float minWidth => -1;
    public float preferredWidth => GetPreferredSize(0);
    public float flexibleWidth => -1;
    public float minHeight => -1;
    public float preferredHeight => GetPreferredSize(1);
    public float flexibleHeight => -1;
    public int layoutRank => 1;
    public void MeasureHorizontal() { }
    public void MeasureVertical() { }

    /// <summary>
    /// Gives the keyboard focus to the field and selects its whole text. Does nothing if it already has the focus or isn't interactable.
    /// </summary>
    public void ActivateInputField()
    {
        if (isFocused || !IsInteractable()) return;
        if (EventSystem.current is not { } system || system.selectedObject == sceneObject) Focus();
        else if (system.alreadySelecting) MainThread.Post(ActivateInputField); // tries again after the current selection change
        else system.SetSelectedObject(sceneObject);
    }

    /// <summary>Gives up the keyboard focus.</summary>
    public void StopEditing()
    {
        if (!isFocused) return;
        s_focused = s_ending = null;
        Window.StopText();
        _edited.MoveTo(_edited.caret, extends: false);
        ShowText();
        _onEndEdit?.Invoke(_text);
    }

    public override void OnSelected()
    {
        base.OnSelected();
        Focus();
        _onSelect?.Invoke(_text);
    }

    public override void OnUnselected()
    {
        base.OnUnselected();
        StopEditing();
        _onDeselect?.Invoke(_text);
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        bool wasFocused = isFocused;
        base.OnPointerDown(eventData);
        if (!IsInteractable() || EventSystem.current is { } system && system.selectedObject != sceneObject) return;
        Focus();
        int index = IndexAt(eventData);
        if (eventData.clickCount == 2) _edited.SelectWord(index);
        else if (eventData.clickCount > 2) _edited.Select(0, _text.Length);
        else _edited.MoveTo(index, extends: wasFocused && Input.isShiftHeld);
        ShowText();
    }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    public void OnDrag(PointerEventData eventData)
    {
        if (!isFocused || eventData.clickCount > 1) return;
        _edited.MoveTo(IndexAt(eventData), extends: true);
        ShowText();
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        _edited.text = _text;
        ShowText();
        MarkLayoutDirty();
    }

    protected override void OnDisable()
    {
        StopEditing();
        base.OnDisable();
        MarkLayoutDirty();
    }

    void Focus()
    {
        if (isFocused || !IsInteractable()) return;
        s_focused?.StopEditing();
        s_focused = this;
        _textBefore = _text;
        _edited.Select(0, _text.Length);
        ShowText();
    }

    void Set(string? value, bool notifies)
    {
        value ??= "";
        if (_characterLimit > 0) value = value[..EditedText.OffsetOf(_characterLimit, value)];
        if (value == _text) return;
        _text = _edited.text = value;
        ShowText();
        if (notifies) _onValueChanged?.Invoke(_text);
    }

    int CountTo(int index) => EditedText.CountOf(_edited.text.AsSpan(0, index));

    int IndexAt(PointerEventData eventData)
    {
        if (textComponent is not { } shown) return _text.Length;
        Camera? camera = eventData.pressHit.camera;
        return RectTransformUtility.ScreenPointToLocalPointInRectangle(shown.rectTransform, eventData.position, camera, out Vector2 point)
            ? shown.CaretNear(point)
            : _text.Length;
    }

    void Show<T>(ref T setting, T value)
    {
        setting = value;
        ShowText();
    }
}
