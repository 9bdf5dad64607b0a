/*
 * Measures what a canvas update costs when its 100 texts change, when nothing changes, and when
 * the same kind of strings only go through the font's shaper. Setup builds the canvas once, and
 * the benchmarks then rotate through prepared strings, so that formatting numbers is not part of
 * the measured time.
 */
using System.Collections.Generic;
using System.IO;
using BenchmarkDotNet.Attributes;
using Engine;
using Text;

namespace Norq.Bench;

/// <summary>
/// Updating a canvas after its 100 texts have changed, compared with only shaping the texts. Target: at most 2.1 times as long, nothing
/// allocated.
/// </summary>
public class Labels
{
    const int COUNT = 100;

    readonly RichTextUI[] _texts = new RichTextUI[COUNT];
    readonly string[] _numbers = new string[COUNT * 2];
    readonly List<ShapedGlyph> _glyphs = [];
    /// <summary>
    /// Shaping and AllChanged advance this before using it. Text i gets string (i + _step) % 200,
    /// so the next call gives it a different one.
    /// </summary>
    int _step;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 1280, 720, offscreen: true);
        FontAsset.standard = FontAsset.FromFile(File.ReadAllBytes("/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf"));
        var canvas = new SceneObject("canvas", typeof(Canvas));
        for (int i = 0; i < COUNT; i++)
        {
            _texts[i] = new SceneObject("text", typeof(RichTextUI)).GetComponent<RichTextUI>()!;
            _texts[i].transform.SetParent(canvas.transform, false);
            // Ten columns 120 apart and rows 60 apart: text 37 is at (240, -120).
            _texts[i].rectTransform.anchoredPosition = new Vector2(i % 10 * 120 - 600, i / 10 * 60 - 300);
        }
        for (int i = 0; i < _numbers.Length; i++) _numbers[i] = $"{i * 37} / 7400";
        // Runs full updates before measuring, to keep the work of the first ones out of the
        // results.
        for (int i = 0; i < 3; i++) AllChanged();
    }

    [Benchmark(Baseline = true)]
    public void Shaping()
    {
        // Keeps the list's capacity, so later calls can refill it without growing it.
        _glyphs.Clear();
        _step++;
        for (int i = 0; i < COUNT; i++)
        {
            string text = _numbers[(i + _step) % _numbers.Length];
            FontAsset.standard!.file.Shape(text, 0, text.Length, false, _glyphs);
        }
    }

    [Benchmark]
    public void AllChanged()
    {
        _step++;
        for (int i = 0; i < COUNT; i++) _texts[i].text = _numbers[(i + _step) % _numbers.Length];
        Canvas.PrepareAll();
    }

    /// <summary>Target: almost no time.</summary>
    [Benchmark]
    public void Unchanged() => Canvas.PrepareAll();

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();
}
