using System;
using System.Diagnostics.CodeAnalysis;
using Engine;

namespace Norq;

// The languages of the player and of the device. For some languages, the game has codes of its own, such as "cn", "jp" and "kr".
public partial class Platform
{
    const string LANGUAGE = "!SETTINGS_USER_LAN";

    /// <summary>
    /// Codes by language number: 6 is Chinese, 10 English, 40 and 41 are simplified and traditional Chinese, 42 is unknown.
    /// </summary>
    static readonly string[] s_languages =
    [
        "af", "ar", "eu", "be", "bg", "ca", "cn", "cs", "da", "nl", "en", "et", "fo", "fi", "fr", "de", "el", "he", "hu", "is", "id", "it",
        "ja", "ko", "lv", "lt", "no", "pl", "pt", "ro", "ru", "en", "sk", "sl", "es", "sv", "th", "tr", "uk", "vi", "cn", "zh", "en", "en",
    ];

    static readonly string[] SupportedLanguage_en = ["en", "cn"], SupportedLanguage_jp = ["jp"];

    static readonly string[] PendingSupportLanguage_en = ["ru", "es", "pt"], PendingSupportLanguage_jp = [];

    public static string[] SupportedLanguage => Envs.BundleIdentifier.Contains("jp") ? SupportedLanguage_jp : SupportedLanguage_en;

    /// <summary>Languages that the game doesn't support yet.</summary>
    public static string[] PendingSupportLanguage =>
        Envs.BundleIdentifier.Contains("jp") ? PendingSupportLanguage_jp : PendingSupportLanguage_en;

    /// <summary>
    /// The player's stored language. If there is none, or the game doesn't support it:
    /// the device's language, or else the first supported one.
    /// </summary>
    [AllowNull]
    public static string Lan
    {
        get
        {
            string stored = Preferences.GetString(LANGUAGE, "");
            if (stored.Length > 0 && SupportedLanguage.Contains(stored)) return stored;
            string code = DeviceLanToGameLan(DeviceLan);
            if (!SupportedLanguage.Contains(code)) code = SupportedLanguage.Length > 0 ? SupportedLanguage[0] : "en";
            if (stored.Length == 0) Lan = code;
            return code;
        }
        set
        {
            Preferences.SetString(LANGUAGE, value);
            Preferences.Save();
        }
    }

    public static string DeviceLan => GetLanguageIdentifier(SystemLanguage());
    [return: NotNullIfNotNull(nameof(code))]
    public static string? DeviceLanToGameLan(string? code) => code switch { "ko" => "kr", "ja" => "jp", _ => code };
    public static string GetLanguageIdentifier(int language) => (uint)language < (uint)s_languages.Length ? s_languages[language] : "en";

    public static string GetFullLanguageName(string? code) => code switch
    {
        "cn" => "simplified chinese", "zh" => "traditional chinese", "ru" => "russian", "kr" => "korean",
        "fr" => "french", "de" => "german", "jp" => "japanese", _ => "english",
    };

    /// <summary>Converts a language code of the game to the language code that the customer service uses.</summary>
    internal static string GetAIHelpLanguageName(string code) => code switch
    {
        "id" or "vi" or "th" or "es" or "it" or "tr" or "ru" or "fr" or "de" or "ar" or "pt" => code,
        "zh" => "zh_TW", "cn" => "zh_CN", "my" => "ms_MY", "kr" => "ko", "jp" => "ja", _ => "en",
    };

    /// <summary>
    /// Reads the language from the environment, where Linux desktops set it, for example to "zh_TW.UTF-8". Windows has a setting instead.
    /// </summary>
    static int SystemLanguage()
    {
        string locale = "";
        foreach (string name in (string[])["LC_ALL", "LC_MESSAGES", "LANG"])
            if (locale.Length == 0) locale = Environment.GetEnvironmentVariable(name) ?? "";
        if (locale.Length == 0) locale = Window.systemLocale;
        if (locale.StartsWith("zh", StringComparison.Ordinal))
            return locale.StartsWith("zh_TW", StringComparison.Ordinal) || locale.StartsWith("zh_HK", StringComparison.Ordinal) ? 41 : 40;
        int language = locale.Length >= 2 ? Array.IndexOf(s_languages, locale[..2]) : -1;
        return language >= 0 ? language : 42;
    }
}
