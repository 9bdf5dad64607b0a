using System;
using System.IO;
using Text;

namespace Engine.Tests;

/// <summary>The fonts that the game's content is made of, as they are installed.</summary>
static class TestFonts
{
    const string FOLDER = "/usr/share/fonts/truetype/";

    static readonly FontAsset s_bold = Open("noto/NotoSans-Bold.ttf");
    static readonly FontAsset s_chinese = Open("wqy/wqy-microhei.ttc");
    static readonly FontAsset s_arabic = Open("noto/NotoSansArabic-Regular.ttf");

    /// <summary>The fonts of all texts, until the engine is reset.</summary>
    public static FontAsset Use() => FontAsset.standard =
        Open("noto/NotoSans-Regular.ttf", s_bold, s_chinese, s_arabic);

    public static FontAsset Open(string path, FontAsset? bold = null, params ReadOnlySpan<FontAsset> fallbacks) =>
        FontAsset.FromFile(File.ReadAllBytes(FOLDER + path), bold, fallbacks);
}
