using System;
using System.Collections.Generic;
using Engine;
using Engine.UI;

namespace Text;

/// <summary>Displays text in any writing system, with tags for colours, sizes, links and sprites (see <see cref="Markup"/>).</summary>
[Stored]
public abstract partial class RichText : Graphic
{
    [Stored] string? _text = "";
    /// <summary>Null for the standard font.</summary>
    [Stored] FontAsset? _font;
    [Stored] SpriteAsset? _sprites;
    [Stored] float _fontSize = 20, _lineSpacing = 1;
    [Stored] FontStyle _fontStyle;
    [Stored] TextAnchor _alignment;
    [Stored] bool _wraps = true, _hasTags = true;
    /// <summary>Whether the font size is chosen automatically, between _minSize and _maxSize, to fit the text into its rectangle.</summary>
    [Stored] bool _autoSize;
    [Stored] float _minSize = 10, _maxSize = 40;
    /// <summary>Free space on the left, bottom, right and top.</summary>
    [Stored] Vector4 _margin;
    [Stored] int _maxVisibleCharacters = int.MaxValue;

    /// <summary>
    /// Changes when the standard font or any fallbacks change, or the atlas is cleared. The vertices of all texts are then out of date.
    /// </summary>
    internal static (int fonts, int atlas) fontsVersion => (FontAsset.version, GlyphAtlas.version);
    static (int fonts, int atlas) s_shown;

    const float SMALLEST = 0.01f;
    float givenSize => Maths.Max(_fontSize, SMALLEST);

    internal readonly TextLayout layout = new();
    bool _isSplit;
    int _fontVersion = -1;
    /// <summary>
    /// Values that the last layout used: the size of <see cref="area"/>, and the font size.
    /// A font size of 0 means that the text must be laid out again.
    /// </summary>
    Vector2 _layoutSpace;
    float _usedFontSize;

    public string? text { get => _text; set => SetAndShape(ref _text, value); }

    public FontAsset? font { get => _font == null ? FontAsset.standard : _font; set => SetAndShape(ref _font, value); }
    public SpriteAsset? sprites { get => _sprites == null ? SpriteAsset.standard : _sprites; set => SetAndShape(ref _sprites, value); }
    /// <summary>Font size in local units. With <see cref="autoSize"/>, the size that was chosen for the layout, if there is one.</summary>
    public float fontSize { get => _autoSize && _usedFontSize > 0 ? _usedFontSize : _fontSize; set => SetAndShape(ref _fontSize, value); }
    public FontStyle fontStyle { get => _fontStyle; set => SetAndShape(ref _fontStyle, value); }
    public bool hasTags { get => _hasTags; set => SetAndShape(ref _hasTags, value); }
    public TextAnchor alignment { get => _alignment; set => SetAndLayOut(ref _alignment, value); }
    public bool wraps { get => _wraps; set => SetAndLayOut(ref _wraps, value); }
    /// <summary>Distance between lines as a multiple of the font's normal distance.</summary>
    public float lineSpacing { get => _lineSpacing; set => SetAndLayOut(ref _lineSpacing, value); }
    public bool autoSize { get => _autoSize; set => SetAndLayOut(ref _autoSize, value); }
    public float minSize { get => _minSize; set => SetAndLayOut(ref _minSize, value); }
    public float maxSize { get => _maxSize; set => SetAndLayOut(ref _maxSize, value); }
    public Vector4 margin { get => _margin; set => SetAndLayOut(ref _margin, value); }

    /// <summary>Only this many characters are drawn, not counting tags. The layout is still that of the whole text.</summary>
    public int maxVisibleCharacters
    {
        get => _maxVisibleCharacters;
        set
        {
            if (Change(ref _maxVisibleCharacters, value)) MarkVerticesDirty();
        }
    }

    public override Texture? mainTexture => GlyphAtlas.instance;
    public override Material? standardMaterial => font?.material ?? TextMaterials.standard;

    /// <summary>The text's material, which other texts may use, too. Setting null restores <see cref="standardMaterial"/>.</summary>
    public Material? sharedMaterial { get => material; set => material = value; }

    /// <summary>The textures of the sprites in this text, at most four.</summary>
    internal readonly List<Texture2D> spriteTextures = [];
    internal override List<Texture2D>? moreTextures => spriteTextures;

    /// <summary>The rectangle without its margins.</summary>
    internal Rect area
    {
        get
        {
            Rect rect = rectTransform.rect;
            return new Rect(rect.x + _margin.x, rect.y + _margin.y,
                Math.Max(rect.width - _margin.x - _margin.z, 0), Math.Max(rect.height - _margin.y - _margin.w, 0));
        }
    }

