using System.Globalization;
using Engine;

namespace Norq.PlatformServices;

// Messages from the phone, which calls these methods by name, each with one text.
sealed partial class UtilService
{
    public void FacebookDidFinishSignIn(string json) => SocialFacebook.Instance.FacebookDidFinishSignIn(json);
    public void FacebookDidFinishSignOut(string text) => SocialFacebook.Instance.FacebookDidFinishSignOut();
    public void NotifyWechatLoginSucess(string code) => SocialWeChat.Instance.RequestAccessToken(code);
    public void NotifyWechatLoginFail(string text) => SocialWeChat.Instance.SignOut(null);

    public void NotifyOnSaveScreenshot(string text) => Platform.OnSaveScreenshot?.Invoke(text);

    string? _advertiseId;

    /// <summary>Receives the device's advertising id, which the phone sends after <see cref="NotifyGameInit"/>.</summary>
    public void NotifyAdvertiseId(string text)
    {
        _advertiseId = text;
        Platform.OnRequestAdvertiseId?.Invoke(text);
    }

    /// <summary>Delivers the advertising id again, for callbacks that were set after the phone had already sent it.</summary>
    public void RequestAdvertiseId()
    {
        if (_advertiseId != null) AndroidUtils.Reply(nameof(NotifyAdvertiseId), _advertiseId);
    }

    public void NotifyOnScanQRCode(string text) => Platform.OnScanQRCode?.Invoke(text);
    public void NotifyAppReview(string text) => Platform.AppReviewCallback?.Invoke(text);
    public void NotifyCompleteUserConsent(string text) => Platform.MarkCompleteUserConsent();

    public void NotifyAIHelpUnReadMsgCount(string number)
    {
        Log.Info("", "NotifyAIHelpUnReadMsgCount " + number);
        Preferences.SetInt("AIHELP_UNREAD_MSG_NUM", ReadCount(number));
        Platform.OnUpdateAIHelpRedPoint?.Invoke();
    }

    public void NotifyAIHelpUnReadOperation(string number)
    {
        Log.Info("", "NotifyAIHlepUnReadOperation " + number);
        Preferences.SetInt("AIHELP_UNREAD_OPERATION", ReadCount(number));
    }

    public void NotifyTapMomentUnReadMsgCount(string number)
    {
        Log.Info("", "NotifyTapMomentUnReadMsgCount " + number);
        Preferences.SetInt("TAP_MOMENT_UNREAD_NUM", ReadCount(number));
    }

    static int ReadCount(string text) => int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int count) ? count : 0;
}
