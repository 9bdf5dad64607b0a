using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>
/// Keeps the texts that open an account, enciphered. Earlier versions left them readable in the preferences;
/// those still count until the next save.
/// </summary>
static class TokenStore
{
    public static string Load(string key) => PlayerData.Load(key, null) ?? Preferences.GetString(key);

    public static void Save(string key, string? token)
    {
        PlayerData.Save(key, token ?? "");
        Preferences.DeleteKey(key);
    }
}
