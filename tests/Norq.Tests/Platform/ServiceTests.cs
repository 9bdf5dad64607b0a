/*
 * Checks the services that talk to the phone: alerts, sign-in, notifications, safe area, customer
 * service and the photo album. Tests run inside Services.Run. PhoneCalls replaces chosen phone
 * methods and records their calls as text, and Services.Send plays the phone's reply and runs a
 * frame to deliver it. A typical test therefore calls Platform, compares the recorded call, sends
 * a reply and then looks at what the callbacks received. Recorded calls have ' in place of ",
 * which explains the quoting in the expected texts.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;
using Norq.PlatformServices;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Platforms;

public class ServiceTests
{
    [Fact]
    public void Alerts_call_their_own_callbacks_in_any_order() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("ui.UiHandler", "showAlertDialogWithMultipleButtons");
        var received = new List<string?>();
        Platform.ShowAlertDialog("t", "m", "", button => received.Add("first " + button));
        Platform.ShowAlertDialog("t", "m", "Yes", "No", button => received.Add("second " + button));
        Platform.ShowAlertDialog("t", null, null, null);
        // The tag is the last argument. Splitting a call that ends in ,'x'] at the quotes leaves x
        // next to last and ] last.
        string[] tags = [.. phone.Select(call => call.Split('\'')[^2])];
        // An empty button text becomes Ok. The buttons travel as JSON text inside a JSON string,
        // so their quotes are escaped.
        Assert.Equal($"showAlertDialogWithMultipleButtons['t','m','[\\'Ok\\']','{tags[0]}']", phone[0]);
        Assert.Contains("[\\'Yes\\',\\'No\\']", phone[1]);
        // Without a callback the tag is empty.
        Assert.EndsWith("[\\'Ok\\']','']", phone[2]);
        // The replies come in reverse order, so only the tag can pair them with their callbacks.
        // The repeated last reply finds its callback already consumed and adds nothing.
        Services.Send("AlertDialogClosed", $"{{'button-pressed': 'No', 'caller': '{tags[1]}'}}");
        Services.Send("AlertDialogClosed", $"{{'button-pressed': 'Ok', 'caller': '{tags[0]}'}}");
        Services.Send("AlertDialogClosed", $"{{'button-pressed': 'Ok', 'caller': '{tags[0]}'}}");
        Assert.Equal(["second No", "first Ok"], received);
    });

    [Fact]
    public void Only_the_callback_of_the_last_sign_in_is_called() => Services.Run(() =>
    {
        using PhoneCalls phone = new PhoneCalls("sns.GameServiceHandler", "signIn", "signOut").Answer("isAuthenticated", true);
        var received = new List<string?>();
        // Both requests reach the phone, but the second replaces the callback of the first, so
        // "old" must not appear.
        Platform.SignIn(SocialPlatform.Google, "p", text => received.Add("old"));
        Platform.SignIn(SocialPlatform.Google, "p", received.Add);
        // A reply for an unknown platform is ignored and must not use up the waiting callback,
        // which the next reply still needs.
        Services.Send("SnsGameServiceDidFinishSignIn", "{'platform': 'Nowhere'}");
        Services.Send("SnsGameServiceDidFinishSignIn", "{'platform': 'Google', 'identifier': 'me', 'token': 't', 'email': '', 'error': ''}");
        // The empty email and error are left out of the result.
        Assert.Equal(["""{"PassportType":"Google","Passport":"me","Token":"t"}"""], received);
        Assert.True(Platform.IsAuthenticated(SocialPlatform.Google));

        received.Clear();
        // Unsupported platforms are answered without a phone call, as the list of calls below
        // shows. Sign-in reports the error inside JSON, sign-out as plain text, and null stands
        // for a successful sign-out.
        Platform.SignIn(SocialPlatform.Apple, "", received.Add);
        Platform.SignOut(SocialPlatform.WeChat, received.Add);
        Platform.SignOut(SocialPlatform.Google, received.Add);
        Services.Send("SnsGameServiceDidFinishSignOut", "{'platform': 'Google'}");
        Assert.Equal(
            [
                """{"PassportType":"Apple","Error":"[SNService] Apple has not been supported."}""",
                "[SNService] WeChat has not been supported.", null,
            ], received);
        Assert.Equal(["signIn['Google','p']", "signIn['Google','p']", "isAuthenticated['Google']", "signOut['Google']"], phone);
        Assert.False(Platform.IsAvailable(SocialPlatform.Facebook));
    });

    [Fact]
    public void Notifications_in_the_first_frame_are_delivered_after_it() => Services.Run(() =>
    {
        var received = new List<string>();
        void FinishRegistration(string? token, string? error) => received.Add($"{token}/{error}");
        void Receive(CrossPlatformNotification notification) =>
            received.Add($"{notification.AlertBody} {notification.FireDate:s} {notification.UserInfo!["data"]}");
        NotificationService.DidFinishRegisterForRemoteNotificationEvent += FinishRegistration;
        NotificationService.DidLaunchWithLocalNotificationEvent += Receive;
        try
        {
            // The service is called directly because Services.Send would run a frame, and this
            // test needs the state before the first one.
            NotificationService service = SceneObject.Find(AndroidUtils.SERVICES)!.GetComponent<NotificationService>()!;
            service.DidRegisterRemoteNotification("token");
            service.DidReceiveLocalNotification(
                """{"content_text": "hi", "fire-date": 1000, "user_info": {"data": "k"}, "is-launch-notification": true}""");
            // Both handlers are already subscribed, yet nothing may arrive before a frame has run.
            Assert.Empty(received);
            TestEngine.Frame();
            TestEngine.Frame();
            // The fire date counts milliseconds since 1970, so 1000 is one second past midnight.
            // Nothing follows the slash because registration brought no error.
            Assert.Equal(["token/", "hi 1970-01-01T00:00:01 k"], received);
        }
        finally
        {
            NotificationService.DidFinishRegisterForRemoteNotificationEvent -= FinishRegistration;
            NotificationService.DidLaunchWithLocalNotificationEvent -= Receive;
        }
    }, isFirstFrame: true);

    [Fact]
    public void A_notification_is_sent_with_its_id_and_time() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("notification.NotificationHandler", "scheduleLocalNotification");
        DateTime before = DateTime.UtcNow;
        // Equal arguments must still give different ids, or the two notifications could not be
        // told apart.
        string first = Platform.ScheduleLocalNotification("k", "b", 60), second = Platform.ScheduleLocalNotification("k", "b", 60);
        Assert.NotEqual(first, second);
        Assert.Contains(second, phone[1]);
        // Takes the argument from between the brackets and turns ' back into ". It is a JSON
        // string that itself holds JSON, so it is wrapped as the value of p, read once to unescape
        // it and once more to parse it.
        string sent = phone[0][(phone[0].IndexOf('[') + 1)..^1].Replace("\\'", "\\\"").Replace('\'', '"');
        var payload = Json.ReadObject(Json.ReadObject($"{{\"p\": {sent}}}").GetIfAvailable<string>("p"));
        Assert.Equal(first, payload.GetIfAvailable<Dictionary<string, object?>>("user_info")!["np-notification-identifier"]);
        // The delay is in seconds: 60 becomes about 60,000 milliseconds. The range leaves one
        // millisecond for rounding and ten seconds for a slow run.
        Assert.InRange(payload.GetIfAvailable<long>("fire-date") - new DateTimeOffset(before).ToUnixTimeMilliseconds(), 59_999, 70_000);
    });

    /// <summary>
    /// The answer holds x, y, width and height separated by underscores. A fifth number is ignored,
    /// and with fewer than four the given area, 1 2 3 4, is returned unchanged.
    /// </summary>
    [Theory]
    [InlineData("10_20_300_400", 10, 20, 300, 400)]
    [InlineData("1.5_2_3_4_5", 1.5f, 2, 3, 4)]
    [InlineData("10_20_300", 1, 2, 3, 4)]
    [InlineData("", 1, 2, 3, 4)]
    public void The_device_may_correct_the_safe_area(string answer, float x, float y, float width, float height) => Services.Run(() =>
    {
        using PhoneCalls phone = new PhoneCalls("utils.NativeUtils").Answer("CustomAdjustSafeArea", answer);
        Assert.Equal(new Rect(x, y, width, height), Platform.CustomAdjustSafeArea(new Rect(1, 2, 3, 4)));
    });

    [Fact]
    public void Customer_service_receives_the_players_data() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("utils.NativeUtils", "SetUserInfo", "ShowAIHelp", "StartAIHelpUnreadMsgPolling");
        int updates = 0;
        Platform.OnUpdateAIHelpRedPoint = () => updates++;
        Services.Send("NotifyAIHelpUnReadMsgCount", "7");
        Assert.Equal(7, Preferences.GetInt("AIHELP_UNREAD_MSG_NUM"));
        // Text that is not a number is stored as 0 and still triggers the callback. The default of
        // 1 below tells a stored 0 from a missing entry.
        Services.Send("NotifyAIHelpUnReadMsgCount", "many");
        Assert.Equal((0, 2), (Preferences.GetInt("AIHELP_UNREAD_MSG_NUM", 1), updates));
        Services.Send("NotifyAIHelpUnReadOperation", "3");
        Services.Send("NotifyTapMomentUnReadMsgCount", "4");
        Assert.Equal((3, 4), (Preferences.GetInt("AIHELP_UNREAD_OPERATION"), Preferences.GetInt("TAP_MOMENT_UNREAD_NUM")));
        Services.Send("NotifyAIHelpInitOver", "");
        Services.Send("NotifyAIHelpInitOver", "");
        Assert.Equal(2, phone.Count);
        Assert.StartsWith("SetUserInfo['','unknown','", phone[0]);
        // The fields are joined by the character U+0001, which JSON writes as an escape, so the
        // recorded text is split at that escape. Fields without player data read unknown.
        string[] items = phone[0].Split("\\u0001");
        Assert.Equal(19, items.Length);
        Assert.Equal(["unknown", "unknown", "unknown", "unknown", "unknown"], items[1..6]);
        // The callback is static and would otherwise stay set for later tests.
        Platform.OnUpdateAIHelpRedPoint = null;
    });

    [Fact]
    public void Saved_render_textures_stay_in_the_data_folder() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("utils.NativeUtils", "SavePhoto");
        var texture = new RenderTexture(4, 2, 0);
        // Clear paints the current target, so the texture must be set first. Its red is checked
        // again in the decoded file.
        Graphics.SetTarget(texture);
        Graphics.Clear(new Color(1, 0, 0, 1));
        // Only the last part of the name is used, so up.png lands directly in the data folder. The
        // name ".." leaves no file name and throws instead.
        Platform.SaveRenderTextureToAlbum(texture, "d", "../../up.png", null);
        string path = Path.Combine(Platform.persistentDataPath, "up.png");
        Assert.Equal([$"SavePhoto['d','{path}']"], phone);
        byte[] pixels = ImageCodec.Decode(File.ReadAllBytes(path), out int width, out int height);
        Assert.Equal((4, 2, 255, 0), (width, height, pixels[0], pixels[1]));
        Assert.Throws<ArgumentException>(() => Platform.SaveRenderTextureToAlbum(texture, "d", "..", null));

        Platform.TakeScreenshotToAlbum("d", "shot", null);
        // The screenshot is not expected at once; it has three frames to be taken and passed on.
        // The extension .png is added to the name.
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        Assert.EndsWith("shot.png']", phone[^1]);
        Object.Destroy(texture);
    });
}
