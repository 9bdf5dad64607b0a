/*
 * Keeps brief notices in one shared overlay that exists only while there is something to show.
 * Show queues a message and turns waiting ones into cards while there is room; OnUpdate counts the
 * cards down, removes expired ones, refills from the queue and closes the overlay once it is
 * empty. After that, the next Show builds a new one.
 */
using System;
using System.Collections.Generic;
using Engine;
using Engine.UI;
using Text;

namespace Norq.Client;

/// <summary>
/// Short messages near the lower edge of the screen, which disappear automatically.
/// Only a few are visible at the same time, and further ones wait.
/// </summary>
sealed class Toast : Component
{
    const int MAX_WIDTH = 480, EDGE = 72, MAX_CARDS = 5;

    static Toast? s_open;

    /// <summary>
    /// Left is the seconds a card still stays. It starts at 3.5 or 2 when the card appears, so
    /// waiting in the queue costs a message no time.
    /// </summary>
    readonly List<(SceneObject Card, float Left)> _cards = [];
    readonly Queue<(string Text, bool IsLong)> _waiting = [];

    public static void Show(string text, bool isLong)
    {
        if (s_open == null) s_open = Open();
        s_open.transform.SetAsLastSibling();
        s_open._waiting.Enqueue((text, isLong));
        s_open.ShowWaiting();
    }

    void ShowWaiting()
    {
        while (_cards.Count < MAX_CARDS && _waiting.TryDequeue(out (string Text, bool IsLong) next)) Add(next.Text, next.IsLong);
    }

    void Add(string text, bool isLong)
    {
        RectTransform card = PhoneScreen.Add(transform, "Toast");
        PhoneScreen.Paint(card, PhoneScreen.INK);
        PhoneScreen.Arrange<HorizontalLayoutGroup>(card, 0, 14);
        RichTextUI words = PhoneScreen.AddText(card, text, 18, PhoneScreen.PAPER);
        words.sceneObject.AddComponent<LayoutElement>().preferredWidth = MathF.Min(words.preferredWidth, MAX_WIDTH);
        _cards.Add((card.sceneObject, isLong ? 3.5f : 2));
    }

    static Toast Open()
    {
        RectTransform overlay = PhoneScreen.Open("Toasts");
        // Touches pass through the messages to what lies below.
        overlay.sceneObject.AddComponent<CanvasGroup>().blocksRaycasts = false;
        VerticalLayoutGroup column = PhoneScreen.Arrange<VerticalLayoutGroup>(overlay, 8);
        column.childAlignment = TextAnchor.LowerCenter;
        column.padding = new RectOffset(0, 0, 0, EDGE);
        return overlay.sceneObject.AddComponent<Toast>();
    }

    protected override void OnUpdate()
    {
        if (Window.isMinimized) return; // the player can't see the messages, so they don't expire
        // Runs backwards, because RemoveAt shifts the later cards down.
        for (int i = _cards.Count - 1; i >= 0; i--)
        {
            float left = _cards[i].Left - Time.unscaledDeltaTime;
            _cards[i] = _cards[i] with { Left = left };
            if (left > 0) continue;
            Object.Destroy(_cards[i].Card);
            _cards.RemoveAt(i);
        }
        ShowWaiting();
        // ShowWaiting has just run, so having no cards means that the queue is empty too.
        if (_cards.Count > 0) return;
        PhoneScreen.Close((RectTransform)transform);
        s_open = null;
    }
}
