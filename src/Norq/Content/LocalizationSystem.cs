using System.Collections;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using Engine;
using Norq.Archive;

namespace Norq.Localization;

/// <summary>
/// The game's texts in the player's language: first those that are built into the program, later those of the content archive. What scripts supply
/// as a patch overrides both.
/// </summary>
public sealed partial class LocalizationSystem : IGlobalSystem
{
    public const string EMPTY = "EMPTY";
    const string BUILT_IN = "_Fonts/immutable_text.", CONTENT = "common_text.";

    string _locale = "cn";
    Dictionary<string, string> _localizations = [];
    Dictionary<string, string> _localizationsCsvPatch = [];

    public static LocalizationSystem Instance { get; private set; } = null!;

    public void OnInitialize() => Instance = this;

    public IEnumerator OnReset()
    {
        Clear();
        yield break;
    }

    public string GetLocale() => _locale;

    /// <summary>Texts of the start screens, which are there before any content. A patch stays.</summary>
    public void SetImmutableLocale(string locale)
    {
        Clear();
        _locale = locale.ToLowerInvariant();
        _localizations = [];
        _localizations = LocalizationUtil.GenerateLocalizationTable(BuiltIn("nqi"), BuiltIn(_locale + ".nqt"));
    }

    /// <summary>Texts, fonts and pictures from the content archive. A patch ends.</summary>
    public void SetLocale(string locale)
    {
        Clear();
        _locale = locale.ToLowerInvariant();
        _localizations = [];
        _localizationsCsvPatch = [];
        ArchiveSystem archive = ArchiveSystem.Instance;
        _localizations = LocalizationUtil.GenerateLocalizationTable(archive.Fetch(CONTENT + "nqi.bytes"), archive.Fetch($"{CONTENT}{_locale}.nqt.bytes"));
        LoadFonts(archive);
    }

    /// <summary>Replaces the patch by one in which U+0001 separates entries and U+0002 a key from its text.</summary>
    public void GenerateCsvPathTable(string text) => _localizationsCsvPatch = LocalizationUtil.GenerateLocalizationCsvPatchTable(text);

    /// <summary><see cref="EMPTY"/> for a key without text.</summary>
    public string GetText(string key) => TryGetText(key, out string? text) ? text : EMPTY;
    public bool TryGetText(string key, [NotNullWhen(true)] out string? text) => _localizationsCsvPatch.TryGetValue(key, out text) || _localizations.TryGetValue(key, out text);
    public bool Contains(string key) => TryGetText(key, out _);

    static byte[] BuiltIn(string kind) =>
        Resources.Load<TextAsset>(BUILT_IN + kind)?.bytes ?? throw new System.IO.FileNotFoundException($"There are no built-in texts {BUILT_IN}{kind}");
}
