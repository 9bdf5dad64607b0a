using Engine;
using Text;

namespace Norq.Localization;

/// <summary>
/// Lists the fonts with which texts were authored, and for each of them the fonts that replace it in different languages.
/// </summary>
[Stored]
public sealed partial class LocalizationData : DataAsset
{
    [Stored]
    public sealed partial class Font
    {
        /// <summary>The authored font: the one that texts use as long as no language replaces it.</summary>
        public FontAsset? font;
        /// <summary>Provides characters that the font lacks, in every language.</summary>
        public FontAsset? fallback;
        /// <summary>The materials that texts with this font use.</summary>
        public Material[] materials = [];
        /// <summary>For each language, the alias of its <see cref="LocalizationFontData"/>.</summary>
        public string[] localizations = [];
    }

    /// <summary>The languages in lower case, such as "pt-br".</summary>
    public string[] locales = [];
    public Font[] fonts = [];
}

/// <summary>
/// A language's own font, with replacements for the materials in <see cref="LocalizationData.Font.materials"/>, in the same order.
/// </summary>
[Stored]
public sealed partial class LocalizationFontData : DataAsset
{
    public FontAsset? font;
    public Material[] materials = [];
}

/// <summary>Data of the content tools. The game doesn't read it.</summary>
[Stored]
public sealed partial class LocalizationTextStaticData : DataAsset;

/// <inheritdoc cref="LocalizationTextStaticData"/>
[Stored]
public sealed partial class LocalizationTextStaticPrefixData : DataAsset;
