using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>The Facebook identity that the phone reported last. The token is stored encrypted.</summary>
sealed class SocialFacebook
{
    const string SAVE_FACEBOOK_ID = "SAVE_FACEBOOK_ID", SAVE_FACEBOOK_EMAIL = "SAVE_FACEBOOK_EMAIL";
    const string SAVE_FACEBOOK_BUSINESS_TOKEN = "SAVE_FACEBOOK_BUSINESS_TOKEN";

    public static SocialFacebook Instance { get; } = new();

    public Action<string>? onSignIn, onSignOut;

    public void FacebookDidFinishSignIn(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        string? identifier = reply.GetIfAvailable<string>("identifier"), email = reply.GetIfAvailable<string>("email");
        string? token = reply.GetIfAvailable<string>("token");
        if (!string.IsNullOrEmpty(reply.GetIfAvailable<string>("error")))
        {
            onSignOut?.Invoke("");
            return;
        }
        Preferences.SetString(SAVE_FACEBOOK_ID, identifier);
        TokenStore.Save(SAVE_FACEBOOK_BUSINESS_TOKEN, token);
        Preferences.SetString(SAVE_FACEBOOK_EMAIL, email);
        Preferences.Save();
        // Unlike for other accounts, the token is passed as the passport, and the identifier as the token.
        onSignIn?.Invoke(SocialService.ComposeSignResult(SocialPlatform.Facebook, token, identifier, email, null));
    }

    public void FacebookDidFinishSignOut() { }
}
