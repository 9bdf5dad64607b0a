/*
 * Checks how the game's language is chosen from the stored preference and the device's locale,
 * which the tests set through the environment variable LC_ALL. Both outlive a test, so Dispose
 * puts the variable back and deletes the preference.
 */
using System;
using Engine;
using Xunit;

namespace Norq.Tests;

public sealed class LanguageTests : IDisposable
{
    const string STORED = "!SETTINGS_USER_LAN";
    readonly string? _locale = Environment.GetEnvironmentVariable("LC_ALL");

    public void Dispose()
    {
        Environment.SetEnvironmentVariable("LC_ALL", _locale);
        Preferences.DeleteKey(STORED);
    }

    [Theory]
    [InlineData("zh_CN.UTF-8", "cn", "cn")]
    [InlineData("zh_TW.UTF-8", "zh", "en")]
    [InlineData("ko_KR", "ko", "en")]
    [InlineData("C", "en", "en")]
    public void The_default_language_is_the_devices_if_the_game_has_it(string locale, string device, string game) => TestEngine.Run(() =>
    {
        Environment.SetEnvironmentVariable("LC_ALL", locale);
        // Without a stored value, reading Envs.Lan falls back to the device's language, or to "en"
        // as for "zh" and "ko", and stores the result.
        Preferences.DeleteKey(STORED);
        Assert.Equal(device, Envs.DeviceLan);
        Assert.Equal(game, Envs.Lan);
        Assert.Equal(game, Preferences.GetString(STORED));
    });

    [Fact]
    public void A_stored_language_that_the_game_no_longer_has_is_kept() => TestEngine.Run(() =>
    {
        Environment.SetEnvironmentVariable("LC_ALL", "zh_CN");
        Preferences.SetString(STORED, "ru");
        // "ru" is passed over in favour of the device's language, but reading doesn't overwrite
        // it.
        Assert.Equal("cn", Envs.Lan);
        Assert.Equal("ru", Preferences.GetString(STORED));
        Envs.Lan = "en";
        Assert.Equal("en", Envs.Lan);
    });
}
