using System;
using Engine;
using Engine.UI;

namespace Text;

/// <summary>Displays text on a canvas.</summary>
[Stored]
public sealed partial class RichTextUI : RichText, ILayoutElement
{
    /// <summary>
    /// Pixels per canvas unit when the vertices were last built; 0 if letters couldn't be rasterised in their exact size.
    /// </summary>
    float _pixels;
    /// <summary>Approximate pixels per local unit when the vertices were last built.</summary>
    float _roughPixels;
    bool _hasFields;
    float _measuredWidth;

    public float minWidth => -1;
    public float preferredWidth => preferredSize.x < 0 ? MeasureWidth() : preferredSize.x;
    public float flexibleWidth => -1;
    public float minHeight => -1;
    public float preferredHeight => preferredSize.y < 0 || area.width != _measuredWidth ? MeasureHeight() : preferredSize.y;
    public float flexibleHeight => -1;
    public int layoutRank => 0;

    public void MeasureHorizontal() => _ = preferredWidth;
    public void MeasureVertical() => _ = preferredHeight;

    float MeasureWidth() => preferredSize.x = Measure(float.PositiveInfinity).x + margin.x + margin.z;
    float MeasureHeight() => preferredSize.y = Measure(_measuredWidth = area.width).y + margin.y + margin.w;

    protected internal override void OnSeenAnew(in Matrix4x4 toCanvas, float pixels)
    {
        if (ExactPixelsFor(toCanvas, pixels) != _pixels || RoughPixelsFor(toCanvas, pixels) != _roughPixels) MarkVerticesDirty();
    }

    internal override void OnMaterialChanged()
    {
        if (TextMaterials.NeedsFields(sharedMaterial) != _hasFields) MarkVerticesDirty();
    }

    /// <summary>
    /// Returns the pixels per canvas unit, or 0 if the text needs distance fields.
    /// It needs them if it is rotated or scaled, or if its size in pixels depends on the camera.
    /// </summary>
    float ExactPixelsFor(in Matrix4x4 toCanvas, float pixels) =>
        MathF.Abs(toCanvas.m00 - 1) < 1e-4f && MathF.Abs(toCanvas.m11 - 1) < 1e-4f
        && toCanvas.m01 == 0 && toCanvas.m10 == 0 && toCanvas.m20 == 0 && toCanvas.m21 == 0
        && (toCanvas.m23 == 0 || canvas!.rootCanvas.isOnScreen) ? pixels : 0;

    /// <summary>
    /// Returns the approximate pixels per local unit.
    /// The text's scale is rounded to a power of 2, because the vertices must be built again whenever the result changes.
    /// </summary>
    static float RoughPixelsFor(in Matrix4x4 toCanvas, float pixels)
    {
        float scale = new Vector2(toCanvas.m01, toCanvas.m11).magnitude;
        return pixels * MathF.Pow(2, MathF.Round(MathF.Log2(Math.Max(scale, 0.125f))));
    }

    internal override void Prepare(int step)
    {
        if (_isCulled) return;
        if (step == 0) Split();
        else Shape();
    }

    protected override void Fill(VertexList vertices)
    {
        Canvas? root = canvas?.rootCanvas;
        Matrix4x4 toCanvas = root is null ? Matrix4x4.identity : CanvasContent.ToCanvas(transform, root.transform);
        float pixels = root is null ? 0 : root.pixelsPerUnit;
        _pixels = ExactPixelsFor(toCanvas, pixels);
        _roughPixels = RoughPixelsFor(toCanvas, pixels);
        _hasFields = TextMaterials.NeedsFields(sharedMaterial);
        if (_isCulled || !LayOut()) return;
        new TextMesh(this, vertices, _hasFields ? 0 : _pixels, _roughPixels).Fill();
    }
}