    /// <summary>Requests an update of all active texts if fonts have changed or the glyph atlas was cleared.</summary>
    internal static void RefreshAll()
    {
        GlyphAtlas.ClearIfFull();
        if (fontsVersion == s_shown) return;
        bool hasNewFonts = s_shown.fonts != FontAsset.version;
        s_shown = fontsVersion;
        foreach (SceneData scene in Scene.All())
            foreach (Transform root in scene.roots)
                foreach (RichText text in root.GetComponentsInChildren<RichText>()) // also texts whose canvas is disabled
                    if (hasNewFonts) text.OnTextChanged();
                    else text.MarkVerticesDirty();
    }

    internal static void ResetAll()
    {
        FontAsset.standard = null;
        SpriteAsset.ResetStandard();
    }

    /// <summary>Converts the text to glyphs, unless they are up to date. Returns false if there is no font.</summary>
    internal bool Shape()
    {
        if (!Split()) return false;
        layout.Shape(sprites);
        return true;
    }

    /// <summary>
    /// Reads the text's tags and splits it into runs that can be shaped, unless these are up to date. Returns false if there is no font.
    /// </summary>
    private protected bool Split()
    {
        if (font is not { } used) return false;
        if (_isSplit && _fontVersion == FontAsset.version) return true;
        layout.markup.Read(_text, _hasTags, givenSize, _fontStyle, sprites);
        layout.Split(used);
        _isSplit = true;
        _fontVersion = FontAsset.version;
        _usedFontSize = 0;
        FindSpriteTextures();
        return true;
    }

    /// <summary>Breaks the text into lines and positions them, unless they are up to date. Returns false if there is no font.</summary>
    internal bool LayOut()
    {
        if (!Shape()) return false;
        Vector2 size = area.size;
        if (_usedFontSize > 0 && _layoutSpace == size) return true;
        _layoutSpace = size;
        _usedFontSize = _autoSize ? FindSize(size) : givenSize;
        Break(_usedFontSize, size.x);
        layout.Place(size.x / _usedFontSize, (int)_alignment % 3 * 0.5f);
        return true;
    }

    /// <summary>
    /// Returns the size of the text without margins if it is laid out in the given width, which may be infinite.
    /// With <see cref="autoSize"/>, measures it at the maximum font size.
    /// </summary>
    internal Vector2 Measure(float width)
    {
        if (!Shape()) return Vector2.zero;
        _usedFontSize = 0; // the layout is now out of date: its lines don't match the rectangle
        float size = _autoSize ? Maths.Max(_maxSize, SMALLEST) : givenSize;
        Break(size, width);
        return new Vector2(layout.width, layout.height) * size;
    }

    void Break(float size, float width) => layout.Break(_wraps ? width / size : float.PositiveInfinity, _lineSpacing);

    float FindSize(Vector2 space)
    {
        float low = Maths.Max(Math.Min(_minSize, _maxSize), SMALLEST), high = Maths.Max(_maxSize, low);
        Break(low, space.x);
        bool breaksWords = layout.hasBrokenWords; // larger sizes may break words only if even the smallest one does
        bool Fits(float size)
        {
            Break(size, space.x);
            return layout.height * size <= space.y + 0.01f && layout.width * size <= space.x + 0.01f
                && (breaksWords || !layout.hasBrokenWords);
        }
        if (Fits(high)) return high;
        while (high - low > 0.25f)
        {
            float middle = (low + high) / 2;
            if (Fits(middle)) low = middle;
            else high = middle;
        }
        return low;
    }

    void FindSpriteTextures()
    {
        bool hadSome = spriteTextures.Count > 0;
        spriteTextures.Clear();
        foreach (TextStyle style in layout.markup.styles)
            if (style.sprite >= 0 && sprites?.Get(style.sprite)?.texture is { } texture
                && !spriteTextures.Contains(texture) && spriteTextures.Count < CanvasPass.moreTextures.Length) spriteTextures.Add(texture);
        if (hadSome || spriteTextures.Count > 0) MarkMaterialDirty();
    }

    /// <summary>Preferred size, including margins; -1 if it must be calculated again.</summary>
    private protected Vector2 preferredSize = new(-1, -1);

    private protected void OnTextChanged()
    {
        InvalidateText();
        MarkVerticesDirty();
        MarkLayoutDirty();
        OnPreferredSizeChanged();
    }

    void InvalidateText()
    {
        _isSplit = false;
        preferredSize = new Vector2(-1, -1);
    }

    /// <summary>Called when the text has changed or was enabled, because its preferred size may be different now.</summary>
    private protected virtual void OnPreferredSizeChanged() { }

    void SetAndShape<T>(ref T setting, T value)
    {
        if (Change(ref setting, value)) OnTextChanged();
    }

    void SetAndLayOut<T>(ref T setting, T value)
    {
        if (!Change(ref setting, value)) return;
        _usedFontSize = 0;
        preferredSize = new Vector2(-1, -1);
        MarkVerticesDirty();
        MarkLayoutDirty();
    }

    protected override void OnEnable()
    {
        InvalidateText(); // fonts may have changed while it was disabled
        base.OnEnable();
        OnPreferredSizeChanged();
    }
}
