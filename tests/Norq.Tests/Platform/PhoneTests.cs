/*
 * Calls the services that a phone would offer, such as packaged files, asset packs, notifications,
 * photos and analytics, and checks how the desktop program answers. Most replies come through
 * callbacks, not during the call, so a test first starts a request and then runs TestEngine.Frame
 * or Services.WaitFor until the reply is there. Settings, event handlers and the package folder
 * belong to the whole process, so tests that change them put them back. The later tests make the
 * same calls from Lua scripts, after ScriptApi.Bind.
 */
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Norq.Client;
using Norq.Lua;
using Norq.PlatformServices;
using Norq.Tests.Bindings;
using Norq.Tests.Lua;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Platforms;

/// <summary>Tests how the desktop program answers calls to a phone's services.</summary>
public class PhoneTests
{
    [Fact]
    public void Packaged_files_are_copied_once_unless_forced() => Services.Run(() =>
    {
        using TempFolder package = new(), target = new();
        // The open package is shared by the whole process, so the finally block opens this folder
        // again even if an assertion fails.
        string before = ApplicationPackage.Folder;
        package.Write(ApplicationPackage.NAME_LIST, "a\nb\nc\n");
        foreach (string name in (string[])["a", "b", "c"]) package.Write(name, "new");
        target.Write("a", "old");
        ApplicationPackage.Open(package.Path);
        try
        {
            // The target already has "a", so without force just "b" and "c" are copied: 2 files of
            // 3 bytes, 6 bytes in all. With force it is 3 files and 9 bytes, and "old" is
            // overwritten.
            Assert.Equal(("new:2:6", "old"), (Extract(target.Path, false), File.ReadAllText(target["a"])));
            Assert.Equal(("new:3:9", "new"), (Extract(target.Path, true), File.ReadAllText(target["a"])));
            // The list of names is read, but isn't copied itself.
            Assert.Equal(3, Directory.GetFiles(target.Path).Length);
            File.Delete(package["b"]);
            // A file that is listed but can't be found ends in an error that names it.
            Assert.Contains("b", Extract(target.Path, true));

            using var log = new LogLines();
            Assert.True(AndroidUtils.HaveInternalFile("a") && !AndroidUtils.HaveInternalFile("d"));
            // Two questions cause one log line, so the map of files is built once and then used
            // again.
            Assert.Equal(["construct file map 4"], log);
        }
        finally
        {
            ApplicationPackage.Open(before);
        }
    });

    /// <summary>
    /// Waits for the reply and shortens it to "new:count:bytes", or to the error's text if the
    /// reply has no "info".
    /// </summary>
    static string Extract(string folder, bool force)
    {
        Dictionary<string, object?>? reply = null;
        AndroidUtils.ExtractAssetFiles(folder, force, values => reply = values);
        Services.WaitFor(() => reply != null);
        var info = reply!.GetIfAvailable<Dictionary<string, object?>>("info");
        return info != null ? $"new:{info["num"]}:{info["size"]}" : reply!.GetIfAvailable<string>("error")!;
    }

    [Fact]
    public void Asset_packs_report_their_folder_and_are_copied_with_progress() => Services.Run(() =>
    {
        using TempFolder packs = new(), target = new();
        packs.Write("first/x/a", "1234");
        packs.Write("first/b", "1");
        // This setting names the folder in which each subfolder is one asset pack.
        Settings.Set("packs", packs.Path);
        var received = new List<string>();
        AndroidUtils.RequestPlayAssetPack("first", (key, data) => received.Add($"{key} {data}"));
        AndroidUtils.RequestPlayAssetPack("../first", (key, data) => received.Add($"{key} {data}"));
        AndroidUtils.RequestPlayAssetPack("none", (key, _) => received.Add(key!));
        // Not even a pack that is already there may be reported during the call; the answers come
        // with the next frame.
        Assert.Empty(received);
        TestEngine.Frame();
        // The progress counts bytes: 4 in x/a and 1 in b make 5 of 5. The pack's folder follows.
        Assert.Equal(["downloading 5_5", "completed " + packs["first"]], received[..2]);
        Assert.Equal("completed_no_pack", received[^1]);
        received.Clear();
        // Here the progress counts files, not bytes, so two files give 1/2 and 2/2. The last
        // callback also reports success, with no error text, so "end" alone means that all went
        // well.
        AndroidUtils.CopyPlayAssetFiles(packs["first"], target.Path, true,
            (total, completed) => received.Add($"{completed}/{total}"), error => received.Add("end" + error));
        Services.WaitFor(() => received.Contains("end"));
        Assert.Equal(["1/2", "2/2", "end"], received);
        Assert.Equal("1234", File.ReadAllText(target["x/a"]));
        // Moving takes the files out of the source folder. Progress is optional, so null is
        // allowed.
        AndroidUtils.MoveFiles(target["x"], target["y"], false, null, error => received.Add("moved" + error));
        Services.WaitFor(() => received.Contains("moved"));
        Assert.True(File.Exists(target["y/a"]) && !File.Exists(target["x/a"]));
        string? failure = null;
        // A folder that doesn't exist is reported through the error callback, not by an exception.
        AndroidUtils.CopyPlayAssetFiles(packs["missing"], target.Path, true, null, error => failure = error);
        Services.WaitFor(() => failure != null);
        Settings.Set("packs", null);
    });

