using System;
using Engine;
using Engine.EventSystems;
using Engine.UI;
using Text;

namespace Norq.Client;

/// <summary>Dialogs, messages and web pages on top of the game. They share a canvas, which exists as long as any of them is open.</summary>
static class PhoneScreen
{
    const int TOPMOST = 30000;

    public static readonly Color PAPER = new(0.965f, 0.941f, 0.894f), FIELD = new(0.87f, 0.83f, 0.75f);
    public static readonly Color ACCENT = new(0.184f, 0.651f, 0.627f), INK = new(0.133f, 0.188f, 0.227f);
    public static readonly Color FADED = new(0.133f, 0.188f, 0.227f, 0.55f), SHADE = new(0.133f, 0.188f, 0.227f, 0.45f);

    static SceneObject? s_canvas;
    static int s_openCount;

    /// <summary>Returns a new element that covers the whole screen, on top of those that are open.</summary>
    public static RectTransform Open(string name)
    {
        if (s_canvas == null)
        {
            s_openCount = 0;
            s_canvas = new SceneObject("_Phone", typeof(Canvas), typeof(GraphicRaycaster)) { flags = ObjectFlags.NotEditable };
            Object.DontDestroyOnLoad(s_canvas);
            Canvas canvas = s_canvas.GetComponent<Canvas>()!;
            canvas.sortingOrder = TOPMOST;
            canvas.referenceSize = new Vector2(560, 720);
            if (EventSystem.current == null) s_canvas.AddComponent<EventSystem>();
        }
        s_openCount++;
        return Add(s_canvas!.transform, name);
    }

    public static void Close(RectTransform element)
    {
        if (element == null) return;
        Object.Destroy(element.sceneObject);
        if (--s_openCount == 0) Clear();
    }

    /// <summary>
    /// Closes all dialogs, messages and web pages. Also called when the game restarts, because the restarted game doesn't wait for answers
    /// to earlier dialogs.
    /// </summary>
    public static void Clear()
    {
        Object.Destroy(s_canvas);
        s_canvas = null;
    }

    /// <summary>Adds an element that is as large as its parent.</summary>
    public static RectTransform Add(Transform parent, string name)
    {
        var element = (RectTransform)new SceneObject(name, typeof(RectTransform)).transform;
        element.SetParent(parent, false);
        element.anchorMin = Vector2.zero;
        element.anchorMax = Vector2.one;
        element.sizeDelta = Vector2.zero;
        return element;
    }

    /// <param name="shape">Name of one of the built-in widget sprites; null for a plain rectangle.</param>
    public static Image Paint(RectTransform element, Color color, string? shape = "Panel")
    {
        Image image = element.sceneObject.AddComponent<Image>();
        image.color = color;
        if (shape != null)
        {
            image.sprite = Resources.Load<Sprite>("_Widgets/" + shape);
            image.drawMode = ImageDrawMode.Sliced;
        }
        return image;
    }

    /// <summary>Arranges the children in a column or a row, in their preferred sizes.</summary>
    public static T Arrange<T>(RectTransform element, float spacing, int padding = 0) where T : HorizontalOrVerticalLayoutGroup
    {
        T group = element.sceneObject.AddComponent<T>();
        group.spacing = spacing;
        group.spreadsHeight = false;
        group.spreadsWidth = false;
        group.padding = new RectOffset(padding, padding, padding, padding);
        return group;
    }

    /// <summary>Shows the text unchanged, also parts that look like tags.</summary>
    public static RichTextUI AddText(RectTransform parent, string text, int size, Color color)
    {
        RichTextUI shown = Add(parent, "Text").sceneObject.AddComponent<RichTextUI>();
        shown.hasTags = false;
        shown.text = text;
        shown.fontSize = size;
        shown.color = color;
        shown.raycastTarget = false;
        return shown;
    }

    /// <summary>Adds a text that can be scrolled if it is too long. Returns the area in which it is visible.</summary>
    public static RectTransform AddScrollingText(RectTransform parent, string text, int size = 18)
    {
        RectTransform window = Add(parent, "Words");
        Paint(window, Color.clear, null);
        window.sceneObject.AddComponent<RectMask2D>();
        RectTransform words = AddText(window, text, size, INK).rectTransform;
        words.anchorMin = new Vector2(0, 1);
        words.pivot = new Vector2(0, 1);
        words.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        ScrollRect scroll = window.sceneObject.AddComponent<ScrollRect>();
        scroll.content = words;
        scroll.horizontal = false;
        return window;
    }

    public static RichInputField AddField(RectTransform parent, string placeholder, bool isSecret)
    {
        SceneObject? template = Resources.Load<SceneObject>("_Widgets/InputField");
        RichInputField field = Object.Instantiate(template, parent)!.GetComponent<RichInputField>()!;
        field.isSecret = isSecret;
        ((RichTextUI)field.placeholder!).text = placeholder;
        field.sceneObject.AddComponent<LayoutElement>().preferredHeight = 40;
        return field;
    }

    public static void AddButton(RectTransform parent, string text, bool isMain, Action pressed)
    {
        RectTransform element = Add(parent, text);
        Paint(element, isMain ? ACCENT : FIELD);
        Arrange<HorizontalLayoutGroup>(element, 0, 10).childAlignment = TextAnchor.MiddleCenter;
        element.sceneObject.AddComponent<LayoutElement>().minWidth = 96;
        AddText(element, text, 18, isMain ? PAPER : INK);
        element.sceneObject.AddComponent<Button>().onClick!.AddListener(pressed);
    }
}
