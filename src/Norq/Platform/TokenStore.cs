using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>
/// Stores login tokens encrypted. Tokens that earlier versions stored unencrypted in the
/// preferences are still read, until the next save deletes them.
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
