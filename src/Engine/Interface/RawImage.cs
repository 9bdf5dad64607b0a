namespace Engine.UI;

/// <summary>Shows any texture, or a part of it.</summary>
[Stored]
public partial class RawImage : Graphic
{
    [Stored] Texture? _texture;
    [Stored] Rect _uvRect = new(0, 0, 1, 1);

    public Texture? texture
    {
        get => _texture == null ? null : _texture;
        set
        {
            _texture = value;
            MarkVerticesDirty();
            MarkMaterialDirty();
        }
    }

    /// <summary>The part that is shown, 0 to 1; more than that repeats a texture that may.</summary>
    public Rect uvRect
    {
        get => _uvRect;
        set
        {
            _uvRect = value;
            MarkVerticesDirty();
        }
    }

    public override Texture? mainTexture => texture;

    public override void SetNativeSize()
    {
        if (texture is not { } shown) return;
        rectTransform.anchorMax = rectTransform.anchorMin;
        rectTransform.sizeDelta = new Vector2(shown.width * _uvRect.width, shown.height * _uvRect.height);
    }

    protected override void Fill(VertexList vertices)
    {
        Rect rect = rectTransform.rect;
        vertices.AddQuad(rect.min, rect.max, _uvRect.min, _uvRect.max, color);
    }
}
