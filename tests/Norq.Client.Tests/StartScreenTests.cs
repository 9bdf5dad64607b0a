/*
 * Plays through the start screen inside the test process, on a simulated device. A test first
 * prepares the device's files, settings and preferences, because the screen evaluates them while
 * it runs. Inside device.Run, it waits with Device.Until, presses elements by their path on the
 * screen and checks alerts, texts and visibility. Tests that look at the screen after the update
 * pass a script that never finishes, so the screen stays open; others let the game start and wait
 * with UntilGame.
 */
using System;
using System.IO;
using Engine;
using Engine.UI;
using Engine.Video;
using Norq.Archive;
using Norq.PlatformServices;
using Xunit;

namespace Norq.Client.Tests;

/// <summary>Tests the start screen, mostly with simulated input.</summary>
public class StartScreenTests
{
    /// <summary>
    /// Waits until content is running and the start screen has closed as well. The tests use it
    /// where the player has nothing left to confirm.
    /// </summary>
    static void UntilGame() => Device.Until(() => Device.Running > 0 && Device.Screen == null);

    [Fact]
    public void The_player_must_accept_the_agreement_once()
    {
        using var device = new Device();
        File.WriteAllText(device["package/config"], """{ "VersionCode": "2", "FlavorVersion": "alipay" }""");
        // The file contains the current time, so the five hours haven't passed. The agreement
        // therefore shows the checkbox for the privacy notice, which this test needs.
        File.WriteAllText(device["package/check.bin"], DateTimeOffset.UtcNow.ToUnixTimeSeconds().ToString());
        device.Run(() =>
        {
            Device.Until(() => Device.Shows("top/agreement"));
            // Refusing only leads to an explanation. After it is closed, the agreement must still
            // be open.
            Device.Press("top/agreement/mid/content/btn_no");
            Assert.StartsWith("You can only play if you agree.", Device.Alert);
            Device.PressAlert(1);
            Assert.True(Device.Alert == null && Device.Shows("top/agreement"));

            // Accepting isn't enough while the checkbox is empty. The same button works after
            // "privacy" has been pressed.
            Device.Press("top/agreement/mid/content/btn_yes");
            Assert.StartsWith("Please read the privacy notice", Device.Alert);
            Device.PressAlert(1);
            Device.Press("top/agreement/mid/content/info/privacy");
            Device.Press("top/agreement/mid/content/btn_yes");
            UntilGame();
        });
        // The second run uses the same device and so finds the stored consent. The check is part
        // of the condition, so it is repeated during the wait and also notices an agreement that
        // appears only briefly.
        device.Run(() => Device.Until(() =>
        {
            Assert.False(Device.Shows("top/agreement"));
            return Device.Running > 0;
        }));
    }

    /// <summary>The video continues as long as the screen waits for the player.</summary>
    [Fact]
    public void A_video_plays_behind_the_start_screen()
    {
        using var device = new Device();
        File.WriteAllText(device["package/config"], """{ "FlavorVersion": "alipay" }""");
        device.Run(() =>
        {
            // Nobody answers the agreement in this test, so the start screen stays open while the
            // video plays.
            Device.Until(() => Device.Shows("top/agreement"));
            VideoPlayer video = Device.Screen!.GetComponentInChildren<VideoPlayer>()!;
            // The pixels are read below, so the player must already have shown some frames.
            Device.Until(() => video.frame > 3);
            Assert.Equal((1280u, 640u, true), (video.width, video.height, video.isLooping));
            var shown = (RenderTexture)video.GetComponent<RawImage>()!.texture!;
            var pixels = new Color32[shown.width * shown.height];
            shown.Read<Color32>(pixels);
            // The index means row 300 and column 640, the middle of a row of 1280 pixels.
            Assert.InRange(pixels[300 * 1280 + 640].r, 240, 255); // the sun
        });
    }

    /// <summary>
    /// The packaged file check.bin determines when the user agreement stops showing a checkbox for the privacy notice: five hours after the
    /// time in this file.
    /// </summary>
    [Theory]
    [InlineData("17990", true)]
    [InlineData("18010", false)]
    [InlineData("nonsense", true)]
    public void The_checkbox_for_the_privacy_notice_disappears_after_five_hours(string age, bool isShown)
    {
        using var device = new Device();
        File.WriteAllText(device["package/config"], """{ "FlavorVersion": "alipay" }""");
        // Five hours are 18,000 seconds, so the first two cases are 10 seconds before and after
        // the limit. The test must reach the check within these 10 seconds. Text that isn't a
        // number is written as it is, and the checkbox must then remain.
        string check = int.TryParse(age, out int seconds) ? $"{DateTimeOffset.UtcNow.ToUnixTimeSeconds() - seconds}\n" : age;
        File.WriteAllText(device["package/check.bin"], check);
        device.Run(() =>
        {
            Device.Until(() => Device.Shows("top/agreement"));
            Assert.Equal(isShown, Device.Shows("top/agreement/mid/content/info/privacy"));
        });
    }