    [Fact]
    public void Scheduled_notifications_arrive_at_their_time() => Services.Run(() =>
    {
        var received = new List<string?>();
        void Receive(CrossPlatformNotification notification) => received.Add(notification.AlertBody);
        NotificationService.DidReceiveLocalNotificationEvent += Receive;
        // With a delay of 0 this one would arrive before "now" if cancelling had no effect.
        string cancelled = Platform.ScheduleLocalNotification("k", "cancelled", 0);
        Platform.CancelLocalNotification(cancelled);
        Platform.ScheduleLocalNotification("k", "later", 3600);
        Platform.ScheduleLocalNotification("k", "now", 0);
        // Even without a delay, a notification isn't delivered inside the call that schedules it.
        Assert.Empty(received);
        Services.WaitFor(() => received.Count > 0);
        Assert.Equal(["now"], received);
        string file = Path.Combine(Platform.persistentDataPath, "notifications.json"), list = File.ReadAllText(file);
        // The file holds what is still to come, so a delivered notification must be removed from
        // it.
        Assert.True(list.Contains("later") && !list.Contains("now"));

        Platform.CancelAllLocalNotification();
        File.WriteAllText(file, list); // as if another copy of the program had scheduled a notification meanwhile
        Platform.ScheduleLocalNotification("k", "too", 3600);
        list = File.ReadAllText(file);
        // Scheduling must add to what the file holds at that moment. Writing only the program's
        // own list would lose "later", which it has just cancelled in memory.
        Assert.True(list.Contains("later") && list.Contains("too"));

        File.Delete(file);
        Directory.CreateDirectory(file); // a folder with this name keeps the file from being written
        using (var log = new LogLines())
        {
            Platform.ScheduleLocalNotification("k", "unsaved", 0);
            // The failure is logged once, and the notification still arrives because the running
            // program remembers it.
            Assert.Contains("can't be written", Assert.Single(log));
            Services.WaitFor(() => received.Count > 1);
        }
        Assert.Equal(["now", "unsaved"], received);
        // The folder has to go first, so that the cancellation can write the file again.
        Directory.Delete(file);
        Platform.CancelAllLocalNotification();
        // The event is static and would otherwise keep calling this test's list during other
        // tests.
        NotificationService.DidReceiveLocalNotificationEvent -= Receive;
    });

    [Fact]
    public void A_device_identifier_that_cannot_be_stored_stays_the_same_until_the_end()
    {
        string file = Path.Combine(Platform.persistentDataPath, "device");
        File.Delete(file);
        // A folder with the file's name, which isn't empty either, keeps the identifier from being
        // stored.
        Directory.CreateDirectory(file + "/in the way");
        PhoneClass device = PhoneClass.Of("DeviceInfo");
        string? name = device.Call<string>("getUniverseUniqueIdentifier");
        // The identifier has 36 characters, the length of a GUID with hyphens. Both methods must
        // return the same one, although it couldn't be stored between the calls.
        Assert.Equal((36, name), (name!.Length, device.Call<string>("getVendorIdentifier")));
        Directory.Delete(file, recursive: true);
        // With the obstacle gone, the next call stores the identifier that is already in use
        // instead of making another.
        Assert.Equal(name, device.Call<string>("getVendorIdentifier"));
        Assert.Equal(name, File.ReadAllText(file));
    }

