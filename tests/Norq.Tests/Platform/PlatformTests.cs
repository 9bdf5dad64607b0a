/*
 * Checks the platform layer's handling of configuration, callbacks, screen sizes, orientation,
 * share data and stored tokens. Simple helpers are called directly; tests that need scenes or
 * frames run inside TestEngine.Run, and those that exchange messages with the phone run inside
 * Services.Run, which registers the platform first and revokes it afterwards. Results are read
 * from recorded phone calls, captured log lines, preferences and files. Static events and
 * preferences are shared state, so a test that changes them has to put back what later tests could
 * notice.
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

public class PlatformTests
{
    [Fact]
    public void Each_configuration_key_is_requested_once_unless_forced()
    {
        using PhoneCalls phone = new PhoneCalls("utils.NativeUtils").Answer("GetGameConfig", null);
        // The test's own name serves as a key that other code is unlikely to have requested
        // before. The phone answers null, and even that answer has to be remembered: the second
        // request adds no call, and only force brings the count to 2.
        string key = nameof(Each_configuration_key_is_requested_once_unless_forced);
        Assert.Null(Platform.GetGameConfig(key));
        Assert.Null(Platform.GetGameConfig(key));
        Assert.Single(phone);
        Platform.GetGameConfig(key, force: true);
        Assert.Equal(2, phone.Count);
    }

    [Fact]
    public void Features_are_separated_by_commas()
    {
        using var log = new LogLines();
        // The parts are trimmed and the blank one between the commas is dropped. Order() keeps the
        // check independent of the order of the returned features, while the log lines must follow
        // the order in the text.
        Assert.Equal(["cloud", "cn"], Platform.ReadFeatures(" cloud , ,cn").Order());
        Assert.Equal(["add one feature cloud", "add one feature cn"], log);
        Assert.Empty(Platform.ReadFeatures(null));
    }

    [Fact]
    public void Callbacks_are_found_by_tag_until_they_are_consumed()
    {
        string? received = null;
        string tag = Platform.CacheCallback(text => received = text);
        // A missing callback gets an empty tag, and looking up an empty tag finds nothing, so
        // callers can pass the tag on without testing for null.
        Assert.Equal("", Platform.CacheCallback(null));
        // With keep the callback stays registered, so the next lookup still finds it. That lookup
        // omits keep and removes it, which is why the third returns null.
        Platform.ConsumeCallback(tag, keep: true)!("a");
        Assert.Equal("a", received);
        Assert.NotNull(Platform.ConsumeCallback(tag));
        Assert.Null(Platform.ConsumeCallback(tag));
        Assert.Null(Platform.ConsumeCallback(""));
    }

    [Fact]
    public void Screen_sizes_are_listed_without_duplicates_largest_first()
    {
        Vector2Int[] modes = [new(1280, 720), new(1920, 1080), new(1920, 1080), new(720, 1280)];
        // The duplicate 1920x1080 appears once. The other two sizes have the same area, 921,600,
        // and the wider one is expected first.
        Assert.Equal([new Vector2(1920, 1080), new Vector2(1280, 720), new Vector2(720, 1280)], Platform.DistinctSizes(modes));
        // The upper 16 bits are the width and the lower 16 the height: 0x02D0 is 720 and 0x0500 is
        // 1280.
        Assert.Equal(new Vector2(720, 1280), Platform.SplitSize(0x02D00500));
    }

    /// <summary>
    /// Width and height are limited separately to the range from 1 to the largest texture size. For
    /// example, -5 by 100 becomes 1 by 100, so the valid side keeps its value.
    /// </summary>
    [Theory]
    [InlineData(20_000_000, 100)]
    [InlineData(100, int.MaxValue)]
    [InlineData(-5, 100)]
    public void An_impossible_screen_size_is_replaced_by_the_nearest_possible_one(int width, int height) => TestEngine.Run(() =>
    {
        Platform.SetScreenSize(width, height, 3);
        // A frame runs before the size is read, so the test does not demand that the change takes
        // effect at once.
        TestEngine.Frame();
        Vector2 expected = new(Math.Clamp(width, 1, GraphicsDevice.maxTextureSize), Math.Clamp(height, 1, GraphicsDevice.maxTextureSize));
        Assert.Equal(expected, Platform.GetScreenSize());
        // The preferences must hold the corrected size, not the requested one.
        Assert.Equal(expected, new Vector2(Preferences.GetInt("Screen resolution width"), Preferences.GetInt("Screen resolution height")));
        // Restores the size that other tests count on, and shows that a possible size passes
        // through unchanged.
        Platform.SetScreenSize(TestEngine.WIDTH, TestEngine.HEIGHT, 3);
        TestEngine.Frame();
        Assert.Equal(new Vector2(TestEngine.WIDTH, TestEngine.HEIGHT), Platform.GetScreenSize());
    });

    [Fact]
    public void Only_changes_to_another_landscape_orientation_are_reported()
    {
        var events = new List<string>();
        void Rotated(int orientation) => events.Add($"{orientation}");
        void Resized(Vector2 size) => events.Add($"{size.x}x{size.y}");
        DeviceChange.OnOrientationChange += Rotated;
        DeviceChange.OnResolutionChange += Resized;
        try
        {
            TestEngine.Run(() =>
            {
                DeviceChange change = new SceneObject("change").AddComponent<DeviceChange>();
                change.Start(new Vector2(1080, 1920), 1);
                // Starting from 1, the first 3 is reported and the 1 is not. The second 3 is
                // silent because it equals the last reported value, which the 1 in between did not
                // reset. Then 4 is reported, while 6 and 0 are ignored.
                foreach (int orientation in (int[])[3, 1, 3, 4, 6, 0]) change.Check(new Vector2(1080, 1920), orientation);
                // The orientation is still 4, so only the new size is reported, and the identical
                // second check adds nothing.
                change.Check(new Vector2(1920, 1080), 4);
                change.Check(new Vector2(1920, 1080), 4);
            });
        }
        finally
        {
            // The events are static and would keep calling these handlers in later tests, so they
            // are removed even if the body throws.
            DeviceChange.OnOrientationChange -= Rotated;
            DeviceChange.OnResolutionChange -= Resized;
        }
        Assert.Equal(["3", "4", "1920x1080"], events);
    }

    [Fact]
    public void Accounts_and_tokens_are_neither_logged_nor_stored_in_plain_text() => Services.Run(() =>
    {
        using var log = new LogLines();
        Platform.SaveSNS("""{"pass": "secret"}""");
        Assert.Contains("secret", Platform.LoadSNS());
        // A value under this key takes precedence over the saved account when LoadSNS reads it.
        Platform.BlackboardSet("hook_sns", "secret");
        Assert.Equal("secret", Platform.LoadSNS());
        Platform.BlackboardSet("hook_sns", null);
        Platform.SetSocialShareData("Google", "secret", null);
        Assert.Equal(["Google", "secret", ""], Platform.GetSocialShareData());
        Services.Send("FacebookDidFinishSignIn", "{'identifier': 'id', 'token': 'secret', 'email': 'e'}");
        Assert.Equal("secret", TokenStore.Load("SAVE_FACEBOOK_BUSINESS_TOKEN"));
        string? notification = null;
        Platform.RegisterNotify(text => notification = text);
        // One text is JSON and the other is plain, so both forms get a chance to reach the log.
        // The handler keeps just the latest text, hence the comparison with the second.
        Services.Send("SnsGameServiceNotify", "{'code': 'secret'}");
        Services.Send("SnsGameServiceNotify", "secret");
        Assert.Equal("secret", notification);

        // Proves that log lines were captured at all; with an empty log the next check would pass
        // without testing anything.
        Assert.Contains(log, line => line.Contains("callback != null ? True"));
        Assert.DoesNotContain(log, line => line.Contains("secret"));
        Assert.Equal("", Preferences.GetString("SAVE_FACEBOOK_BUSINESS_TOKEN"));
        string[] files = Directory.GetFiles(Path.Combine(Platform.persistentDataPath, "UserData"));
        // Without a file the loop below would check nothing and still pass.
        Assert.NotEmpty(files);
        foreach (string file in files) Assert.DoesNotContain("secret", File.ReadAllText(file));
        PlayerData.Delete("!SNS");
    });

    [Fact]
    public void WeChat_tokens_are_stored_encrypted_and_deleted_after_a_failure() => Services.Run(() =>
    {
        // A token stored as a plain preference must remain readable through TokenStore. Once
        // SaveData has stored a new one, the plain preference has to read as empty.
        Preferences.SetString("accessToken", "from before");
        Assert.Equal("from before", TokenStore.Load("accessToken"));
        SocialWeChat.SaveData(Json.ReadObject("""{"access_token": "a", "refresh_token": "r", "expires_in": 7200, "openid": "me"}"""));
        Assert.Equal(("a", "r"), (TokenStore.Load("accessToken"), TokenStore.Load("refreshToken")));
        Assert.Equal(("", "me"), (Preferences.GetString("accessToken"), Preferences.GetString("openid")));
        // The expiry time is the update time plus expires_in. Comparing the difference, 7200,
        // keeps the test independent of the clock.
        Assert.Equal(7200, Preferences.GetInt("accessTokenExpireTime") - Preferences.GetInt("updateRefreshTokenTime"));
        Services.Send("NotifyWechatLoginSucess", "code"); // fails, because no WeChat server is configured
        // The default of 1 shows that the expiry time is really stored as 0, because a missing
        // entry would return 1.
        Assert.Equal(("", "", 0),
            (TokenStore.Load("accessToken"), Preferences.GetString("openid"), Preferences.GetInt("accessTokenExpireTime", 1)));
    });

    /// <summary>
    /// The rows are a file address, a bare path and a script address. OpenPage signals refusal by
    /// returning false, not by throwing.
    /// </summary>
    [Theory]
    [InlineData("file:///bin/sh")]
    [InlineData("/bin/sh")]
    [InlineData("javascript:alert(1)")]
    public void Only_web_pages_are_opened(string address) => Assert.False(Window.OpenPage(address));
}