    [Fact]
    public void Repeated_taps_on_the_version_show_a_button_that_repairs_damaged_files()
    {
        using var device = new Device("return function() end"); // never finishes, so the start screen stays
        device.Run(() =>
        {
            // The repair can only be tested on downloaded files, so the test waits for the end of
            // the update.
            Device.Until(() => device.Events.Contains("100_update_file_end"));
            CanvasGroup help = Device.Screen!.Find("top/help")!.GetComponent<CanvasGroup>()!;
            Assert.Equal(0, help.alpha);
            Device.Press("top/help/btn_repair");
            Assert.Null(Device.Alert); // hidden buttons can't be pressed
            for (int i = 0; i < 2; i++) Device.Press("version");
            // The buttons become visible through the opacity of their group, and they can be
            // pressed only then.
            Device.Until(() => help.alpha == 1);

            // Damages a file without changing its modification time.
            string file = Path.Combine(device["data/ExternArchiveData"], ArchiveManifest.GetFileName("Scripts/Setup"));
            DateTime time = File.GetLastWriteTime(file);
            byte[] bytes = File.ReadAllBytes(file);
            // Flipping one bit keeps the length of the file. As the time is restored too, only a
            // check of the content can find the damage.
            bytes[0] ^= 1;
            File.WriteAllBytes(file, bytes);
            File.SetLastWriteTime(file, time);

            Device.Press("top/help/btn_repair");
            Assert.StartsWith("All files will be checked", Device.Alert);
            // The event of the first update is still in the list. Without this line, the wait
            // below would end at once, before the repair.
            device.Events.Clear();
            Device.PressAlert(2);
            Device.Until(() => device.Events.Contains("100_update_file_end"));
            // Flipping the same bit again restores the original bytes in memory, for example 27 to
            // 26 and back to 27. The repaired file must be equal to them.
            bytes[0] ^= 1;
            Assert.Equal(bytes, File.ReadAllBytes(file));
        });
    }

    [Fact]
    public void Chinese_players_see_the_age_rating_and_the_registration_number()
    {
        using var device = new Device("return function() end");
        Settings.Set("registrationPage", "https://example.org/number");
        // The language must be set before the screen opens, because the elements for Chinese
        // players depend on it.
        Envs.Lan = "cn";
        device.Run(() =>
        {
            Device.Until(() => device.Events.Contains("100_update_file_end"));
            Device.Press("visuals/logo/bottom/cn/btn_cadpa");
            Assert.Equal("适龄提示", Device.TextAt("top/info/mid/top/text"));
            Device.Press("top/info/mid/content/btn_yes");
            Assert.False(Device.Shows("top/info"));
            using var log = new LogLines();
            Device.Press("visuals/logo/bottom/cn/text/btn_number"); // there is no browser in tests
            Assert.Contains("[Platform] \"https://example.org/number\" can't be opened", log);

            // The language changes while the screen is open. SetUIVisible must then decide anew
            // whether the Chinese elements are shown.
            foreach (string language in (string[])["cn", "en"])
            {
                Envs.Lan = language;
                Device.Screen!.GetComponent<Framework.PreludeCanvas>()!.SetUIVisible(true); // as scripts do after a login
                Assert.Equal(language == "cn", Device.Shows("visuals/logo/bottom/cn"));
            }
        });
    }

    [Fact]
    public void Players_on_a_cloud_device_are_told_where_to_find_customer_service()
    {
        using var device = new Device("return function() end");
        File.WriteAllText(device["package/config"], """{ "FeatureSpecStr": "cloud" }""");
        device.Run(() =>
        {
            Device.Until(() => device.Events.Contains("100_update_file_end"));
            for (int i = 0; i < 3; i++) Device.Press("version");
            Device.Until(() => Device.Screen!.Find("top/help")!.GetComponent<CanvasGroup>()!.alpha == 1);
            // Simulates the platform's message that two answers are unread. The red point appears
            // in the next frame and disappears when the player opens the help.
            AndroidUtils.Reply("NotifyAIHelpUnReadMsgCount", "2");
            TestEngine.Frame();
            Assert.True(Device.Shows("top/help/btn_info/red_point"));
            Device.Press("top/help/btn_info");
            Assert.False(Device.Shows("top/help/btn_info/red_point"));
            Assert.StartsWith("Please contact support from your own device", Device.Alert);
            Device.PressAlert();
            Assert.Null(Device.Alert);
        });
    }

