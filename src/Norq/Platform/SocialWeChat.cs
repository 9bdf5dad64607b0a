using System;
using System.Collections.Generic;
using System.Text;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>Signs in with WeChat, using a code that the phone has received. If any step fails, the player is signed out.</summary>
sealed class SocialWeChat
{
    public static SocialWeChat Instance { get; } = new();

    public Action<string>? onSignIn, onSignOut;

    static string appId => Platform.GetGameConfig("WechatAppId") ?? "";
    static string appSecretKey => Platform.GetGameConfig("WechatAppSecret") ?? "";

    /// <summary>Host name without a scheme. If the settings contain none, nothing is sent.</summary>
    static string host => Settings.Get("wechatHost", "");

    /// <summary>Times are in seconds since 1970.</summary>
    struct WechatSave
    {
        public string accessToken, refreshToken, openid;
        public int accessTokenExpireTime, updateRefreshTokenTime;
    }

    public void RequestAccessToken(string code) => Request("/sns/oauth2/access_token", reply =>
    {
        SaveData(reply);
        DoGetMe();
    }, ("appid", appId), ("secret", appSecretKey), ("code", code), ("grant_type", "authorization_code"));

    public void SignOut(Action<string>? complete)
    {
        onSignOut = complete;
        Store(new WechatSave { accessToken = "", refreshToken = "", openid = "" });
        onSignOut?.Invoke("");
    }

    void DoGetMe()
    {
        WechatSave save = Load();
        Request("/sns/userinfo", reply =>
        {
            string? identifier = reply.GetIfAvailable<string>("unionid");
            onSignIn?.Invoke(SocialService.ComposeSignResult(SocialPlatform.WeChat, identifier, save.accessToken, null, null));
        }, ("access_token", save.accessToken), ("openid", save.openid));
    }

    void Request(string path, Action<Dictionary<string, object?>> succeeded, params (string Key, string Value)[] query)
    {
        if (host.Length == 0)
        {
            SignOut(null);
            return;
        }
        var uri = new StringBuilder("https://").Append(host).Append(path);
        for (int i = 0; i < query.Length; i++)
            uri.Append(i == 0 ? '?' : '&').Append(query[i].Key).Append('=').Append(Uri.EscapeDataString(query[i].Value));
        Platform.WebGet(uri.ToString(), null, null, (code, body) =>
        {
            if (code == 200 && body != null
                && Json.TryReadObject(Encoding.UTF8.GetString(body), out Dictionary<string, object?> reply)
                && reply.GetIfAvailable<int>("errcode") == 0) succeeded(reply);
            else SignOut(null);
        });
    }

    internal static void SaveData(Dictionary<string, object?> reply)
    {
        int now = (int)DateTimeExtensions.GetTimeStamp();
        WechatSave save = Load();
        save.accessToken = reply.GetIfAvailable<string>("access_token") ?? "";
        save.accessTokenExpireTime = now + reply.GetIfAvailable<int>("expires_in");
        save.refreshToken = reply.GetIfAvailable<string>("refresh_token") ?? "";
        save.updateRefreshTokenTime = now;
        if (reply.ContainsKey("openid")) save.openid = reply.GetIfAvailable<string>("openid") ?? "";
        Store(save);
    }

    static WechatSave Load()
    {
        var save = new WechatSave
        {
            accessToken = TokenStore.Load("accessToken"), refreshToken = TokenStore.Load("refreshToken"),
            openid = Preferences.GetString("openid"),
            accessTokenExpireTime = Preferences.GetInt("accessTokenExpireTime"),
            updateRefreshTokenTime = Preferences.GetInt("updateRefreshTokenTime"),
        };
        LogState("wechat Load", save);
        return save;
    }

    static void Store(in WechatSave save)
    {
        TokenStore.Save("accessToken", save.accessToken);
        TokenStore.Save("refreshToken", save.refreshToken);
        Preferences.SetString("openid", save.openid);
        Preferences.SetInt("accessTokenExpireTime", save.accessTokenExpireTime);
        Preferences.SetInt("updateRefreshTokenTime", save.updateRefreshTokenTime);
        Preferences.Save();
        LogState("wechat save", save);
    }

    /// <summary>Logs everything except the tokens.</summary>
    static void LogState(string what, in WechatSave save) =>
        Log.Info("", $"{what} {save.openid} {save.accessTokenExpireTime} {save.updateRefreshTokenTime}");
}
