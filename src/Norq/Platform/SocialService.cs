using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>
/// Base class for signing in and out with accounts of other services.
/// A new request replaces a pending one of the same kind, whose callback is then never called.
/// </summary>
[Stored]
partial class SocialService : Component
{
    readonly HashSet<SocialPlatform> _signedIn = [];
    protected string signInTag = "", signOutTag = "";
    string _notifyTag = "";

    public virtual bool IsAvailable(SocialPlatform platform) => false;
    public virtual bool IsAuthenticated(SocialPlatform platform) => _signedIn.Contains(platform);

    /// <param name="complete">Receives the result as JSON, see <see cref="ComposeSignResult"/>.</param>
    public virtual void SignIn(SocialPlatform platform, string? payload, Action<string?>? complete)
    {
        Platform.ReplaceCallback(ref signInTag, complete);
        SignInFinished(platform, signInTag, NotSupported(platform));
    }

    /// <param name="complete">Receives an error, or null.</param>
    public virtual void SignOut(SocialPlatform platform, Action<string?>? complete)
    {
        Platform.ReplaceCallback(ref signOutTag, complete);
        SignOutFinished(platform, signOutTag, NotSupported(platform));
    }

    /// <summary>Sets the callback for all later notifications from the account services.</summary>
    public void RegisterNotify(Action<string?>? complete) => Platform.ReplaceCallback(ref _notifyTag, complete);

    // The methods that begin with SnsGameService are called by name when the phone's native code sends a message.

    public void SnsGameServiceDidFinishSignIn(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        SignInFinished(ReadPlatform(reply), signInTag, reply.GetIfAvailable<string>("error"), reply.GetIfAvailable<string>("identifier"),
            reply.GetIfAvailable<string>("token"), reply.GetIfAvailable<string>("email"));
    }

    public void SnsGameServiceDidFinishSignOut(string json) => SignOutFinished(ReadPlatform(Json.ReadObject(json)), signOutTag, null);

    /// <summary>The notification may contain private data, so it isn't logged.</summary>
    public void SnsGameServiceNotify(string json)
    {
        Action<string?>? callback = Platform.ConsumeCallback(_notifyTag, keep: true);
        Log.Info("SocialService", $"SnsGameServiceNotify got ***, callback != null ? {callback != null}");
        callback?.Invoke(json);
    }

    static SocialPlatform ReadPlatform(Dictionary<string, object?> reply)
    {
        string? name = reply.GetIfAvailable<string>("platform");
        if (!Enum.TryParse(name, out SocialPlatform platform) || platform.ToString() != name)
            throw new FormatException($"Unknown account platform \"{name}\".");
        return platform;
    }

    protected static string NotSupported(SocialPlatform platform) => $"[SNService] {platform} has not been supported.";

    protected void SignInFinished(SocialPlatform platform, string tag, string? error,
        string? passport = null, string? token = null, string? email = null)
    {
        if (string.IsNullOrEmpty(error))
        {
            Log.Info("SocialService", $"SignInFinished {platform}.");
            if (platform != SocialPlatform.Unknown) _signedIn.Add(platform);
        }
        else Log.Warning("SocialService", $"SignInFinished error {error}.");
        Platform.ConsumeCallback(tag)?.Invoke(ComposeSignResult(platform, passport, token, email, error));
    }

    protected void SignOutFinished(SocialPlatform platform, string tag, string? error)
    {
        if (string.IsNullOrEmpty(error))
        {
            Log.Info("SocialService", $"SignOutFinished {platform}.");
            _signedIn.Remove(platform);
        }
        else Log.Warning("SocialService", $"SignOutFinished error {error}.");
        Platform.ConsumeCallback(tag)?.Invoke(error);
    }

    /// <summary>Returns the result as JSON, without empty values.</summary>
    public static string ComposeSignResult(SocialPlatform platform, string? passport, string? token, string? email, string? error)
    {
        var result = new Dictionary<string, object?> { ["PassportType"] = platform.ToString() };
        if (!string.IsNullOrEmpty(error)) result["Error"] = error;
        if (!string.IsNullOrEmpty(passport)) result["Passport"] = passport;
        if (!string.IsNullOrEmpty(token)) result["Token"] = token;
        if (!string.IsNullOrEmpty(email)) result["Email"] = email;
        return Json.Write(result);
    }
}