    [Fact]
    public void Saved_photos_do_not_replace_older_ones() => Services.Run(() =>
    {
        using var folder = new TempFolder();
        // The album folder doesn't exist yet; saving the first photo creates it.
        Settings.Set("pictures", folder["album"]);
        var received = new List<string?>();
        Platform.OnSaveScreenshot = received.Add;
        string photo = folder.Write("a.png", "picture");
        Platform.SavePhoto("", photo);
        Platform.SavePhoto("", photo);
        Platform.SavePhoto("", folder["none.png"]);
        TestEngine.Frame();
        // The second copy gets a number in its name, and a photo that can't be found is reported
        // as an empty path.
        Assert.Equal([folder["album/a.png"], folder["album/a (2).png"], ""], received);

        using (var log = new LogLines())
        {
            Platform.TakeScreenshotToAlbum("", new string('a', 300), received.Add); // this name is too long for a file
            // A screenshot needs several frames until its result is reported.
            for (int i = 0; i < 3; i++) TestEngine.Frame();
            Assert.Contains("can't be written", Assert.Single(log));
        }
        // The first empty path belongs to none.png and the second to the screenshot. There is no
        // third, so a request with its own callback isn't reported to OnSaveScreenshot as well.
        Assert.Equal(["", ""], received[2..]);
        Platform.OnSaveScreenshot = null;
        Settings.Set("pictures", null);
    });

    [Fact]
    public void The_advertising_identifier_is_reported_to_every_request() => Services.Run(() =>
    {
        var received = new List<string?>();
        Platform.RequestAdvertiseId(received.Add);
        TestEngine.Frame();
        Assert.Empty(received); // the phone hasn't reported the identifier yet
        Platform.NotifyGameInit();
        TestEngine.Frame();
        Assert.Single(received);
        // A request after the identifier is known must be answered too, not just those that were
        // waiting for it.
        Platform.RequestAdvertiseId(received.Add);
        TestEngine.Frame();
        Assert.Equal([PhoneDevice.NO_ADVERTISING, PhoneDevice.NO_ADVERTISING], received);
        Platform.RequestAdvertiseId(null);
    });

    [Fact]
    public void Analytics_events_are_only_written_to_a_file() => Services.Run(() =>
    {
        string file = Path.Combine(Platform.persistentDataPath, "analytics.log");
        // The file grows across tests, so its present length is noted and only the lines after it
        // are compared.
        int before = File.Exists(file) ? File.ReadAllLines(file).Length : 0;
        Platform.LogAppEventAll("launch", "1");
        Platform.TrackPurchase("o", "t", "p", "EUR", 4.5f);
        string[] lines = File.ReadAllLines(file)[before..];
        // Splitting at quotation marks puts the quoted strings at odd positions, so position 5 is
        // the third string of a line. One call for all services writes a line for each of the
        // three.
        Assert.Equal(["facebook", "firebase", "appsflyer"], lines[..3].Select(line => line.Split('"')[5]));
        Assert.EndsWith(""","TrackPurchase","o","t","p","EUR",4.5]""", lines[3]);

        // If the file can't be written, a single log line reports that for all events.
        File.Delete(file);
        // A folder in place of the file makes writing fail. It is deleted at the end so that later
        // events can be written.
        Directory.CreateDirectory(file);
        using (var log = new LogLines())
        {
            Platform.LogAppEventAll("launch");
            Assert.Contains("Events", Assert.Single(log));
        }
        Directory.Delete(file);
    });

    [Fact]
    public void Scripts_get_the_phone_answers_that_a_file_lists() => Services.Run(() =>
    {
        using var folder = new TempFolder();
        // Restores the phone's original method after the test, because ListedAnswers replaces it for the whole process.
        using var dialogs = new PhoneCalls("ui.UiHandler", "showAlertDialogWithMultipleButtons");
        // Both entries are for the same method. The first call gets "Yes" and the second gets
        // "No", so entries are used up in their order.
        ListedAnswers.Install(folder.Write("answers.json", """
            [{"method": "ui.UiHandler.showAlertDialogWithMultipleButtons", "reply": "AlertDialogClosed", "with": {"button-pressed": "Yes", "caller": "{3}"}},
             {"method": "ui.UiHandler.showAlertDialogWithMultipleButtons", "reply": "AlertDialogClosed", "with": {"button-pressed": "No", "caller": "{3}"}}]
            """));
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // The script keeps its answers in a global variable, so that later calls of Eval can read
        // them. The replies arrive with the next frame, which is why the variable is still empty
        // right after the calls.
        Assert.Equal("Android true true", test.Eval("""
            local P = Norq.Platform
            received = ''
            P.ShowAlertDialog('title', 'text', 'Yes', 'No', function(button) received = received .. button end)
            P.ShowAlertDialog('title', 'text', 'Yes', 'No', function(button) received = received .. button end)
            return ('%s %s %s'):format(P.Identifier, P.GetMemorySize() > 0, #P.GetDeviceVendorIdentifier() == 36)
            """));
        Assert.Equal("", test.Eval("return received"));
        TestEngine.Frame();
        Assert.Equal("YesNo", test.Eval("return received"));
    });

