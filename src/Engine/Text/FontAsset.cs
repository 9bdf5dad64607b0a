using System;
using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>A font for texts: a font file, one for bold letters, and fonts that stand in for characters it doesn't have.</summary>
[Stored]
public sealed partial class FontAsset : Object, IStoredHooks
{
    const string STANDARD = "_Fonts/Standard";

    static int s_version;
    static FontAsset? s_standard;

    [Stored] byte[] _file = [];
    /// <summary>Letters that it lacks are thickened.</summary>
    [Stored] FontAsset? _bold;
    /// <summary>For texts of this font that name none, say with an outline.</summary>
    [Stored] Material? _material;
    [Stored] List<FontAsset> _fallbacks = [];
    /// <summary>Of the standard font: stand in for all fonts, after their own.</summary>
    [Stored] List<FontAsset> _lastFallbacks = [];

    /// <summary>
    /// This font and all that stand in for it, in order, and for each character of the first plane the number of its font there plus 1.
    /// </summary>
    readonly List<FontAsset> _chain = [];
    readonly byte[] _choices = new byte[0x10000];
    int _chainVersion = -1;
    FontFile? _open;
    bool? _hasBlank;

    /// <summary>The font of texts that name none: built into the program, or what a test or tool sets.</summary>
    public static FontAsset? standard
    {
        get => s_standard == null ? s_standard = Resources.Load<FontAsset>(STANDARD) : s_standard;
        set
        {
            s_standard = value;
            s_version++;
        }
    }

    /// <summary>Another number whenever characters may come from other fonts, or pictures from elsewhere.</summary>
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

    /// <summary>The one added last: its author may have given it the same.</summary>
    public void RemoveFallback(FontAsset font)
    {
        int place = _fallbacks.LastIndexOf(font);
        if (place < 0) return;
        _fallbacks.RemoveAt(place);
        s_version++;
    }

    internal FontFile file => _open ??= new FontFile(_file);

    /// <summary>One that can't be read would be missed only by the texts that show it.</summary>
    void IStoredHooks.BeforeStore() => _ = file;

    internal bool hasBlank => _hasBlank ??= file.GlyphOf(' ') != 0;

    /// <summary>The open file for letters of a look, and what of the look is left to the rasteriser.</summary>
    internal FontFile FileFor(ref GlyphStyle look, ReadOnlySpan<char> letters)
    {
        if ((look & GlyphStyle.Bold) == 0 || _bold == null || IsMissing(letters, _bold.file)) return file;
        look &= ~GlyphStyle.Bold;
        return _bold.file;
    }

    /// <summary>Whether the file for bold letters lacks one that this font has.</summary>
    bool IsMissing(ReadOnlySpan<char> letters, FontFile bold)
    {
        foreach (char letter in letters)
            if (bold.GlyphOf(letter) == 0 && file.GlyphOf(letter) != 0) return true;
        return false;
    }

    /// <summary>The first font that knows a character, or this one when none does.</summary>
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
