/*
 * Checks the Lua binding of the video player, first member by member and then with real playback.
 * In the theory each script gets a new player named p that has no clip. In the fact, Lua functions
 * set on a VideoPlayerController add to the global heard while C# plays a valid clip and then a
 * broken one, and the collected text shows which events came and in what order.
 */
using System.IO;
using System.Threading;
using Engine;
using Engine.Video;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use the video player.</summary>
public class VideoApiTests
{
    /// <summary>
    /// Integer arguments are narrowed to the parameter's type: track 65536 wraps to 0, so track 0
    /// is switched off and track 1 stays on, and track 1.9 is cut to 1. The frame property is
    /// stricter, as 10.5 raises an error. Surplus arguments to Play are ignored, and without a clip
    /// nothing plays and the frame is -1.
    /// </summary>
    [Theory]
    [InlineData("""
        p.frame = 10
        p.renderMode = 2
        p.clip = nil
        p.targetTexture = nil
        p.targetCamera = nil
        p:SetTargetAudioSource(0, nil)
        return E(function() p.frame = 10.5 end) ~= false, p.renderMode, p.clip, p.texture, p.time
        """, "true | 2 | nil | nil | 0.0")]
    [InlineData("""
        p:EnableAudioTrack(65536, false)
        p:SetDirectAudioVolume(1.9, 0.5)
        return p:IsAudioTrackEnabled(0), p:IsAudioTrackEnabled(1), p:GetDirectAudioVolume(1), p:GetAudioLanguageCode(0)
        """, "false | true | 0.5 | nil")]
    [InlineData("""
        p:Play(1, 2, 3)
        return p.isPlaying, p.isPrepared, p.frame, p.frameCount, p.length,
            Engine.Video.VideoPlayer.controlledAudioTrackMaxCount > 0,
            E(function() Engine.Video.VideoPlayer.controlledAudioTrackMaxCount = 1 end) ~= false
        """, "false | false | -1 | 0 | 0.0 | true | true")]
    [InlineData("(function() return E(function() p.targetCamera = p end):match('Camera expected, got') end)()", "Camera expected, got")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values("local p = Engine.SceneObject('x'):AddComponent(Engine.Video.VideoPlayer)", script)));

    /// <summary>The controller forwards the events of the video player on the same object until the object is destroyed.</summary>
    [Fact]
    public void Scripts_receive_the_events_of_a_video() => TestEngine.Run(() =>
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // Both components sit on one object, because the controller forwards the events of the
        // player beside it.
        var screen = new SceneObject("Screen", typeof(VideoPlayer), typeof(VideoPlayerController));
        test.Eval("""
            heard = ''
            local controller = Engine.SceneObject.Find('Screen'):GetComponent(Norq.VideoPlayerController)
            local f = function(player) heard = heard .. player.name .. ' ends ' end
            controller.onLoopPointReached = f
            controller.errorReceived = function(player, message) heard = heard .. player.name .. ': ' .. message end
            same = controller.onLoopPointReached ~= nil
            return ''
            """);
        VideoPlayer player = screen.GetComponent<VideoPlayer>()!;
        player.clip = VideoClip.FromFile(File.ReadAllBytes(Path.Combine(Repository.Folder, "tests/Engine.Tests/Video/Vp8Vorbis.webm")));
        // Playback follows game time, so the frames of 0.5 seconds below drive it instead of the
        // real clock.
        player.timeUpdateMode = VideoClock.Game;
        player.Play();
        // The limit of 5000 rounds ends the loop even if the video doesn't reach its end; the
        // check of heard then fails.
        for (int i = 0; i < 5000 && player.isPlaying; i++)
        {
            TestEngine.Frame(0.5f);
            // Gives work on other threads some real time, which simulated frames alone don't
            // provide.
            Thread.Sleep(1);
        }
        // Three bytes can't be a WebM file. The failure shows up on Play, which is why only that
        // call is inside the log check.
        player.clip = VideoClip.FromFile([1, 2, 3]);
        using (LogLines log = new())
        {
            player.Play();
            Assert.Single(log);
        }
        // Both messages are joined without a separator, so this also proves that each event came
        // exactly once.
        Assert.Equal("Screen ends Screen: The video can't be played: it isn't a WebM file", test.Eval("return heard"));
        // The frame lets the destruction take effect while the Lua context still exists, since the
        // controller holds functions that belong to it.
        Object.Destroy(screen);
        TestEngine.Frame();
    });
}
