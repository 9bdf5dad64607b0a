using System;
using System.Collections.Generic;
using Engine;
using Engine.Events;
using Engine.EventSystems;
using Engine.UI;

namespace Text;

[Stored]
public sealed partial class DropdownEvent : EngineEvent<int>;

/// <summary>Shows the selected one of several options. A click opens a list of all options.</summary>
[Stored]
public sealed partial class RichDropdown : Selectable, IPointerClickHandler, IAnimated
{
    /// <summary>An option: a text, an image or both.</summary>
    [Stored]
    public sealed partial class OptionData
    {
        public string? text;
        public Sprite? image;

        public OptionData() { }
        public OptionData(string? text) => this.text = text;
        public OptionData(Sprite? image) => this.image = image;
        public OptionData(string? text, Sprite? image) => (this.text, this.image) = (text, image);
    }

    const float GAP = 4;

    [Stored] RichText? _captionText;
    [Stored] Image? _captionImage;
    /// <summary>The object that contains the items. Activated when the list opens, and deactivated when it closes.</summary>
    [Stored] RectTransform? _list;
    /// <summary>Template for the items of the list: copied for each option. Its descendants show the option's text and image.</summary>
    [Stored] Toggle? _item;
    [Stored] List<OptionData> _options = [];
    [Stored(isQuiet = true)] int _value;
    [Stored] DropdownEvent? _onValueChanged = new();
    /// <summary>
    /// Original height of the list, which is also its maximum height; 0 until the list is first opened.
    /// Stored, so that copies of the dropdown know it, too.
    /// </summary>
    [Stored] float _authoredHeight;

    readonly List<Toggle> _items = [];
    /// <summary>The texts and images that were last assigned to the items. Compared with the options to find changes.</summary>
    readonly List<(string text, Sprite? image)> _listed = [];
    /// <summary>The text and image that this class has last assigned to the caption. Scripts may have replaced them since then.</summary>
    (string text, Sprite? image) _shown = ("", null);

    public DropdownEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    /// <summary>The dropdown's own list, not a copy. After changing it, call <see cref="ShowValue"/> to update the caption.</summary>
    public List<OptionData>? options { get => _options; set => Show(ref _options, value ?? []); }

    public RichText? captionText { get => _captionText == null ? null : _captionText; set => Show(ref _captionText, value); }
    public Image? captionImage { get => _captionImage == null ? null : _captionImage; set => Show(ref _captionImage, value); }

    /// <summary>Index of the selected option. Numbers outside of the list select its first or last option.</summary>
    public int value { get => Nearest(_value); set => Set(value, notifies: true); }
    public void SetValueWithoutNotify(int value) => Set(value, notifies: false);

    public bool isOpen => _items.Count > 0;

    public void AddOptions(List<OptionData>? options)
    {
        if (options is not null) _options.AddRange(options);
        ShowValue();
    }

    public void AddOptions(List<string> options)
    {
        foreach (string text in options) _options.Add(new OptionData(text));
        ShowValue();
    }

    public void AddOptions(List<Sprite> options)
    {
        foreach (Sprite image in options) _options.Add(new OptionData(image));
        ShowValue();
    }

    public void ClearOptions()
    {
        _options.Clear();
        _value = 0;
        ShowValue();
    }

    public void ShowValue()
    {
        _shown = chosen;
        if (captionText is { } text) text.text = _shown.text;
        ShowImage(captionImage, _shown.image);
    }

    (string text, Sprite? image) chosen => _options.Count > 0 ? ContentOf(value) : ("", null);

    /// <summary>Returns the text and image of an option. The option can be null, because scripts can add null.</summary>
    (string text, Sprite? image) ContentOf(int option) => (_options[option]?.text ?? "", _options[option]?.image);

    public void OnPointerClick(PointerEventData eventData)
    {
        if (isOpen) Close();
        else if (IsInteractable()) Open();
    }

    public void Open()
    {
        if (isOpen || _list == null || _item == null || _options.Count == 0) return;
        _item.sceneObject.SetActive(false);
        _list.owner.SetActive(true);
        for (int i = 0; i < _options.Count; i++) _items.Add(MakeItem(i));
        PositionList(_list);
    }

    public void Close()
    {
        foreach (Toggle item in _items)
            if (item != null) Destroy(item.sceneObject);
        _items.Clear();
        _listed.Clear();
        if (_list != null) _list.owner.SetActive(false);
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        if (_list != null) _list.owner.SetActive(false);
        ShowValue();
    }

    protected override void OnDisable()
    {
        Close();
        base.OnDisable();
    }

