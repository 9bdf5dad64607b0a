using System;
using System.Collections.Generic;
using System.Security.Cryptography;
using System.Text;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Local accounts that replace those of the phone. Players sign in by entering the name of their account.
/// </summary>
static class PhoneAccounts
{
    static readonly HashSet<string> s_signedIn = [];

    public static void Install()
    {
        PhoneClass accounts = PhoneClass.Of("sns.GameServiceHandler");
        accounts["isAvailable"] = _ => true;
        accounts["isAuthenticated"] = a => s_signedIn.Contains(a.Text(0));
        accounts.Do("signIn", a =>
        {
            string platform = a.Text(0);
            PhoneDialogs.Ask("Sign in", $"This machine's {platform} account:", "name", isSecret: false, ["Sign in", "Cancel"],
                (button, name) => Finish(platform, button == "Sign in" ? name.Trim() : ""));
        });
        accounts.Do("signOut", a =>
        {
            s_signedIn.Remove(a.Text(0));
            AndroidUtils.Reply("SnsGameServiceDidFinishSignOut", ("platform", a.Text(0)));
        });
    }

    static void Finish(string platform, string name)
    {
        if (name.Length == 0)
        {
            AndroidUtils.Reply("SnsGameServiceDidFinishSignIn", ("platform", platform), ("error", "canceled"));
            return;
        }
        s_signedIn.Add(platform);
        AndroidUtils.Reply("SnsGameServiceDidFinishSignIn", ("platform", platform), ("identifier", name),
            ("token", MakeToken(platform, name)), ("email", name.Contains('@') ? name : ""));
    }

    /// <summary>Derives the token from the device's identifier, so that it doesn't have to be stored and differs between devices.</summary>
    static string MakeToken(string platform, string name)
    {
        byte[] key = Encoding.UTF8.GetBytes(DeviceInfo.GetUniverseUniqueIdentifier());
        return Convert.ToHexStringLower(HMACSHA256.HashData(key, Encoding.UTF8.GetBytes($"{platform}/{name}")));
    }
}
