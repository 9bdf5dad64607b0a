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
        public FontAsset? font;
        public readonly Dictionary<Material, Material?> materials = [];
    }

    readonly Dictionary<FontAsset, Item> _fonts = [];
    Handle<Addressable> _dataHandle, _defaultSpriteAssetHandle;
    SpriteAsset? _defaultSpriteAsset;

    /// <summary>Gives the texts below an object the fonts of the language.</summary>
    public void UpdateRichTextFont(SceneObject? canvas)
    {
        if (canvas == null) throw new ArgumentNullException(nameof(canvas));
        foreach (RichText text in canvas.GetComponentsInChildren<RichText>(true))
        {
            AuthoredFont? authored = text.GetComponent<AuthoredFont>();
            FontAsset? font = authored is null ? text.font : authored.font;
            Material? material = authored is null ? text.sharedMaterial : authored.material;
            if (font is null) continue;
            Item? item = _fonts.GetValueOrDefault(font);
            Material? own = null;
            bool isListed = item is not null && material is not null && item.materials.TryGetValue(material, out own);
            // A text without a material of its own takes what its font brings, whichever that is.
            if (!isListed && authored is null && material == text.standardMaterial) material = null;
            if (item is not null && item.font != null && (isListed || material is null))
            {
                authored ??= text.sceneObject.AddComponent<AuthoredFont>();
                (authored.font, authored.material) = (font, material);
                (font, material) = (item.font, own);
            }
            else if (authored is null) continue;
            (text.font, text.sharedMaterial) = (font, material);
        }
    }

    /// <summary>Gives back the fonts and pictures of the language.</summary>
    public void Clear()
    {
        ArchiveSystem.Release(ref _dataHandle);
        if (_defaultSpriteAsset is not null) SpriteAsset.standard.ClearFallbacks(); // it was alone there
        _defaultSpriteAsset = null;
        ArchiveSystem.Release(ref _defaultSpriteAssetHandle);
        foreach ((FontAsset font, Item item) in _fonts)
        {
            font.ClearFallbacks();
            item.font?.ClearFallbacks();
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
        font.ClearFallbacks();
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
        if (described.fallback != null)
        {
            font.AddFallback(described.fallback);
            item.font?.AddFallback(described.fallback);
        }
    }
}

/// <summary>What the text beside it had before a language gave it fonts of its own. Copies of the text know it, too.</summary>
[Stored]
sealed partial class AuthoredFont : Component
{
    public FontAsset? font;
    public Material? material;
}
