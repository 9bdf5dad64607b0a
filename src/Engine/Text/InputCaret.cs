using Engine;
using Engine.UI;

namespace Text;

/// <summary>
/// Draws the caret and the selection of an input field on top of its text, and underlines text that is being composed in an input method.
/// </summary>
[Stored]
public sealed partial class InputCaret : Graphic
{
    internal RichText? target;
    internal int caret, selectionStart, selectionEnd, composedStart, composedEnd;
    internal bool isCaretVisible;
    internal Color selectionColor;

    protected override void Fill(VertexList vertices)
    {
        if (target is not { isDestroyed: false } text) return;
        for (int i = selectionStart; i < selectionEnd; i++)
            if (text.TryGetCharacterRect(i, out Rect rect)) Add(vertices, rect, selectionColor);
        for (int i = composedStart; i < composedEnd; i++)
            if (text.TryGetCharacterRect(i, out Rect rect))
                Add(vertices, new Rect(rect.x, rect.y + rect.height * 0.1f, rect.width, 1), color);
        if (!isCaretVisible) return;
        Rect caretRect = text.CaretAt(caret);
        Add(vertices, new Rect(caretRect.x - 0.75f, caretRect.y + caretRect.height * 0.08f, 1.5f, caretRect.height * 0.84f), color);
    }

    static void Add(VertexList vertices, Rect rect, Color color)
    {
        if (rect.width > 0) vertices.AddQuad(rect.min, rect.max, Vector2.zero, Vector2.one, color);
    }
}
