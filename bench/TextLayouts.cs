/*
 * Measures what text layout costs beyond shaping. SetUp loads a Latin font with Chinese and Arabic
 * fonts to fall back on, builds the text and lays it out once to get its runs. Shaping then only
 * shapes these stored runs, while Layout repeats all steps from reading the markup to placing the
 * glyphs.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using BenchmarkDotNet.Attributes;
using Engine;
using Text;

namespace Norq.Bench;

/// <summary>Laying out 1,000 characters of mixed writing systems, compared with only shaping them. Target: at most twice as long.</summary>
public class TextLayouts
{
    /// <summary>The fonts are in the packages fonts-noto-core and fonts-wqy-microhei.</summary>
    const string FONTS = "/usr/share/fonts/truetype/";

    readonly TextLayout _layout = new();
    readonly List<ShapedGlyph> _glyphs = [];
    TextRun[] _runs = [];
    string _text = "";
    FontAsset _font = null!;

    [GlobalSetup]
    public void SetUp()
    {
        FontAsset Open(string path, params ReadOnlySpan<FontAsset> others) => FontAsset.FromFile(File.ReadAllBytes(FONTS + path), null, others);
        _font = FontAsset.standard = Open("noto/NotoSans-Regular.ttf", Open("wqy/wqy-microhei.ttc"), Open("noto/NotoSansArabic-Regular.ttf"));
        const string PART = "The harbour wakes before the sun does, 12,500 gulls argue. "
            + "世界地图和军团在这里等待着您的命令，请尽快出发。 مرحبا بالعالم، هذا نص طويل. ";
        // Ten repeats must give at least 1,000 characters, or taking the range would throw.
        _text = string.Concat(Enumerable.Repeat(PART, 10))[..1000];
        Layout();
        _runs = _layout.runs.ToArray();
    }

    [GlobalCleanup]
    public void CleanUp() => FontAsset.standard = null;

    [Benchmark(Baseline = true)]
    public void Shaping()
    {
        _glyphs.Clear();
        // An odd level marks text from right to left, such as the Arabic part.
        foreach (ref readonly TextRun run in _runs.AsSpan())
            run.font!.Shape(_text, run.start, run.end - run.start, (run.level & 1) != 0, _glyphs);
    }

    [Benchmark]
    public void Layout()
    {
        // Each step works on what the previous one left in _layout, so their order is fixed.
        _layout.markup.Read(_text, hasTags: true, 20, FontStyle.Normal, SpriteAsset.standard);
        _layout.Split(_font);
        _layout.Shape(null);
        _layout.Break(30, 1);
        _layout.Place(30, 0);
    }
}
