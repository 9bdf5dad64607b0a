using Engine;
using Engine.UI;

namespace Norq.Client;

/// <summary>
/// One web view, shown as a panel with the text of the page. Pages from the internet aren't loaded; the panel shows their address instead.
/// </summary>
sealed class WebPage(string tag)
{
    public readonly string tag = tag;

    RectTransform? _element;
    Rect _frame;
    bool _canClose;

    public bool isShown => _element is not null;
    public string address { get; private set; } = "";
    public string text { get; private set; } = "";

    /// <summary>The panel's rectangle in fractions of the screen. The origin is the screen's upper left corner.</summary>
    public Rect frame { set => Change(ref _frame, value); }
    /// <summary>Whether the player can close the page. Otherwise, only the game can.</summary>
    public bool canClose { set => Change(ref _canClose, value); }

    public void Fill(string address, string text)
    {
        this.address = address;
        this.text = text;
        Rebuild();
    }

    public void Show()
    {
        Hide();
        _element = PhoneScreen.Open("Page");
        Rebuild();
    }

    public void Hide()
    {
        if (_element is not null) PhoneScreen.Close(_element);
        _element = null;
    }

    void Change<T>(ref T setting, T value)
    {
        setting = value;
        Rebuild();
    }

    void Rebuild()
    {
        if (_element is null || _element == null) return;
        _element.ClearChildren();
        RectTransform card = PhoneScreen.Add(_element, "Card");
        card.anchorMin = new Vector2(_frame.x, 1 - _frame.yMax);
        card.anchorMax = new Vector2(_frame.xMax, 1 - _frame.y);
        PhoneScreen.Paint(card, PhoneScreen.PAPER);
        VerticalLayoutGroup column = PhoneScreen.Arrange<VerticalLayoutGroup>(card, 14, 20);
        column.spreadsWidth = true;

        if (address.Length > 0 || _canClose) AddButtons(card);
        PhoneScreen.AddScrollingText(card, text).sceneObject.AddComponent<LayoutElement>().flexibleHeight = 1;
    }

    void AddButtons(RectTransform card)
    {
        RectTransform row = PhoneScreen.Add(card, "Buttons");
        PhoneScreen.Arrange<HorizontalLayoutGroup>(row, 12).childAlignment = TextAnchor.MiddleRight;
        if (address.Length > 0) PhoneScreen.AddButton(row, "Open in browser", isMain: true, () => Platform.OpenURL(address));
        if (_canClose) PhoneScreen.AddButton(row, "Close", isMain: false, () => PhoneWebViews.Close(this));
    }
}