    protected override void OnUpdate()
    {
        // A press outside of the list closes it. A press on the dropdown itself doesn't, because the click that follows closes the list.
        if (isOpen && Input.GetMouseButtonDown(0) && !IsPressed()) Close();
    }

    /// <summary>Updates an open list if scripts have changed the options, so that a click selects what the item shows.</summary>
    protected override void OnLateUpdate()
    {
        if (!isOpen || IsListUpToDate()) return;
        if (_items.Count != _options.Count || _items.Exists(static item => item == null))
        {
            Close();
            Open();
            return;
        }
        _listed.Clear(); // updates the items instead of replacing them, as one may be pressed
        for (int i = 0; i < _items.Count; i++) ShowOption(_items[i], i);
    }

    bool IsListUpToDate()
    {
        if (_listed.Count != _options.Count) return false;
        for (int i = 0; i < _listed.Count; i++)
            if (_listed[i] != ContentOf(i)) return false;
        return true;
    }

    /// <summary>Whether the dropdown or its list was pressed in this frame.</summary>
    bool IsPressed()
    {
        foreach (Pointer pointer in Input.pointers)
            if (pointer.wentDown && EventSystem.current?.input.GetLast(pointer.id)?.pressHit.sceneObject is { isDestroyed: false } hit
                && (hit.transform.IsBelow(transform) || _list != null && hit.transform.IsBelow(_list))) return true;
        return false;
    }

    Toggle MakeItem(int index)
    {
        Toggle item = Instantiate(_item!, _item!.transform.parent!)!;
        item.name = $"Item {index}";
        item.sceneObject.flags = ObjectFlags.NotSaved;
        ShowOption(item, index);
        item.onValueChanged?.AddListener(_ =>
        {
            Close();
            value = index;
        });
        item.sceneObject.SetActive(true);
        return item;
    }

    void ShowOption(Toggle item, int index)
    {
        (string label, Sprite? icon) = ContentOf(index);
        _listed.Add((label, icon));
        item.SetIsOnWithoutNotify(index == value);
        if (item.GetComponentInChildren<RichText>(true) is { } text) text.text = label;
        if (item.transform.Find("Image")?.GetComponent<Image>() is { } image) ShowImage(image, icon);
    }

    /// <summary>
    /// Makes the list as high as its items, but at most as high as it was authored.
    /// Opens it below the dropdown, or above if there is too little space below and more above.
    /// </summary>
    void PositionList(RectTransform list)
    {
        var content = (RectTransform)_item!.transform.parent!;
        LayoutRebuilder.ForceRebuildLayoutImmediate(content);
        _authoredHeight = _authoredHeight > 0 ? _authoredHeight : list.rect.height;
        float height = Math.Min(content.rect.height, _authoredHeight);
        list.SetSizeWithCurrentAnchors(1, height);
        if (GetComponentInParent<Canvas>()?.rootCanvas is not { } root) return;
        Rect space = ((RectTransform)root.transform).rect, own = root.BoundsOf(rectTransform);
        float below = own.y - GAP - space.y, above = space.yMax - own.yMax - GAP;
        bool isAbove = below < height && above > below;
        // Shortens a list that would extend beyond the screen, but not to less than the dropdown's own height.
        float available = Math.Max(isAbove ? above : below, own.height);
        if (height > available && root.placement != CanvasPlacement.World) list.SetSizeWithCurrentAnchors(1, available);
        list.anchorMin = new Vector2(list.anchorMin.x, isAbove ? 1 : 0);
        list.anchorMax = new Vector2(list.anchorMax.x, isAbove ? 1 : 0);
        list.pivot = new Vector2(list.pivot.x, isAbove ? 0 : 1);
        list.anchoredPosition = new Vector2(list.anchoredPosition.x, isAbove ? GAP : -GAP);
    }

    void IAnimated.OnAnimated() => ShowValue();

    void Set(int value, bool notifies)
    {
        value = Nearest(value);
        bool isSame = value == this.value;
        _value = value;
        if (!isSame || _shown != chosen) ShowValue(); // the same option may have a new text
        if (notifies && !isSame) _onValueChanged?.Invoke(value);
    }

    int Nearest(int value) => Math.Clamp(value, 0, Math.Max(_options.Count - 1, 0));

    void Show<T>(ref T setting, T value)
    {
        setting = value;
        ShowValue();
    }

    static void ShowImage(Image? image, Sprite? sprite)
    {
        if (image == null) return;
        image.sprite = sprite;
        image.enabled = sprite != null;
    }
}
