/*
 * Tests the video player from the outside: each test opens one of two short clips, advances the
 * engine by hand and compares clock, picture and sound with what the clip must show at that
 * moment. Most tests run inside TestEngine.Run, get a prepared player from Open and then move on
 * with Run, which keeps the decoder ahead, or with WaitFor, which lets no game time pass. GreyOf
 * and Frequency turn the last image and the last mixed sound into numbers, so the player needs
 * some frames before they are read. Further tests play a small web server for downloads and feed
 * the player or its decoders with damaged files.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Linq;
using System.Net;
using System.Net.Sockets;
using System.Text;
using System.Threading;
using System.Threading.Tasks;
using Engine.Playables;
using Engine.Timeline;
using Engine.Video;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// Plays videos of 3 s with 10 frames per second. The lower half is green, and the upper half gets brighter by 8 in each frame.
/// After the first second, the tone's frequency doubles.
/// </summary>
public class VideoPlayerTests
{
    const string NEW = "Vp9Opus.webm", OLD = "Vp8Vorbis.webm";

    /// <summary>
    /// Reads the file anew on each call, so a test may overwrite bytes of the array without
    /// affecting other tests.
    /// </summary>
    static byte[] FileOf(string name) => File.ReadAllBytes(Path.Combine(Repository.Folder, "tests/Engine.Tests/Video", name));

    /// <summary>
    /// The change is applied after the clip is set but before Prepare, so that options such as a
    /// target texture or looping already hold when the first image is decoded. The player is
    /// returned prepared but not playing.
    /// </summary>
    static VideoPlayer Open(string file, Action<VideoPlayer>? change = null)
    {
        var player = new SceneObject("Video").AddComponent<VideoPlayer>();
        player.clip = VideoClip.FromFile(FileOf(file));
        change?.Invoke(player);
        player.Prepare();
        WaitFor(() => player.isPrepared);
        return player;
    }

    /// <summary>
    /// Runs frames of length 0, so the decoder gets real time while the game's clock stands still.
    /// After 5000 rounds with a sleep of at least about 1 ms each, the test fails instead of
    /// hanging.
    /// </summary>
    static void WaitFor(Func<bool> isTrue)
    {
        for (int i = 0; !isTrue(); i++)
        {
            Assert.True(i < 5000, "the video's thread is too slow");
            Thread.Sleep(1);
            TestEngine.Frame(0);
        }
    }

    /// <summary>Runs frames of 1/32 s. Waits for the decoder before each one.</summary>
    static void Run(VideoPlayer player, double seconds)
    {
        // Fractions round up to a whole frame: 0.125 s makes 4 frames, and 2.3 s makes 74 because
        // 73.6 isn't whole.
        for (int i = 0; i < seconds * 32; i++)
        {
            // Without this, a slow machine could reach a frame before its image is decoded, and
            // the results would depend on the machine's speed.
            player.WaitUntilAhead();
            TestEngine.Frame(1 / 32f);
        }
    }

    /// <summary>
    /// Returns the brightness of the upper half, taken from the last row of pixels. Pixel 5 lies in
    /// the first row, which is the bottom of the image; checking that it is green also catches an
    /// image that is upside down or has wrong colours.
    /// </summary>
    static int GreyOf(VideoPlayer player)
    {
        var pixels = new Color32[player.width * player.height];
        player.texture!.gpu.Read<Color32>(pixels);
        Assert.InRange(pixels[5].g, 180, 220);
        Assert.InRange(pixels[5].r, 0, 25);
        return pixels[^5].g;
    }

    /// <summary>Returns the frequency of the sound that was mixed last.</summary>
    static double Frequency()
    {
        var mix = new float[4800];
        AudioDevice.ReadLatest(mix, 0);
        // Counts how often the wave rises through zero. The 4800 samples last 0.1 s, so 50
        // crossings mean 500 Hz, in steps of 10 Hz. Silence gives 0 because no sample is below
        // zero.
        int crossings = 0;
        for (int i = 1; i < mix.Length; i++)
            if (mix[i - 1] < 0 && mix[i] >= 0) crossings++;
        return crossings * 10;
    }

    [Theory]
    [InlineData(NEW, 48000u, 2)]
    [InlineData(OLD, 22050u, 1)]
    public void A_video_plays_with_its_sound(string file, uint rate, int channels) => TestEngine.Run(() =>
    {
        VideoPlayer player = Open(file);
        Assert.Equal((64u, 48u, 30ul, 0L), (player.width, player.height, player.frameCount, player.frame));
        Assert.Equal((3.0, 10f), (Math.Round(player.length, 2), player.frameRate));
        Assert.Equal((1, channels, rate), (player.audioTrackCount, player.GetAudioChannelCount(0), player.GetAudioSampleRate(0)));
        // The first image must be there as soon as the player is prepared, before Play is called.
        Assert.InRange(GreyOf(player), 0, 6);

        int ends = 0;
        player.loopPointReached += _ => ends++;
        player.Play();
        Run(player, 0.75);
        Assert.InRange(player.time, 0.6, 0.8);
        // At 0.75 s, frame 6 or 7 is due. With 8 levels per frame that is 48 or 56, plus or minus
        // 6 for losses of the compression.
        Assert.InRange(GreyOf(player), 6 * 8 - 6, 7 * 8 + 6);
        Assert.InRange(Frequency(), 480, 520);
        Run(player, 1.25);
        Assert.InRange(Frequency(), 980, 1020);
        // The small addend keeps a time such as 1.8999999999 from being cut to frame 18 when 19 is
        // shown.
        Assert.Equal((long)(player.time * 10 + 1e-6), player.frame);

        player.Pause();
        double time = player.time;
        // These 0.25 s are longer than the 0.1 s that Frequency examines, so sound from before the
        // pause can't be in its result.
        Run(player, 0.25);
        Assert.Equal((time, true, false, 0.0), (player.time, player.isPaused, player.isPlaying, Frequency()));
        player.Play();
        // The clock stands near 2 s, so 1.5 s lead beyond the end. The player must report the end
        // once, stop there and keep the last of the frames 0 to 29.
        Run(player, 1.5);
        Assert.Equal((1, false, player.length, 29L), (ends, player.isPlaying, player.time, player.frame));
        player.Play(); // starts again
        Run(player, 0.25);
        Assert.InRange(player.time, 0.1, 0.3);
    });

    /// <summary>If the timeline started a frame later, the game would be visible between the video and the timeline.</summary>
    [Fact]
    public void A_timeline_that_follows_a_video_starts_where_that_ends() => TestEngine.Run(() =>
    {
        VideoPlayer player = Open(NEW);
        var director = player.sceneObject.AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = [new AnimationTrack { clips = [new TimelineClip { duration = 1 }] }] };
        player.loopPointReached += _ => director.Play();
        player.Play();
        player.time = player.length;
        // This frame reaches the end and thereby starts the director at 0. The following 0.25 s
        // must then count in full; a director that started one frame late would still be at 0.
        TestEngine.Frame();
        TestEngine.Frame(0.25f);
        Assert.Equal(0.25, director.time);
    });

    /// <summary>Decoding has to start at the key frame before the new time, but image and sound must continue at the new time.</summary>
    [Theory]
    [InlineData(NEW)]
    [InlineData(OLD)]
    public void Seeking_sets_image_and_sound(string file) => TestEngine.Run(() =>
    {
        VideoPlayer player = Open(file);
        player.Play();
        player.time = 2.45;
        // Four frames lead from 2.45 s to about 2.575 s, where frame 25 is due; the range for the
        // grey allows one frame more or less. They also outlast the 0.1 s that Frequency hears,
        // which keeps the sound from before the jump out of the result.
        Run(player, 0.125);
        Assert.InRange(GreyOf(player), 24 * 8 - 8, 26 * 8 + 8);
        Assert.InRange(Frequency(), 960, 1040);
        // Jumps backwards, from the high tone of the later seconds to the low one of the first.
        player.frame = 5;
        Run(player, 0.125);
        Assert.InRange(player.frame, 5, 6);
        Assert.InRange(Frequency(), 480, 520);

        player.time = 9; // beyond the end: shows the last frame
        TestEngine.Frame(0);
        WaitFor(() => player.frame == 29);
        player.frame = 5;
        Run(player, 0.125);
        player.StepForward();
        // Read between the two steps without running a frame. After both, the player must be
        // exactly one frame further: WaitFor would time out if it skipped that frame.
        long shown = player.frame;
        player.StepForward();
        TestEngine.Frame();
        WaitFor(() => player.frame == shown + 1);
        Assert.True(player.isPaused);
    });

    [Fact]
    public void A_looping_video_has_no_gap() => TestEngine.Run(() =>
    {
        VideoPlayer player = Open(NEW, video => (video.isLooping, video.sendFrameReadyEvents) = (true, true));
        int ends = 0;
        List<long> shown = [];
        player.loopPointReached += _ => ends++;
        player.frameReady += (_, frame) => shown.Add(frame);
        player.Play();
        player.time = 2.5;
        // Leads from 2.5 s over the end at 3 s to about 0.5 s. The list must contain each frame
        // around the loop once and in order. Only nine entries are compared, since it depends on
        // rounding whether frame 4 has been shown yet.
        Run(player, 1);
        Assert.Equal(1, ends);
        Assert.InRange(player.time, 0.4, 0.55);
        Assert.Equal([25, 26, 27, 28, 29, 0, 1, 2, 3], shown.GetRange(0, 9));
        Assert.InRange(Frequency(), 480, 520);

        // Brings the clock to about 2.8 s, just before the second end. The next 0.5 s would lead
        // into a third round, but the player must drop what it has decoded for it and stay at
        // frame 29.
        Run(player, 2.3);
        player.isLooping = false; // the first frames of the next loop are already decoded
        Run(player, 0.5);
        Assert.Equal((2, false, 29L), (ends, player.isPlaying, player.frame));
    });

    /// <summary>Instead of its sound, a video can follow one of the game's clocks, or an external one.</summary>
    [Fact]
    public void A_video_can_follow_other_clocks() => TestEngine.Run(() =>
    {
        VideoPlayer player = Open(NEW, video => video.timeUpdateMode = VideoClock.Game);
        player.playbackSpeed = 2;
        player.Play();
        Time.timeScale = 0.5f;
        // Speed 2 and time scale 0.5 cancel each other out, so 1 s of real frames moves the video
        // by 1 s. With a time scale of 0 it must stand still.
        Run(player, 1);
        Assert.Equal(1, player.time, 0.001);
        Time.timeScale = 0;
        Run(player, 0.5);
        Assert.Equal(1, player.time, 0.001);
        Time.timeScale = 1;

        player.timeReference = VideoTimeReference.External;
        player.externalReferenceTime = 2.25;
        // With an external reference, the length of the run doesn't matter: the video goes to the
        // given time and stays there. 2.25 s is the middle of frame 22, and the later 0.5 s shows
        // that the reference may also go back.
        Run(player, 0.25);
        Assert.Equal((2.25, 22L, 2.25), (player.time, player.frame, player.clockTime));
        player.externalReferenceTime = 0.5;
        Run(player, 0.25);
        Assert.Equal((0.5, 5L), (player.time, player.frame));

        int ends = 0;
        player.loopPointReached += _ => ends++;
        player.isLooping = true;
        // The external time isn't wrapped, but the frame is: 2.85 gives 28, 3.15 gives 31 % 30 =
        // 1, and 5.5 gives 55 % 30 = 25. Only the step from 2.85 to 3.15 passes a multiple of 3 s,
        // hence a single end.
        foreach (double time in (double[])[2.85, 3.15, 5.5])
        {
            player.externalReferenceTime = time;
            Run(player, 0.25);
            Assert.Equal((long)(time * 10) % 30, player.frame);
        }
        Assert.Equal(1, ends);

        (player.timeReference, player.isLooping, player.playbackSpeed) = (VideoTimeReference.Free, true, float.PositiveInfinity);
        // An infinite speed must neither hang the player nor spoil its clock for good. Back at
        // speed 1, it has to advance normally again.
        Run(player, 0.25);
        player.playbackSpeed = 1;
        Run(player, 0.25);
        long frame = player.frame;
        Run(player, 0.5);
        // Adding 30 before the remainder allows for a loop in between: from frame 28 to frame 3,
        // the result is (3 - 28 + 30) % 30 = 5.
        Assert.Equal(5, (player.frame - frame + 30) % 30);
    });

    [Fact]
    public void Sound_can_be_played_directly_or_by_a_source() => TestEngine.Run(() =>
    {
        // Returns the highest sample of the last 4800. Each change below is followed by a run of
        // 0.25 s, so that the previous volume is no longer among them.
        float Loudness()
        {
            var mix = new float[4800];
            AudioDevice.ReadLatest(mix, 0);
            float peak = 0;
            foreach (float value in mix) peak = MathF.Max(peak, value);
            return peak;
        }
        AudioSource source = new SceneObject("Speaker").AddComponent<AudioSource>();
        source.volume = 0.5f;
        VideoPlayer player = Open(NEW);
        player.Play();
        Run(player, 0.25);
        // Reference for the later checks, which compare ratios and thus don't depend on how loud
        // the clip itself is.
        float full = Loudness();
        Assert.InRange(full, 0.2f, 0.35f);
        player.SetDirectAudioVolume(0, 0.25f);
        Run(player, 0.25);
        Assert.Equal(0.25f, Loudness() / full, 0.05f);
        player.SetDirectAudioMute(0, true);
        Run(player, 0.25);
        Assert.Equal(0, Loudness());
        // The track is still muted for direct output and has a volume of 0.25 there. Neither may
        // affect the source, so the expected ratio is just the source's own volume of 0.5.
        player.SetTargetAudioSource(0, source);
        player.audioOutputMode = VideoSoundOutput.Source;
        Run(player, 0.25);
        Assert.Equal(0.5f, Loudness() / full, 0.05f);
        player.EnableAudioTrack(0, false);
        Run(player, 0.25);
        Assert.Equal(0, Loudness());
        Assert.InRange(player.time, 1.1, 1.3); // the video continues in silence

        player.EnableAudioTrack(0, true);
        // Switching off comes first, so that the second round proves that the sound returns with
        // the object.
        foreach (bool isOn in (bool[])[false, true])
        {
            source.sceneObject.SetActive(isOn);
            Run(player, 0.25);
            Assert.Equal(isOn ? 0.5f : 0, Loudness() / full, 0.05f);
        }
        source.isPlaced = true;
        // The player still refers to the destroyed source and has to go on without an exception.
        // The clock is only near 2 s, so the silence can't come from the video's end.
        Object.DestroyNow(source.sceneObject);
        Run(player, 0.25);
        Assert.Equal(0, Loudness());
    });

    [Fact]
    public void Frames_can_be_drawn_to_textures_materials_and_cameras() => TestEngine.Run(() =>
    {
        Color32[] Read(RenderTexture texture)
        {
            var pixels = new Color32[texture.width * texture.height];
            texture.Read<Color32>(pixels);
            return pixels;
        }
        var own = new RenderTexture(64, 48, 0);
        VideoPlayer player = Open(NEW, video => video.targetTexture = own);
        Assert.Same(own, player.texture);
        Assert.InRange(Read(own)[5].g, 180, 220);

        // Twice as wide as the video, which is therefore centred in columns 32 to 95. Index 10
        // lies left of it, 64 is inside the bottom row, and 47 * 128 + 64 is inside the top row,
        // where frame 20 has a grey of about 20 * 8 = 160.
        var wide = new RenderTexture(128, 48, 0);
        player.targetTexture = wide;
        player.frame = 20;
        TestEngine.Frame();
        WaitFor(() => player.frame == 20);
        Color32[] pixels = Read(wide);
        Assert.Equal((0, 0), (pixels[10].g, pixels[10].a)); // outside the video's frame
        Assert.InRange(pixels[64].g, 180, 220);
        Assert.InRange(pixels[47 * 128 + 64].r, 150, 170);

        var camera = new SceneObject("Camera").AddComponent<Camera>();
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, new Color(0, 0, 1, 1));
        (player.renderMode, player.targetCamera, player.aspectRatio) = (VideoTarget.NearPlane, camera, VideoFit.Height);
        player.frame = 21;
        TestEngine.Frame();
        WaitFor(() => player.frame == 21);
        // Frame 21 has arrived by now; one more frame lets the camera draw it. Fitted by height,
        // the video leaves bars at the sides, where the blue background must show.
        TestEngine.Frame();
        Assert.Equal((0, 255), (TestEngine.Pixel(10, 90).r, TestEngine.Pixel(10, 90).b));
        Assert.InRange(TestEngine.Pixel(160, 20).g, 170, 230);
        // The cube stands in the middle of the view. On the far plane, the video must be behind it
        // but still fill the area below it.
        TestScene.AddCube(new Vector3(0, 0, 5), TestScene.Unlit(Color.red));
        player.renderMode = VideoTarget.FarPlane;
        TestEngine.Frame();
        Assert.Equal(new Color32(255, 0, 0, 255), TestEngine.Pixel(160, 90));
        Assert.InRange(TestEngine.Pixel(160, 20).g, 170, 230);

        var surface = new SceneObject("Screen").AddComponent<MeshRenderer>();
        (player.renderMode, player.targetMaterialRenderer, player.targetMaterialProperty) = (VideoTarget.Surface, surface, "_Picture");
        player.frame = 22;
        TestEngine.Frame();
        WaitFor(() => player.frame == 22);
        Assert.Same(player.texture, surface.GetProperty(ShaderProperties.IdOf("_Picture")).content);
        player.Stop();
        Assert.Equal((false, -1L, null), (player.isPrepared, player.frame, player.texture));
    });

    /// <summary>
    /// A video's first image only appears after some frames. Meanwhile, the last image of the previous video stays if there was no pause
    /// between the videos.
    /// </summary>
    [Theory]
    [InlineData(0, false)]
    [InlineData(2, true)]
    public void A_video_only_starts_with_the_last_image_if_it_follows_immediately(int pause, bool isEmpty) => TestEngine.Run(() =>
    {
        var texture = new RenderTexture(64, 48, 0);
        VideoPlayer player = Open(NEW, video => video.targetTexture = texture);
        var surface = new SceneObject("Screen").AddComponent<MeshRenderer>();
        VideoPlayer wall = Open(NEW, video => (video.renderMode, video.targetMaterialRenderer) = (VideoTarget.Surface, surface));
        // Both players must have shown an image before they are switched off, or there would be
        // nothing to keep or to clear.
        TestEngine.Frame();
        foreach (VideoPlayer video in (VideoPlayer[])[player, wall])
        {
            video.sceneObject.SetActive(false);
            video.playOnAwake = false;
            // With a pause of 0, the object is off and on again within the same frame, and the old
            // image must survive. After two frames, a texture supplied by the test must be
            // cleared, while the player's own texture, to which the surface still refers, must be
            // destroyed.
            for (int frame = 0; frame < pause; frame++) TestEngine.Frame();
            video.sceneObject.SetActive(true);
        }
        var pixels = new Color32[64 * 48];
        texture.Read<Color32>(pixels);
        Assert.Equal(isEmpty, pixels[5].a == 0);
        Assert.Equal(isEmpty, surface.GetProperty(ShaderProperties.IdOf("_MainTex")).content is Texture { isDestroyed: true });
    });

    /// <param name="player">A video player that loads its video from this server.</param>
    static TcpListener OpenServer(out VideoPlayer player)
    {
        // Port 0 lets the system choose a free port, which LocalEndpoint then returns for the
        // address. The listener queues connections, so the player may connect before Accept is
        // called.
        var server = new TcpListener(IPAddress.Loopback, 0);
        server.Start();
        player = new SceneObject("Video").AddComponent<VideoPlayer>();
        (player.source, player.url) = (VideoSource.Address, $"http://{server.LocalEndpoint}/film.webm");
        return server;
    }

    /// <summary>Accepts a connection and reads the request.</summary>
    static NetworkStream Accept(TcpListener server)
    {
        NetworkStream stream = server.AcceptTcpClient().GetStream();
        // Makes a later read fail after 5 s instead of blocking the test forever.
        stream.ReadTimeout = 5000;
        var query = new byte[4096];
        int length = stream.Read(query);
        Assert.Contains("User-Agent: Mozilla/5.0 ", Encoding.ASCII.GetString(query, 0, length));
        return stream;
    }

    [Fact]
    public void A_video_can_be_loaded_from_the_web() => TestEngine.Run(() =>
    {
        using TcpListener server = OpenServer(out VideoPlayer player);
        byte[] video = FileOf(OLD);
        // Accept blocks until the player connects, so the server needs its own thread while the
        // test runs frames.
        Task answer = Task.Run(() =>
        {
            using Stream stream = Accept(server);
            stream.Write(Encoding.ASCII.GetBytes($"HTTP/1.1 200 OK\r\nContent-Length: {video.Length}\r\nConnection: close\r\n\r\n"));
            stream.Write(video);
        });
        player.Play();
        Assert.True(player.isPlaying);
        WaitFor(() => player.isPrepared);
        Run(player, 0.5);
        Assert.InRange(player.frame, 3, 5);
        // Also passes on an exception from the server's thread, such as a failed check of the
        // request.
        answer.Wait();
    });

    [Fact]
    public void A_download_may_take_any_time_as_long_as_data_arrives() => TestEngine.Run(() =>
    {
        using TcpListener server = OpenServer(out VideoPlayer player);
        byte[] video = FileOf(OLD);
        Task answer = Task.Run(() =>
        {
            using Stream stream = Accept(server);
            stream.Write("HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n"u8);
            // At least 25 pieces with pauses of 0.1 s take 2.5 s or more. That exceeds the timeout
            // of 2 s, though no single gap comes near it. The response has no length, so closing
            // the connection marks its end.
            foreach (byte[] piece in video.Chunk(video.Length / 25))
            {
                stream.Write(piece);
                Thread.Sleep(100);
            }
        });
        // The timeout is static; it is restored even after a failure, since other tests share it.
        TimeSpan patience = VideoLoader.timeout;
        try
        {
            VideoLoader.timeout = TimeSpan.FromSeconds(2);
            player.Prepare();
            answer.Wait();
            WaitFor(() => player.isPrepared);
        }
        finally
        {
            VideoLoader.timeout = patience;
        }
    });

    [Fact]
    public void Stopping_a_video_ends_its_download() => TestEngine.Run(() =>
    {
        using TcpListener server = OpenServer(out VideoPlayer player);
        player.Prepare();
        using Stream stream = Accept(server);
        // Announces far more than the 13 bytes it sends, so the download is still waiting when
        // Stop is called.
        stream.Write("HTTP/1.1 200 OK\r\nContent-Length: 1000000\r\n\r\nThe beginning"u8);
        player.Stop();
        // A read returns 0 once the other side has closed the connection. If the download were
        // still open, it would throw after the timeout set in Accept.
        Assert.Equal(0, stream.Read(new byte[1]));
    });

    [Fact]
    public void A_video_that_is_too_large_is_refused_before_it_is_loaded() => TestEngine.Run(() =>
    {
        using TcpListener server = OpenServer(out VideoPlayer player);
        string error = "";
        player.errorReceived += (_, message) => error = message;
        player.Prepare();
        using Stream stream = Accept(server);
        // 64 MB are 67,108,864 bytes. As the announced data never arrives, the player can only
        // refuse the video by its header.
        stream.Write("HTTP/1.1 200 OK\r\nContent-Length: 100000000\r\n\r\nThe beginning"u8);
        WaitFor(() => error != "");
        Assert.Contains("larger than 64 MB", error);
    });

    /// <summary>
    /// Pairs each fault with a part of the expected message. The test below interprets the names;
    /// those that are numbers become the width in the file's header.
    /// </summary>
    public static TheoryData<string, string> Broken => new()
    {
        { "missing", "can't be played" }, { "foreign", "isn't a WebM file" }, { "empty", "isn't a WebM file" },
        { "cut", "ends in the middle" },
        { "0", "0 x 48" }, { "9000", "9000 x 48" }, { "size", "instead of" }, { "scheme", "aren't supported" },
        { "head", "it is damaged" }, { "pipe", "isn't a WebM file" },
    };

    [Theory]
    [MemberData(nameof(Broken))]
    public void A_video_that_can_not_be_played_reports_the_reason(string fault, string reason) => TestEngine.Run(() =>
    {
        using TempFolder folder = new();
        string path = Path.Combine(folder.Path, "film.webm");
        byte[] file = FileOf(NEW);
        int width = file.AsSpan().IndexOf(new byte[] { 0xB0, 1, 0, 0, 0, 0, 0, 0, 8 }) + 9; // offset of the video's width (8 bytes)
        // Replaces the two lowest bytes of the width, the high one first: 9000 is 0x2328 and
        // becomes 0x23, 0x28.
        void Widen(int size) => (file[width + 6], file[width + 7]) = ((byte)(size >> 8), (byte)size);
        // Faults that concern only the path, such as "missing" or "scheme", match no branch and
        // leave the bytes intact. "size" announces a width of 80 although the images are 64 wide,
        // which only shows when one is decoded.
        if (fault == "foreign") file = "a letter from home"u8.ToArray();
        else if (fault == "empty") file = [];
        else if (fault == "cut") file = file[..(file.Length / 2)];
        else if (fault == "size") Widen(80);
        else if (fault == "head") (file = FileOf(OLD))[319] = 0; // damages the header of the audio track
        else if (int.TryParse(fault, out int size)) Widen(size);
        if (fault == "pipe") Process.Start("mkfifo", path).WaitForExit(); // a pipe that never provides any data
        else if (fault != "missing") File.WriteAllBytes(path, file);

        using LogLines log = new();
        var player = new SceneObject("Video").AddComponent<VideoPlayer>();
        List<string> errors = [];
        player.errorReceived += (_, error) => errors.Add(error);
        (player.source, player.url) = (VideoSource.Address, fault == "scheme" ? "gopher://film" : path);
        player.Play();
        WaitFor(() => errors.Count > 0);
        // Gives the player a chance to report the same fault twice, which Assert.Single would then
        // reveal.
        TestEngine.Frame();
        Assert.Contains(reason, Assert.Single(errors));
        Assert.Contains(reason, Assert.Single(log));
        Assert.False(player.isPlaying);
    });

    /// <summary>Whatever a file contains, it can be played or is refused with an error.</summary>
    [Fact]
    public void Damaged_files_break_nothing()
    {
        // The fixed seed damages the same bytes in every run, so a failure can be repeated.
        var random = new Random(1);
        int openedFiles = 0;
        for (int round = 0; round < 300; round++)
        {
            byte[] bytes = FileOf(round % 2 == 0 ? NEW : OLD);
            int end = round % 3 == 0 ? bytes.Length : 700; // two of three files are damaged near the beginning, where the headers are
            // The limit is drawn again before each step, from 1 to 32. So at least one byte is
            // overwritten and at most 32 are, with small numbers being more likely.
            for (int i = 0; i < 1 << random.Next(6); i++) bytes[random.Next(end)] = (byte)random.Next(256);
            if (random.Next(4) == 0) bytes = bytes[..random.Next(bytes.Length)];
            // An exception counts as a refusal, but the filter lets OutOfMemoryException through:
            // a damaged size must be rejected before it leads to a huge allocation.
            try
            {
                var video = new WebmFile(bytes);
                openedFiles++;
                var samples = new float[SoundDecoder.MAX_PACKET_SAMPLES * 2];
                foreach (WebmFile.Track track in video.sounds)
                {
                    SoundDecoder sound = SoundDecoder.Open(video, track);
                    // May start beyond the end, as the clips last only 3 s.
                    sound.Start(random.NextDouble() * 4);
                    for (int i = 0; i < 20 && sound.Read(samples) > 0; i++) { }
                }
                using var codec = new VideoCodec(video.video.codec == "V_VP9");
                var pixels = new Color32[video.video.width * video.video.height];
                // GetRange throws if fewer blocks exist than requested, hence the minimum.
                foreach (WebmFile.Block block in video.video.blocks.GetRange(0, Math.Min(5, video.video.blocks.Count)))
                    if (codec.Decode(bytes.AsSpan(block.Start, block.Length))) codec.Read(pixels, video.video.width, video.video.height);
            }
            catch (Exception error) when (error is not (AccessViolationException or OutOfMemoryException or StackOverflowException))
            {
                // A damaged file may cause an exception, but mustn't crash the program.
            }
        }
        // Guards the test itself. If hardly any file opened, the decoders would go untested; if
        // nearly all did, the damage would be too harmless.
        Assert.InRange(openedFiles, 30, 270);
    }

    [Fact]
    public void A_playing_video_makes_no_garbage() => TestEngine.Run(() =>
    {
        VideoPlayer player = Open(NEW, video => video.isLooping = true);
        player.Play();
        // Passes the loop point at 3 s, so the restart is already behind the player when the
        // garbage is checked.
        Run(player, 3.5);
        Assert.Equal(0, TestEngine.Garbage());
    });
}
