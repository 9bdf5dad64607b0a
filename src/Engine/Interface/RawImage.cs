using System;

namespace Engine.UI;

/// <summary>Shows a texture or a part of it.</summary>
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

    /// <summary>The part of the texture that is shown, 0 to 1; values beyond that repeat the texture if its wrap mode allows it.</summary>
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
        // A negative width or height of the part mirrors the texture.
        rectTransform.sizeDelta = new Vector2(shown.width * Math.Abs(_uvRect.width), shown.height * Math.Abs(_uvRect.height));
    }

    protected override void Fill(VertexList vertices)
    {
        Rect rect = rectTransform.rect;
        vertices.AddQuad(rect.min, rect.max, _uvRect.min, _uvRect.max, color);
    }
}
