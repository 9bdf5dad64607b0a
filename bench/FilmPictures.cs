using System;
using System.Threading.Tasks;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Video;
using Norq.Pack;

namespace Norq.Bench;

/// <summary>
/// Showing the next frame of a playing video of 1280 x 720, compared with uploading a texture of that size. In both cases
/// another thread has written the pixels. Target: at most 1.5 times as long, nothing allocated on the game's thread.
/// </summary>
[InvocationCount(PICTURES, PICTURES)]
public class FilmPictures
{
    /// <summary>Number of frames that a video has decoded in advance.</summary>
    const int PICTURES = 5;
    const int WIDTH = 1280, HEIGHT = 720;

    readonly Color32[][] _pixels = new Color32[PICTURES][];
    int _next;
    GpuTexture _texture = null!;
    VideoPlayer _player = null!;

    [GlobalSetup(Target = nameof(Upload))]
    public void SetUpTexture()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _texture = new GpuTexture("picture", GpuFormat.SRGBA8, WIDTH, HEIGHT);
        for (int i = 0; i < PICTURES; i++) _pixels[i] = GC.AllocateArray<Color32>(WIDTH * HEIGHT, pinned: true);
    }

    [GlobalSetup(Target = nameof(Film))]
    public void SetUpFilm()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        byte[] film = FilmMaker.Make(WIDTH, HEIGHT, 25, 50, static (i, pixels) =>
        {
            for (int n = 0; n < pixels.Length; n++) pixels[n] = new Color32((byte)(n + i * 4), (byte)(n / WIDTH + i), 90, 255);
        });
        _player = new SceneObject("film").AddComponent<VideoPlayer>();
        (_player.clip, _player.isLooping, _player.timeUpdateMode) = (VideoClip.FromFile(film), true, VideoClock.Game);
        _player.Play();
        while (!_player.isPrepared) Film();
    }

    [IterationSetup(Target = nameof(Upload))]
    public void Write() => Task.Run(() =>
    {
        foreach (Color32[] pixels in _pixels) pixels.AsSpan().Fill(new Color32((byte)_next, 0, 0, 255));
    }).Wait();

    [IterationSetup(Target = nameof(Film))]
    public void Decode() => _player.WaitUntilAhead();

    [GlobalCleanup]
    public void CleanUp()
    {
        _texture?.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void Upload() => _texture.Write<Color32>(_pixels[_next++ % PICTURES]);

    [Benchmark]
    public void Film()
    {
        Time.StartFrame(1 / 25f);
        VideoPlayer.AdvanceAll();
    }
}
