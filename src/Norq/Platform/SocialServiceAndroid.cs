using System;
using Engine;

namespace Norq.PlatformServices;

/// <summary>Signs in with the accounts that the phone supports: phone numbers and Google accounts. The phone replies by message.</summary>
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
