using System;
using System.Collections.Generic;
using Engine;
using Norq.Archive;
using Norq.Utils;
using Text;

namespace Norq.Localization;

// A language may bring fonts of its own, and fonts that stand in for characters which those of the interface don't have.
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
    /// <summary>Another number whenever the language has changed.</summary>
    int _language;
    Handle<Addressable> _dataHandle, _defaultSpriteAssetHandle;
    SpriteAsset? _defaultSpriteAsset;

    /// <summary>Gives the texts below an object the fonts of the language.</summary>
    public void UpdateRichTextFont(SceneObject? canvas)
    {
        if (canvas == null) throw new ArgumentNullException(nameof(canvas));
        foreach (RichText text in canvas.GetComponentsInChildren<RichText>(true))
        {
            AuthoredFont? authored = text.GetComponent<AuthoredFont>();
            if (authored is not null)
            {
                if (authored.language == _language) continue;
                (text.font, text.sharedMaterial) = (authored.font, authored.material);
            }
            if (text.font is not { } font || text.sharedMaterial is not { } material) continue;
            if (!_fonts.TryGetValue(font, out Item? item) || item.font == null) continue;
            // A text without a material of its own takes what its font brings, whichever that is.
            bool isPlain = material == text.standardMaterial;
            if (!item.materials.TryGetValue(material, out Material? own) && !isPlain) continue;
            authored ??= text.sceneObject.AddComponent<AuthoredFont>();
            (authored.font, authored.material, authored.language) = (font, isPlain ? null : material, _language);
            (text.font, text.sharedMaterial) = (item.font, own);
        }
    }

    /// <summary>Gives back the fonts and pictures of the language.</summary>
    public void Clear()
    {
        _language++;
        ArchiveSystem.Release(ref _dataHandle);
        if (_defaultSpriteAsset is not null) SpriteAsset.standard.ClearFallbacks(); // it was alone there
        _defaultSpriteAsset = null;
        ArchiveSystem.Release(ref _defaultSpriteAssetHandle);
        foreach ((FontAsset font, Item item) in _fonts)
        {
            font.ClearFallbacks();
            if (item.fallback is { } fallback) item.font?.RemoveFallback(fallback); // what its author gave it stays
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

    /// <param name="locale">The place of the language in the data, or -1: then only the common fallback counts.</param>
    void UseFont(ArchiveSystem archive, LocalizationData.Font described, int locale)
    {
        FontAsset font = described.font!;
        var item = new Item();
        _fonts.Add(font, item); // before anything that may fail, so that Clear finds what was loaded
        font.ClearFallbacks(); // those of its author are for no language, and would come before this one's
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

/// <summary>What the text beside it had before a language gave it fonts of its own. Copies of the text know it, too.</summary>
[Stored]
sealed partial class AuthoredFont : Component
{
    public FontAsset? font;
    public Material? material;
    public int language;
}
