using Engine;
using Text;

namespace Norq.Localization;

/// <summary>Which fonts the languages use in the place of those that texts name.</summary>
[Stored]
public sealed partial class LocalizationData : DataAsset
{
    [Stored]
    public sealed partial class Font
    {
        /// <summary>The one that texts name.</summary>
        public FontAsset? font;
        /// <summary>Stands in for missing characters in every language.</summary>
        public FontAsset? fallback;
        /// <summary>What texts of this font are drawn with.</summary>
        public Material[] materials = [];
        /// <summary>For each language the alias of its <see cref="LocalizationFontData"/>.</summary>
        public string[] localizations = [];
    }

    /// <summary>The languages in lower case, as in "pt-br".</summary>
    public string[] locales = [];
    public Font[] fonts = [];
}

/// <summary>A language's own font, and its materials in the order of those that they replace.</summary>
[Stored]
public sealed partial class LocalizationFontData : DataAsset
{
    public FontAsset? font;
    public Material[] materials = [];
}

/// <summary>Notes of the content tools. The game reads nothing of them.</summary>
[Stored]
public sealed partial class LocalizationTextStaticData : DataAsset;

/// <inheritdoc cref="LocalizationTextStaticData"/>
[Stored]
public sealed partial class LocalizationTextStaticPrefixData : DataAsset;
