using System;
using Engine;
using Engine.UI;
using Text;

namespace Norq.Client;

/// <summary>A short message near the lower edge that leaves by itself and is never in the way.</summary>
sealed class Toast : Component
{
    const int WIDEST = 480;

    float _left;

    public static void Show(string text, bool isLong)
    {
        RectTransform place = PhoneScreen.Open("Toast");
        place.sceneObject.AddComponent<CanvasGroup>().blocksRaycasts = false;
        RectTransform card = PhoneScreen.Add(place, "Card");
        (card.anchorMin, card.anchorMax, card.pivot) = (new Vector2(0.5f, 0), new Vector2(0.5f, 0), new Vector2(0.5f, 0));
        (card.anchoredPosition, card.sizeDelta) = (new Vector2(0, 72), new Vector2(0, 0));
        PhoneScreen.Paint(card, PhoneScreen.INK);
        PhoneScreen.Arrange<HorizontalLayoutGroup>(card, 0, 14);
        ContentSizeFitter fitter = card.sceneObject.AddComponent<ContentSizeFitter>();
        fitter.horizontalFit = fitter.verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        RichTextUI words = PhoneScreen.AddText(card, text, 18, PhoneScreen.PAPER);
        words.sceneObject.AddComponent<LayoutElement>().preferredWidth = MathF.Min(words.preferredWidth, WIDEST);
        place.sceneObject.AddComponent<Toast>()._left = isLong ? 3.5f : 2;
    }

    protected override void OnUpdate()
    {
        _left -= Time.unscaledDeltaTime;
        if (_left < 0) PhoneScreen.Close((RectTransform)transform);
    }
}
