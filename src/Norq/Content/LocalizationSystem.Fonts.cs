using System;
using System.Collections.Generic;
using Engine;
using Norq.Archive;
using Norq.Utils;
using Text;

namespace Norq.Localization;

// Applies the fonts of the current language to texts. A language can replace the interface's fonts with its own. Characters that a font
// lacks come from a fallback font.
public sealed partial class LocalizationSystem
{
    const string INDEX = "Localizations/Index", ATLAS = "Atlas.asset";

    sealed class Item
    {
        public Handle<Addressable> addressable;
        public FontAsset? font, fallback;
        public readonly Dictionary<Material, Material?> materials = [];
    }

    readonly Dictionary<FontAsset, Item> _fonts = [];
    /// <summary>Incremented when the language changes, to recognise texts that still have the fonts of an earlier language.</summary>
    int _language;
    Handle<Addressable> _dataHandle, _defaultSpriteAssetHandle;
    SpriteAsset? _defaultSpriteAsset;

    /// <summary>Applies the language's fonts to the texts of the object and its descendants.</summary>
    public void UpdateRichTextFont(SceneObject? canvas)
    {
        if (canvas == null) throw new ArgumentNullException(nameof(canvas));
        foreach (RichText text in canvas.GetComponentsInChildren<RichText>(true))
        {
            AuthoredFont? authored = text.GetComponent<AuthoredFont>();
            if (authored is not null)
            {
                if (authored.language == _language) continue;
                text.font = authored.font;
                text.sharedMaterial = authored.material;
            }
            if (text.font is not { } font || text.sharedMaterial is not { } material) continue;
            if (!_fonts.TryGetValue(font, out Item? item) || item.font == null) continue;
            // Texts with a custom material need a replacement for it. All other texts can use the new font's standard material.
            bool isPlain = material == text.standardMaterial;
            if (!item.materials.TryGetValue(material, out Material? own) && !isPlain) continue;
            authored ??= text.sceneObject.AddComponent<AuthoredFont>();
            authored.font = font;
            authored.material = isPlain ? null : material;
            authored.language = _language;
            text.font = item.font;
            text.sharedMaterial = own;
        }
    }

    /// <summary>Releases the fonts and sprites of the language.</summary>
    public void Clear()
    {
        _language++;
        ArchiveSystem.Release(ref _dataHandle);
        if (_defaultSpriteAsset is not null) SpriteAsset.standard.ClearFallbacks(); // the language's atlas was the only fallback
        _defaultSpriteAsset = null;
        ArchiveSystem.Release(ref _defaultSpriteAssetHandle);
        foreach ((FontAsset font, Item item) in _fonts)
        {
            font.ClearFallbacks();
            if (item.fallback is { } fallback) item.font?.RemoveFallback(fallback); // only this one; the font's authors may have set others
            ArchiveSystem.Release(ref item.addressable);
        }
        _fonts.Clear();
    }

    void LoadFonts(ArchiveSystem archive)
    {
        _dataHandle = archive.Load(INDEX);
        if (archive.Get<LocalizationData>(_dataHandle) is { } data)
        {
            int locale = Array.IndexOf(data.locales, _locale);
            foreach (LocalizationData.Font font in data.fonts)
                if (font.font != null) UseFont(archive, font, locale);
        }
        _defaultSpriteAssetHandle = archive.Load(ATLAS);
        if (archive.Get<SpriteAsset>(_defaultSpriteAssetHandle) is not { } atlas) return;
        _defaultSpriteAsset = atlas;
        SpriteAsset.standard.ClearFallbacks();
        SpriteAsset.standard.AddFallback(atlas);
    }

    /// <param name="locale">Index of the language in <see cref="LocalizationData.locales"/>; -1 to use only the common fallback.</param>
    void UseFont(ArchiveSystem archive, LocalizationData.Font described, int locale)
    {
        FontAsset font = described.font!;
        var item = new Item();
        _fonts.Add(font, item); // added before anything can throw, so that Clear releases what was loaded
        font.ClearFallbacks(); // removes fallbacks set by authors, which would have priority over the common one
        if ((uint)locale < (uint)described.localizations.Length)
        {
            item.addressable = archive.AliaseLoad(described.localizations[locale]);
            if (archive.Get<LocalizationFontData>(item.addressable) is { } data)
            {
                item.font = data.font == null ? null : data.font;
                for (int i = 0; i < Math.Min(described.materials.Length, data.materials.Length); i++)
                    item.materials.Add(described.materials[i], data.materials[i]);
            }
        }
        if (described.fallback == null) return;
        item.fallback = described.fallback;
        font.AddFallback(item.fallback);
        item.font?.AddFallback(item.fallback);
    }
}

/// <summary>
/// The original font and material of a text whose font was replaced for a language. Has the [Stored] attribute, so that copies of the text
/// keep these values.
/// </summary>
[Stored]
sealed partial class AuthoredFont : Component
{
    public FontAsset? font;
    public Material? material;
    public int language;
}
