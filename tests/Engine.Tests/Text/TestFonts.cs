using System;
using System.IO;
using Text;

namespace Engine.Tests;

/// <summary>Opens fonts that are installed on the system, such as those that the game's content uses.</summary>
static class TestFonts
{
    const string FOLDER = "/usr/share/fonts/truetype/";

    static readonly FontAsset s_bold = Open("noto/NotoSans-Bold.ttf");
    static readonly FontAsset s_chinese = Open("wqy/wqy-microhei.ttc");
    static readonly FontAsset s_arabic = Open("noto/NotoSansArabic-Regular.ttf");

    /// <summary>Sets the standard font of all texts, until the engine is reset.</summary>
    public static FontAsset Use() => FontAsset.standard =
        Open("noto/NotoSans-Regular.ttf", s_bold, s_chinese, s_arabic);

    public static FontAsset Open(string path, FontAsset? bold = null, params ReadOnlySpan<FontAsset> fallbacks) =>
        FontAsset.FromFile(File.ReadAllBytes(FOLDER + path), bold, fallbacks);
}