    [Fact]
    public void Content_from_the_app_store_replaces_downloads()
    {
        using var device = new Device();
        Directory.CreateDirectory(device["packs"]);
        // The downloads are moved, not copied, so the server has no content left. The parent
        // folder is created first because Directory.Move doesn't do it.
        Directory.Move(device["remote"], device["packs/pack_fast_follow"]);
        File.WriteAllText(device["package/config"], """{ "VersionCode": "2", "FeatureSpecStr": "aab_extra" }""");
        device.Run(() =>
        {
            UntilGame();
            Assert.Equal((3, 3u), (Device.Running, device.Balance.LastClient.MinorVersion));
            // Release 3 is running without a single request, so it can only come from the pack.
            Assert.Equal(0, device.Files.Requests);
            // The stored number is the VersionCode from the config above.
            Assert.Equal(2, Preferences.GetInt("!EXTRACT_AAB_VERSION"));
        });
    }

    /// <summary>The update contains no program that could install it. So the player continues with the installed version.</summary>
    [Fact]
    public void An_application_that_cannot_update_itself_still_starts()
    {
        using var device = new Device();
        string updates = Path.Combine(device["remote"], "app"), name = ArchiveManifest.APP_MANIFEST_NAME;
        // The manifest is empty, so it lists no program. Its name also determines the password, so
        // both must come from the same constant.
        ArchiveUtils.Save(new ArchiveManifest(), Path.Combine(updates, name), ArchiveManifest.GetPassword(name));
        (device.Balance.CurAppVersion, device.Balance.AppLink) = (20000, device.Files.Address + "app");
        Preferences.SetInt("!UPGRADE_APP_VERSION", 1);
        device.Run(() =>
        {
            Device.Until(() => Device.Alert != null);
            Assert.StartsWith("The updater is missing.", Device.Alert);
            Device.PressAlert();
            UntilGame();
        });
    }

    [Fact]
    public void The_progress_bar_reaches_each_new_value_in_half_a_second()
    {
        using var device = new Device("return function() end");
        device.Run(() =>
        {
            Device.Until(() => device.Events.Contains("100_update_file_end"));
            var screen = Device.Screen!.GetComponent<Framework.PreludeCanvas>()!;
            Slider bar = Device.Screen!.Find("major")!.GetComponent<Slider>()!;
            Assert.True(Device.Screen!.Find("sound")!.GetComponent<AudioSource>()!.isPlaying);
            // The first argument is the end of the current section of the bar. Progress 0.5 in the
            // section from 0 to 0.3 means 0.15, and after half of the half second the bar has
            // covered half of that: 0.075.
            screen.ResetAnchor(0.3f, true);
            Assert.False(Device.Shows("major"));
            screen.UpdateProgress(0.5f);
            TestEngine.Frame(0.25f);
            Assert.Equal(0.075f, bar.value, 4);
            TestEngine.Frame(0.25f);
            Assert.Equal((0.15f, "15 %"), (bar.value, Device.TextAt("content/progress")));
            // A new section begins at the end of the previous one, not at the current value: 0.3 +
            // (0.8 - 0.3) * 0.5 = 0.55. ForceUpdateProgress skips the animation.
            screen.ResetAnchor(0.8f, false);
            screen.UpdateProgress(0.5f);
            screen.ForceUpdateProgress();
            Assert.Equal(0.55f, bar.value, 4);
            // An end of 0.2 is below the 0.8 that was already set. The bar must not go back, so
            // the section is empty and any progress in it gives 0.8.
            screen.ResetAnchor(0.2f, false);
            screen.UpdateProgress(0.5f);
            screen.ForceUpdateProgress();
            Assert.Equal(0.8f, bar.value, 4);

            // The screen may stay open for a long time, so it must not create garbage.
            for (int i = 0; i < 60; i++) TestEngine.Frame();
            Assert.Equal(0, TestEngine.Garbage());

            // The label must follow a change of the version in the next frame, although it creates
            // no garbage while nothing changes.
            Envs.BundleMinorVersion = 45;
            TestEngine.Frame();
            Assert.Equal("1.0.0.45 OpenGLCore", Device.TextAt("version"));
        });
    }
}
