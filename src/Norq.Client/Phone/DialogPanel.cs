using System;
using Engine;
using Engine.UI;
using Text;

namespace Norq.Client;

/// <summary>Shows a dialog as a card in the centre of the screen. Buttons behind it can't be pressed.</summary>
static class DialogPanel
{
    /// <summary>Maximum heights. Longer texts can be scrolled; otherwise they would push the buttons off the screen.</summary>
    const int MAX_MESSAGE_HEIGHT = 400, MAX_HEADING_HEIGHT = 130;
    const int WIDTH = 440, PADDING = 24;

    public static void Open(Dialog dialog)
    {
        RectTransform overlay = PhoneScreen.Open("Dialog");
        PhoneScreen.Paint(overlay, PhoneScreen.SHADE, null);
        RectTransform card = PhoneScreen.Add(overlay, "Card");
        card.anchorMin = new Vector2(0.5f, 0.5f);
        card.anchorMax = new Vector2(0.5f, 0.5f);
        card.sizeDelta = new Vector2(WIDTH, 0);
        PhoneScreen.Paint(card, PhoneScreen.PAPER);
        PhoneScreen.Arrange<VerticalLayoutGroup>(card, 14, PADDING).spreadsWidth = true;
        card.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;

        bool hasMessage = dialog.Message.Length > 0;
        if (dialog.Title.Length > 0) AddText(card, dialog.Title, 24, hasMessage ? MAX_HEADING_HEIGHT : MAX_MESSAGE_HEIGHT);
        if (hasMessage) AddText(card, dialog.Message, 18, MAX_MESSAGE_HEIGHT);
        var fields = new RichInputField[dialog.Fields.Length];
        for (int i = 0; i < fields.Length; i++)
            fields[i] = PhoneScreen.AddField(card, dialog.Fields[i].Placeholder, dialog.Fields[i].IsSecret);

        RectTransform row = PhoneScreen.Add(card, "Buttons");
        PhoneScreen.Arrange<HorizontalLayoutGroup>(row, 12).childAlignment = TextAnchor.MiddleRight;
        for (int i = 0; i < dialog.Buttons.Length; i++)
        {
            string button = dialog.Buttons[i];
            PhoneScreen.AddButton(row, button, i == 0, () => Close(button));
        }
        if (fields.Length == 0) return;
        fields[0].ActivateInputField();
        fields[^1].onSubmit!.AddListener(_ => Close(dialog.Buttons[0]));

        void Close(string button)
        {
            string[] texts = Array.ConvertAll(fields, static field => field.text ?? "");
            PhoneScreen.Close(overlay);
            dialog.Closed(button, texts);
        }
    }

    static void AddText(RectTransform card, string text, int size, float maxHeight)
    {
        RectTransform words = PhoneScreen.AddScrollingText(card, text, size);
        words.sizeDelta = new Vector2(-2 * PADDING, 0); // the final width, because the text's height depends on it
        float height = words.GetComponentInChildren<RichTextUI>()!.preferredHeight;
        words.sceneObject.AddComponent<LayoutElement>().preferredHeight = MathF.Min(height, maxHeight);
    }
}
