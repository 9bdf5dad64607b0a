using System;
using Engine.UI;
using Text;
using Xunit;

namespace Engine.Tests;

public class RichTextTests
{
    static readonly Color INK = new(0.133f, 0.188f, 0.227f, 1);

    /// <summary>The rectangle around what isn't black, in pixels.</summary>
    static RectInt Drawn()
    {
        var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
        GraphicsDevice.screen.colours[0].Read<Color32>(pixels);
        int left = TestEngine.WIDTH, bottom = TestEngine.HEIGHT, right = 0, top = 0;
        for (int i = 0; i < pixels.Length; i++)
        {
            if (pixels[i].r < 100) continue;
            int x = i % TestEngine.WIDTH, y = i / TestEngine.WIDTH;
            (left, right, bottom, top) = (Math.Min(left, x), Math.Max(right, x + 1), Math.Min(bottom, y), Math.Max(top, y + 1));
        }
        return new RectInt(left, bottom, right - left, top - bottom);
    }

    [Theory]
    [InlineData(TextAnchor.UpperLeft, 20, 160)]
    [InlineData(TextAnchor.MiddleCenter, 160, 90)]
    [InlineData(TextAnchor.LowerRight, 300, 20)]
    public void Stands_where_its_alignment_says(TextAnchor alignment, int x, int y) => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 20, 20, 280, 140);
        (text.text, text.fontSize, text.alignment) = ("HHH", 20, alignment);
        TestEngine.Frame();
        RectInt drawn = Drawn();
        Assert.InRange(drawn.height, 14, 15);
        Assert.InRange(drawn.width, 38, 46);
        int column = (int)alignment % 3, row = (int)alignment / 3;
        Assert.InRange(x - (drawn.x + drawn.width * column / 2), -3, 3);
        Assert.InRange(MathF.Abs(y - (drawn.y + drawn.height * (2 - row) / 2f)), 0, 9); // letters have room above and below
    });

    [Fact]
    public void Wraps_at_blanks_and_between_chinese_characters() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 100, 100);
        text.fontSize = 20;
        foreach ((string words, int lines) in new[] { ("one two", 1), ("one two three", 2), ("one\ntwo", 2), ("世界地图和", 1), ("世界地图和军团", 2), ("Donaudampfschifffahrt", 3) })
        {
            text.text = words;
            Assert.Equal(MathF.Round(27.24f * lines), MathF.Round(text.preferredHeight));
        }
        text.wraps = false;
        Assert.Equal(27.24f, text.preferredHeight, 0.01f);
    });
}
