using System;
using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>A font for texts: a font file, a font for bold letters, and fallback fonts for characters that it doesn't have.</summary>
[Stored]
public sealed partial class FontAsset : Object, IStoredHooks
{
    const string STANDARD = "_Fonts/Standard";

    static int s_version;
    static FontAsset? s_standard;

    [Stored] byte[] _file = [];
    /// <summary>
    /// The font for bold text. Where it lacks a letter of the regular font, the whole passage uses thickened regular letters instead.
    /// </summary>
    [Stored] FontAsset? _bold;
    /// <summary>Default material of canvas texts with this font; null for the standard text material.</summary>
    [Stored] Material? _material;
    [Stored] List<FontAsset> _fallbacks = [];
    /// <summary>
    /// Fonts that are searched last for a missing character. Only the standard font's list is used, and it applies to all fonts.
    /// </summary>
    [Stored] List<FontAsset> _lastFallbacks = [];

    /// <summary>This font and its fallbacks in order of priority.</summary>
    readonly List<FontAsset> _chain = [];
    /// <summary>For each character up to U+FFFF: the index of its font in _chain plus 1, or 0 if the font isn't known yet.</summary>
    readonly byte[] _choices = new byte[0x10000];
    int _chainVersion = -1;
    FontFile? _open;
    bool? _hasBlank;

    /// <summary>The font of texts that don't set one. By default, it is the program's own.</summary>
    public static FontAsset? standard
    {
        get => s_standard == null ? s_standard = Resources.Load<FontAsset>(STANDARD) : s_standard;
        set
        {
            s_standard = value;
            s_version++;
        }
    }

    /// <summary>
    /// Changes when code sets the standard font, or changes the fallbacks of fonts or sprite assets. All texts must then be shaped again.
    /// </summary>
    internal static int version => s_version;
    internal static void MarkChanged() => s_version++;

    public static FontAsset FromFile(byte[] file, FontAsset? bold = null, params ReadOnlySpan<FontAsset> lastFallbacks) =>
        new() { _file = file, _bold = bold, _lastFallbacks = [.. lastFallbacks] };

    public Material? material => _material == null ? null : _material;
    public IReadOnlyList<FontAsset> fallbacks => _fallbacks;

    public void AddFallback(FontAsset font)
    {
        ArgumentNullException.ThrowIfNull(font);
        _fallbacks.Add(font);
        s_version++;
    }

    public void ClearFallbacks()
    {
        if (_fallbacks.Count == 0) return;
        _fallbacks.Clear();
        s_version++;
    }

    /// <summary>
    /// Removes only the last occurrence: the font's author may have added the same fallback before the game did.
    /// </summary>
    public void RemoveFallback(FontAsset font)
    {
        int index = _fallbacks.LastIndexOf(font);
        if (index < 0) return;
        _fallbacks.RemoveAt(index);
        s_version++;
    }

    internal FontFile file => _open ??= new FontFile(_file);

    /// <summary>
    /// Opens the font file, so that an unreadable file is reported when the asset is stored, not when a text first uses it.
    /// </summary>
    void IStoredHooks.BeforeStore() => _ = file;

    internal bool hasBlank => _hasBlank ??= file.GlyphOf(' ') != 0;

    /// <summary>
    /// Returns the font file for letters of a style. If this is the file with bold letters, removes Bold from the style: the rasteriser
    /// emulates all styles that remain.
    /// </summary>
    internal FontFile FileFor(ref GlyphStyle look, ReadOnlySpan<char> letters)
    {
        if ((look & GlyphStyle.Bold) == 0 || _bold == null || LacksAny(letters, _bold.file)) return file;
        look &= ~GlyphStyle.Bold;
        return _bold.file;
    }

    /// <summary>Whether the font for bold letters lacks a letter that this font has.</summary>
    bool LacksAny(ReadOnlySpan<char> letters, FontFile bold)
    {
        foreach (char letter in letters)
            if (bold.GlyphOf(letter) == 0 && file.GlyphOf(letter) != 0) return true;
        return false;
    }

    /// <summary>
    /// Returns the first font that has the character: this font or one of its fallbacks. Returns this font if none has it.
    /// </summary>
    internal FontAsset FontOf(int codepoint)
    {
        if (_chainVersion != s_version) BuildChain();
        if (codepoint >= _choices.Length) return _chain[Search(codepoint)];
        ref byte choice = ref _choices[codepoint];
        if (choice == 0) choice = (byte)(Search(codepoint) + 1);
        return _chain[choice - 1];
    }

    int Search(int codepoint)
    {
        for (int i = 0; i < _chain.Count; i++)
            if (_chain[i].file.GlyphOf(codepoint) != 0) return i;
        return 0;
    }

    void BuildChain()
    {
        _chainVersion = s_version;
        Array.Clear(_choices);
        _chain.Clear();
        _chain.Add(this);
        void Add(List<FontAsset> fonts)
        {
            foreach (FontAsset font in fonts)
                if (font != null && !_chain.Contains(font) && _chain.Count < 255) _chain.Add(font);
        }
        for (int i = 0; i < _chain.Count; i++)
        {
            Add(_chain[i]._fallbacks);
            if (i == _chain.Count - 1 && standard is { } last) Add([last]);
        }
        Add(standard?._lastFallbacks ?? []);
    }
}
