using System;
using Engine;

namespace Norq.PlatformServices;

/// <summary>
/// Replaces the phone's sign-in service on devices that have none.
/// Signing in with Google always fails. For other ways to sign in, the callback is never called: scripts handle these themselves.
/// </summary>
[Stored]
sealed partial class SocialServiceStandAlone : SocialService
{
    public override bool IsAvailable(SocialPlatform platform) =>
        platform == (Platform.VersionHaveFeature("cn") ? SocialPlatform.SMSCode : SocialPlatform.Google);

    public override bool IsAuthenticated(SocialPlatform platform) => false;

    public override void SignIn(SocialPlatform platform, string? payload, Action<string?>? complete)
    {
        Platform.ReplaceCallback(ref signInTag, complete);
        if (platform == SocialPlatform.Google) SignInFinished(platform, signInTag, "not supported");
    }

    public override void SignOut(SocialPlatform platform, Action<string?>? complete)
    {
        Platform.ReplaceCallback(ref signOutTag, complete);
        SignOutFinished(platform, signOutTag, null);
    }
}
