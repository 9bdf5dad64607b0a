using System;
using Engine;

namespace Norq.PlatformServices;

/// <summary>Signs the player in and out with a phone number or a Google account, through the phone's native code.</summary>
[Stored]
sealed partial class SocialServiceAndroid : SocialService
{
    public const string HANDLER = "sns.GameServiceHandler";

    readonly PhoneClass _plugin = AndroidUtils.GetInstance(HANDLER)!;

    public override bool IsAvailable(SocialPlatform platform) =>
        IsHandled(platform) && _plugin.Call<bool>("isAvailable", platform.ToString());

    public override bool IsAuthenticated(SocialPlatform platform) =>
        IsAvailable(platform) && _plugin.Call<bool>("isAuthenticated", platform.ToString());

    public override void SignIn(SocialPlatform platform, string? payload, Action<string?>? complete)
    {
        if (!IsHandled(platform))
        {
            base.SignIn(platform, payload, complete);
            return;
        }
        Platform.ReplaceCallback(ref signInTag, complete);
        _plugin.Call("signIn", platform.ToString(), payload);
    }

    public override void SignOut(SocialPlatform platform, Action<string?>? complete)
    {
        if (!IsHandled(platform))
        {
            base.SignOut(platform, complete);
            return;
        }
        Platform.ReplaceCallback(ref signOutTag, complete);
        _plugin.Call("signOut", platform.ToString());
    }

    static bool IsHandled(SocialPlatform platform) => platform is SocialPlatform.PhoneNumber or SocialPlatform.Google;
}