    [Fact]
    public void Scripts_can_use_the_clipboard_and_register_for_notifications() => Services.Run(() =>
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        Settings.Set("deviceToken", "token 7");
        Assert.Equal("copied", test.Eval("""
            Norq.Platform.Notification = true
            Norq.Platform.OnGetDeviceToken = function(token) received = token end
            Norq.Platform.RegisterNotification()
            Norq.Platform.SetClipboardText('copied')
            return Norq.Platform.GetClipboardText()
            """));
        TestEngine.Frame();
        // The token must reach both the script's callback and the property.
        Assert.Equal("token 7 token 7", test.Eval("return received .. ' ' .. Norq.Platform.DeviceToken"));
        Settings.Set("deviceToken", null);
        Platform.RegisterNotification();
        TestEngine.Frame();
        // Without a setting, the token is an empty string. It can't be nil, because Lua raises an
        // error when nil is concatenated.
        Assert.Equal("", test.Eval("return received .. Norq.Platform.DeviceToken"));
    });

    [Fact]
    public void Platform_functions_can_be_called_by_scripts()
    {
        (string Code, string Result)[] lines =
        [
            ("""
                P.BlackboardSet('k', 'v')
                local a, b = P.BlackboardGet('k')
                P.BlackboardSet('k', nil)
                return a, b, P.BlackboardExist('k')
                """, "true | v | false"),
            ("P.DeviceLanToGameLan('ja'), P.GetFullLanguageName('xx'), P.SupportedLanguage.Count", "jp | english | 2"),
            ("E(P.GetGameConfig), E(P.ShowWebViewFrom, 'u', 1, 2)",
                "failed to match arguments of method Platform::GetGameConfig | "
                + "failed to match arguments of method Platform::ShowWebViewFrom"),
            ("E(P.ScheduleLocalNotification, 'k', 'b', 1.5):match('no integer representation')", "no integer representation"),
            ("""
                P.OnResolutionChange = print
                local f = P.OnResolutionChange
                P.OnResolutionChange = f
                local g = P.OnResolutionChange
                P.OnResolutionChange = nil
                return type(f), type(g), P.OnResolutionChange
                """, "userdata | userdata | nil"),
            ("Norq.PlatformServices.SocialPlatform.WeChat, P.ExistNativeMethod('x')", "6 | false"),
        ];
        // Each code runs with P as a short name for the platform, and its values are joined by " |
        // ". The cases cover an unknown language, which falls back to English, and calls with
        // wrong arguments, whose message E returns. They also cover a handler that a script reads
        // back: it is userdata instead of a function, but can be assigned again, and nil removes
        // it.
        foreach ((string code, string result) in lines)
            Assert.Equal(result, ScriptLines.Values("local P = Norq.Platform", code));
    }

    /// <summary>
    /// Titles, styles, scripts and comments are dropped with their content, even if a script isn't
    /// closed or a comment contains "&gt;". A "&lt;" before a space is text, not a tag. Runs of
    /// spaces and line breaks become one space, cells are separated by a tab, and rows and
    /// paragraphs by a line break. Two br tags leave an empty line, whereas the end of one
    /// paragraph and the start of the next give a single break.
    /// </summary>
    [Theory]
    [InlineData("<html><head><style>b{}</style></head><body><h1>Hi</h1><p>a &amp; b<br/>c</p><script>x()</script></body>", "Hi\na & b\nc")]
    [InlineData("plain", "plain")]
    [InlineData("a<script>", "a")]
    [InlineData("<b>1 < 2</b> &lt; 3", "1 < 2 < 3")]
    [InlineData("<title>t</title>\n <!-- a > b -->\n <p>\n  All\n  lords\n </p>\n <table>\n  <tr><td>1</td> <td>500</td></tr>\n <tr><th>2", "All lords\n1\t500\n2")]
    [InlineData("a<br>\n<br>b<p>c</p><p>d", "a\n\nb\nc\nd")]
    public void Without_a_browser_a_page_is_reduced_to_text(string html, string text) => Assert.Equal(text, PhoneWebViews.ReadText(html));
}
