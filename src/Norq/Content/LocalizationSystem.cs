using System;
using System.Collections;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using Engine;
using Norq.Archive;

namespace Norq.Localization;

/// <summary>
/// The game's texts in the player's language: at first those built into the program, later those from the content archive.
/// Scripts can set texts that override both.
/// </summary>
public sealed partial class LocalizationSystem : IGlobalSystem
{
    public const string EMPTY = "EMPTY";
    const string BUILT_IN = "_Fonts/immutable_text.", CONTENT = "common_text.";

    string _locale = "cn";
    Dictionary<string, string> _localizations = [];
    Dictionary<string, string> _localizationsCsvPatch = [];
    readonly HashSet<string> _missing = [];
    bool _hasContent;

    public static LocalizationSystem Instance { get; private set; } = null!;

    public void OnInitialize() => Instance = this;

    public IEnumerator OnReset()
    {
        Clear();
        yield break;
    }

    public string GetLocale() => _locale;

    /// <summary>
    /// Loads the built-in texts of the start screens, which are available before any content. Keeps texts that scripts have set.
    /// </summary>
    public void SetImmutableLocale(string locale)
    {
        Clear();
        _locale = locale.ToLowerInvariant();
        Load(BUILT_IN + "nqi", $"{BUILT_IN}{_locale}.nqt", BuiltIn);
    }

    /// <summary>Loads texts, fonts and sprites from the content archive. Removes texts set by scripts.</summary>
    public void SetLocale(string locale)
    {
        Clear();
        _locale = locale.ToLowerInvariant();
        _localizationsCsvPatch = [];
        ArchiveSystem archive = ArchiveSystem.Instance;
        Load(CONTENT + "nqi.bytes", $"{CONTENT}{_locale}.nqt.bytes", archive.Fetch);
        LoadFonts(archive);
    }

    /// <summary>
    /// Sets texts that override the loaded ones, and removes those that were set before. In the given text, U+0001 separates entries, and
    /// U+0002 separates a key from its text.
    /// </summary>
    public void GenerateCsvPathTable(string text) => _localizationsCsvPatch = LocalizationUtil.GenerateLocalizationCsvPatchTable(text);

    /// <summary>Returns <see cref="EMPTY"/> if the key has no text.</summary>
    public string GetText(string key)
    {
        if (TryGetText(key, out string? text)) return text;
        ReportMissing(key);
        return EMPTY;
    }

    public bool TryGetText(string key, [NotNullWhen(true)] out string? text) =>
        _localizationsCsvPatch.TryGetValue(key, out text) || _localizations.TryGetValue(key, out text);
    public bool Contains(string key) => TryGetText(key, out _);

    /// <summary>
    /// Logs a missing key, but only once until texts are loaded again. Before the content's texts are loaded, missing keys are normal and
    /// aren't logged.
    /// </summary>
    internal void ReportMissing(string key)
    {
        if (_hasContent && _missing.Add(key)) Log.Warning("Localization", $"There is no text \"{key}\" in \"{_locale}\".");
    }

    void Load(string index, string texts, Func<string, byte[]> read)
    {
        _localizations = [];
        _missing.Clear();
        _hasContent = index.StartsWith(CONTENT, StringComparison.Ordinal);
        _localizations = LocalizationUtil.GenerateLocalizationTable(read(index), read(texts), index, texts);
    }

    static byte[] BuiltIn(string name) => Resources.Load<TextAsset>(name)?.bytes
        ?? throw new System.IO.FileNotFoundException($"There are no built-in texts {name}");
}
