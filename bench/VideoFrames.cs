using System;
using System.Threading.Tasks;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Video;
using Norq.Pack;

namespace Norq.Bench;

/// <summary>
/// Showing a video's next frame, compared with uploading a texture of the same size. Target: at most 1.5 times as long, nothing allocated
/// on the game's thread.
/// </summary>
[InvocationCount(FRAMES, FRAMES)]
public class VideoFrames
{
    /// <summary>Frames per iteration: not more than a video decodes in advance, so that the benchmark never waits for a frame.</summary>
    const int FRAMES = 5;
    const int WIDTH = 1280, HEIGHT = 720;

    readonly Color32[][] _pixels = new Color32[FRAMES][];
    int _next;
    GpuTexture _texture = null!;
    VideoPlayer _player = null!;

    [GlobalSetup(Target = nameof(Upload))]
    public void SetUpTexture()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _texture = new GpuTexture("picture", GpuFormat.SRGBA8, WIDTH, HEIGHT);
        for (int i = 0; i < FRAMES; i++) _pixels[i] = GC.AllocateArray<Color32>(WIDTH * HEIGHT, pinned: true);
    }

    [GlobalSetup(Target = nameof(Video))]
    public void SetUpVideo()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        byte[] video = VideoMaker.Make(WIDTH, HEIGHT, 25, 50, static (i, pixels) =>
        {
            for (int n = 0; n < pixels.Length; n++) pixels[n] = new Color32((byte)(n + i * 4), (byte)(n / WIDTH + i), 90, 255);
        });
        _player = new SceneObject("film").AddComponent<VideoPlayer>();
        (_player.clip, _player.isLooping, _player.timeUpdateMode) = (VideoClip.FromFile(video), true, VideoClock.Game);
        _player.Play();
        while (!_player.isPrepared) Video();
    }

    /// <summary>Writes the pixels on another thread, as a video player does.</summary>
    [IterationSetup(Target = nameof(Upload))]
    public void Write() => Task.Run(() =>
    {
        foreach (Color32[] pixels in _pixels) pixels.AsSpan().Fill(new Color32((byte)_next, 0, 0, 255));
    }).Wait();

    [IterationSetup(Target = nameof(Video))]
    public void Decode() => _player.WaitUntilAhead();

    [GlobalCleanup]
    public void CleanUp()
    {
        _texture?.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void Upload() => _texture.Write<Color32>(_pixels[_next++ % FRAMES]);

    [Benchmark]
    public void Video()
    {
        Time.StartFrame(1 / 25f);
        VideoPlayer.AdvanceAll();
    }
}
