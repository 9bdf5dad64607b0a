using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>
/// Stores login tokens encrypted. Earlier versions stored them unencrypted in the preferences. Those are still used until the next save.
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
