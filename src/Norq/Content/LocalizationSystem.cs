namespace Norq.Localization;

/// <summary>The game's texts in the player's language.</summary>
public sealed partial class LocalizationSystem : IGlobalSystem
{
    public static LocalizationSystem Instance { get; private set; } = null!;

    public void OnInitialize() => Instance = this;

    public string GetText(string key) => key;

    /// <summary>The language of the texts that are built into the program.</summary>
    public void SetImmutableLocale(string locale) { }
}
