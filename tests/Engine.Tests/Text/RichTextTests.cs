/*
 * Checks layout, markup and drawing of rich texts, mostly from the outside: by the pixels of a
 * rendered frame, by measures such as preferred height and character rectangles, or by the
 * vertices of a mesh. A typical test runs inside TestEngine.Run, opens fonts through TestFonts,
 * adds texts to a canvas, runs a frame and then looks at the result. Measures are also read
 * without a frame, because the texts have to answer them on demand. The two tests of Markup need
 * neither engine nor fonts. Expected sizes are mostly ranges, since smoothed edges and rounding
 * move a result by a pixel or so.
 */
using System;
using System.Diagnostics;
using System.Linq;
using Engine.Rendering.Universal;
using Engine.UI;
using Text;
using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

/// <summary>
/// Positions written as numbers suit a frame of 320 by 180 pixels, with y counted upwards from the
/// lower edge. The centre, where a camera at the origin shows the world's origin, is therefore 160,
/// 90.
/// </summary>
public class RichTextTests
{
    /// <summary>Returns the rectangle around all bright pixels of the frame.</summary>
    static RectInt Drawn()
    {
        // Reads the frame that was drawn last and doesn't draw one itself, so a test has to call
        // TestEngine.Frame after its changes.
        var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
        GraphicsDevice.screen.colors[0].Read<Color32>(pixels);
        // The limits start inside out, so that the first bright pixel replaces all four. If there
        // is none, they stay as they are and the width becomes 0 - WIDTH. A negative width thus
        // means an empty frame.
        int left = TestEngine.WIDTH, bottom = TestEngine.HEIGHT, right = 0, top = 0;
        for (int i = 0; i < pixels.Length; i++)
        {
            // Only red is compared, so pure green or blue counts as dark. Faint edge pixels below
            // 100 are left out as well.
            if (pixels[i].r < 100) continue;
            // Pixels are stored row by row: with a width of 320, index 650 is x 10 in row 2. The
            // upper limits get one added, so that right - left is a count of pixels.
            int x = i % TestEngine.WIDTH, y = i / TestEngine.WIDTH;
            (left, right) = (Math.Min(left, x), Math.Max(right, x + 1));
            (bottom, top) = (Math.Min(bottom, y), Math.Max(top, y + 1));
        }
        return new RectInt(left, bottom, right - left, top - bottom);
    }

    /// <summary>Runs a frame and returns its pixels.</summary>
    static Color32[] Draw()
    {
        // The frame has to run before the pixels are read. Each call fills a new array, so earlier
        // results can be kept and compared with later ones.
        TestEngine.Frame();
        var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
        GraphicsDevice.screen.colors[0].Read<Color32>(pixels);
        return pixels;
    }

    /// <summary>
    /// The same canvas is drawn on the screen, through two cameras and in the world. The screen's
    /// frame is the reference for the cameras, while in the world, frames with and without
    /// multisampling are compared.
    /// </summary>
    [Fact]
    public void Letters_on_cameras_and_in_the_world_are_as_sharp_as_on_the_screen() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        // Covers the left half, so that the black text stands on white and the white one on the
        // dark background. The fractions in the positions below put the letters between whole
        // pixels.
        Screen.Add<Image>(canvas, 0, 0, 160, 180, Color.white);
        foreach ((float x, Color color) in ((float, Color)[])[(10.52f, Color.black), (170.52f, Color.white)])
            Screen.Add<RichTextUI>(canvas, x, 0.4f, 140, 170, color).text = "<size=12>Hill</size> and <size=16>illness</size>";
        // The overlay camera is moved away, turned and given a perspective view. Letters that
        // depended on the camera's position or projection would differ from those on the screen.
        Camera camera = AddCamera(), overlay = AddCamera("overlay");
        camera.backgroundColor = new Color(0.1f, 0.1f, 0.1f);
        (overlay.orthographic, overlay.data.renderType) = (false, CameraRenderType.Overlay);
        (overlay.transform.position, overlay.transform.eulerAngles) = (new Vector3(300, 50, 200), new Vector3(50, 45, 0));
        camera.data.cameraStack!.Add(overlay);
        RenderPipeline.asset.msaaSampleCount = 4;
        // Has to be drawn before the placement changes, since the frames of both cameras are
        // compared with it.
        Color32[] onScreen = Draw();
        canvas.placement = CanvasPlacement.Camera;
        foreach (Camera worldCamera in (Camera[])[camera, overlay])
        {
            canvas.worldCamera = worldCamera;
            // Zip pairs the pixels at the same position. The largest single difference counts, not
            // the average, so one blurred letter is enough to fail.
            Assert.InRange(onScreen.Zip(Draw(), (a, b) => Math.Abs(a.r - b.r)).Max(), 0, 30);
        }

        // With an orthographic size of half the frame's height, one unit of the world covers one
        // pixel, so the letters appear in the size in which they were laid out.
        canvas.placement = CanvasPlacement.World;
        (canvas.transform.position, canvas.transform.localScale, camera.orthographicSize) = (default, Vector3.one, TestEngine.HEIGHT / 2);
        KeepsEdges();
        // Hides the canvas, so that the second check sees the sign alone.
        canvas.sceneObject.SetActive(false);
        var sign = new SceneObject("sign").AddComponent<RichTextWorld>();
        (sign.text, sign.fontSize) = ("Hill and illness", 16);
        KeepsEdges();

        Object.Destroy(camera.sceneObject); // leaves only the overlay camera, as when a scene closes
        // Nothing is asserted after this point: the frames only have to run to their end.
        TestEngine.Frame();
        TestEngine.Frame();

        // Checks that multisampling, which smooths the edges of objects, hardly changes letters.
        static void KeepsEdges()
        {
            RenderPipeline.asset.msaaSampleCount = 1;
            Color32[] asDrawn = Draw();
            // Without this, two frames without any letters would be equal and pass.
            Assert.Contains(asDrawn, pixel => pixel.r > 200);
            RenderPipeline.asset.msaaSampleCount = 4;
            Assert.InRange(asDrawn.Zip(Draw(), (a, b) => Math.Abs(a.r - b.r)).Max(), 0, 30);
        }
    });

    /// <summary>
    /// The numbers are the point of the text's rectangle, from 20, 20 to 300, 160, at which the
    /// text should be: its upper left corner, its centre and its lower right corner.
    /// </summary>
    [Theory]
    [InlineData(TextAnchor.UpperLeft, 20, 160)]
    [InlineData(TextAnchor.MiddleCenter, 160, 90)]
    [InlineData(TextAnchor.LowerRight, 300, 20)]
    public void A_text_is_placed_by_its_alignment(TextAnchor alignment, int x, int y) => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 20, 20, 280, 140);
        (text.text, text.fontSize, text.alignment) = ("HHH", 20, alignment);
        TestEngine.Frame();
        RectInt drawn = Drawn();
        Assert.InRange(drawn.height, 14, 15);
        Assert.InRange(drawn.width, 38, 46);
        // Relies on the enum's values running row by row from the upper left: 4 is column 1 and
        // row 1, the middle, and 8 is column 2 and row 2, the lower right.
        int column = (int)alignment % 3, row = (int)alignment / 3;
        // Picks the matching point of the drawn letters: column 0 gives their left edge, 1 their
        // centre and 2 their right edge. Rows count from the top but y from the bottom, hence 2 -
        // row below.
        Assert.InRange(x - (drawn.x + drawn.width * column / 2), -3, 3);
        Assert.InRange(MathF.Abs(y - (drawn.y + drawn.height * (2 - row) / 2f)), 0, 9); // a line is taller than its letters
    });

    [Fact]
    public void An_underlined_line_ends_with_its_last_word() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        // At size 30, the two words don't fit side by side into a width of 100, so the line breaks
        // at the underlined blank.
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 100, 0, 100, 100);
        (text.text, text.fontSize, text.alignment) = ("<u>HHHH HHHH</u>", 30, TextAnchor.UpperRight);
        TestEngine.Frame();
        // The drawn area includes the underline, so a limit of 200, the right edge of the
        // rectangle, holds for the line as well as for the letters.
        Assert.InRange(Drawn().xMax, 190, 200);
        (text.text, text.alignment) = ("<u>      </u>", TextAnchor.UpperLeft); // underlined blanks, like a line to write on
        TestEngine.Frame();
        // Blanks have no pixels of their own, so this is the width of the underline alone.
        Assert.InRange(Drawn().width, 40, 60);
    });

    [Fact]
    public void Lines_wrap_at_blanks_and_between_chinese_characters() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        // The width of 100 decides the cases below: five Chinese characters of size 20 just fill
        // it, and seven need a second line. A word that is wider than the rectangle is broken
        // although it has no blank.
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 100, 100);
        text.fontSize = 20;
        (string words, int lines)[] cases =
        [
            ("one two", 1), ("one two three", 2), ("one\ntwo", 2), ("世界地图和", 1), ("世界地图和军团", 2),
            ("Donaudampfschifffahrt", 3), (" MMMMMMMMMMM", 4),
        ];
        foreach ((string words, int lines) in cases)
        {
            text.text = words;
            // A line is 27.24 high, which is the size of 20 times the font's line height of 1.362.
            // Both sides are rounded to hide small errors of the sum: three lines are 81.72,
            // compared as 82.
            Assert.Equal(MathF.Round(27.24f * lines), MathF.Round(text.preferredHeight));
        }
        text.wraps = false;
        // The text is still the last of the cases, which took four lines while wrapping was on.
        Assert.Equal(27.24f, text.preferredHeight, 0.01f);
        text.text = "one";
        float width = text.preferredWidth;
        text.text = "one\r\n\u0007one";
        // The width is still that of a single "one", so neither the carriage return nor the
        // control character takes up space, and \r\n counts as one line break.
        Assert.Equal((width, 2), (text.preferredWidth, text.lineCount)); // no boxes for invisible characters
    });

    [Fact]
    public void Letters_missing_in_the_bold_font_are_thickened() => TestEngine.Run(() =>
    {
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 100, 100);
        // The bold font here is an Arabic one, which lacks the letters of "Sea". The font is set
        // on the text itself, so this test doesn't need a standard font.
        text.font = TestFonts.Open("noto/NotoSans-Regular.ttf", bold: TestFonts.Open("noto/NotoSansArabic-Regular.ttf"));
        text.text = "Sea";
        float width = text.preferredWidth;
        text.text = "<b>Sea</b>";
        // An equal width shows that the letters still come from the regular font and that
        // thickening them doesn't move their neighbours.
        Assert.Equal(width, text.preferredWidth);
    });

    [Fact]
    public void Fallbacks_of_the_standard_font_also_apply_to_other_fonts() => TestEngine.Run(() =>
    {
        FontAsset thai = TestFonts.Open("noto/NotoSansThai-Regular.ttf");
        // The fallback is added only to the standard font. The font asked in the next line is
        // opened without any fallbacks of its own.
        TestFonts.Use().AddFallback(thai);
        Assert.Equal(thai, TestFonts.Open("noto/NotoSans-Bold.ttf").FontOf('ก'));
    });

    [Fact]
    public void The_preferred_height_of_an_inactive_text_follows_its_width() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 50, 100);
        (text.text, text.fontSize) = ("one two three", 20);
        // In a width of 50, each of the three words has its own line. In the width of 300 set
        // below, they share one, hence the division by 3. The width changes only after the text
        // became inactive.
        float high = text.preferredHeight;
        text.sceneObject.SetActive(false);
        text.rectTransform.sizeDelta = new Vector2(300, 100);
        Assert.Equal(high / 3, text.preferredHeight, 0.1f);
    });

    [Fact]
    public void A_rectangle_that_fits_itself_to_its_text_does_so_from_the_start() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        TestEngine.Frame();
        RichTextUI template = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 0, 0);
        (template.text, template.autoSizeTextContainer) = ("one two three", true);
        template.rectTransform.sizeDelta = new Vector2(50, 10); // smaller than its text, as authored
        // No frame runs between the copy and the first check, so the copy has to fit itself by the
        // time it is asked.
        RichTextUI text = Object.Instantiate(template)!;
        // The first round checks the copied text, which is on one line although the authored width
        // of 50 would break it. The new text set at the end of that round is checked by the second
        // one.
        foreach (int lines in (int[])[1, 2])
        {
            Assert.Equal((lines, text.preferredHeight), (text.lineCount, text.rectTransform.rect.height));
            text.text = "a line that is much longer\nand another one";
        }
    });

    [Fact]
    public void A_text_can_be_culled_and_its_mesh_changed_or_replaced() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        // The reference for an empty canvas, to which the culled, transparent and cleared states
        // are compared.
        Color32[] nothing = Draw();
        RichTextUI other = Screen.Add<RichTextUI>(canvas, 0, 0, 100, 40);
        other.text = "other";
        (Color32[] otherPixels, Mesh otherMesh) = (Draw(), other.mesh!);
        // Hides the other text but keeps its mesh, which is handed to the second text further
        // down.
        other.sceneObject.SetActive(false);
        RichTextUI text = Screen.Add<RichTextUI>(canvas, 0, 0, 100, 40);
        text.text = "text";
        Color32[] pixels = Draw();

        text.Cull(new Rect(0, 0, 100, 100), true); // relative to the canvas's centre, so the text is outside
        Assert.Equal(nothing, Draw());
        // Relative to the centre, the text covers -160 to -60 and -90 to -50, which overlaps this
        // rectangle only in part. That is enough for it to be drawn whole.
        text.Cull(new Rect(-100, -100, 100, 100), true);
        Assert.Equal(pixels, Draw());
        Mesh mesh = text.mesh!;
        mesh.colors32 = new Color32[mesh.vertexCount]; // transparent
        text.UpdateVertexData(16);
        Assert.Equal(nothing, Draw());
        // The text's own string doesn't change, yet the frame has to show the word of the other
        // mesh.
        text.UpdateGeometry(otherMesh, 0);
        Assert.Equal(otherPixels, Draw());
        text.ClearMesh();
        Assert.Equal(nothing, Draw());
    });

    [Fact]
    public void Links_and_sprites_can_be_placed_between_letters() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        // The sprite gets its name from the texture, as Sprite.Create is given no other. The tags
        // of the text find it by this name.
        static Sprite MakeSprite(string name, Color32 color)
        {
            var texture = new Texture2D(8, 8) { name = name };
            texture.GetPixels<Color32>().Fill(color);
            return Sprite.Create(texture, new Rect(0, 0, 8, 8), Vector2.zero);
        }
        Color32 gold = new(240, 180, 40, 255), silver = new(200, 200, 210, 255);
        Sprite spoon = MakeSprite("spoon", silver); // the next lines trim its empty left half, like an atlas
        // The sprite stays 8 pixels wide, but its texture now covers only the 4 columns from x 4
        // on. The offset of 4 says where they belong in the sprite, so the left half has to stay
        // empty when drawn.
        TypeTable.Get(typeof(Sprite)).FindField("textureRect")!.SetNumbers(spoon, [4, 0, 4, 8]);
        TypeTable.Get(typeof(Sprite)).FindField("textureRectOffset")!.SetNumbers(spoon, [4, 0]);
        SpriteAsset.standard.AddFallback(new SpriteAsset { sprites = [MakeSprite("coin", gold), spoon] });
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 100, 320, 40);
        (text.text, text.fontSize) = ("a <link=\"one\">b c</link> <sprite=coin> <sprite=spoon><b><link=two>d", 30);
        TestEngine.Frame();
        // Tags don't count, but a sprite counts as one character: a, blank, b, blank, c, blank,
        // coin, blank, spoon and d. The coin is therefore character 6 and the spoon character 8.
        Assert.Equal(10, text.characterCount);
        string found = "";
        for (int i = 0; i < text.characterCount; i++)
        {
            Assert.True(text.TryGetCharacterRect(i, out Rect rect));
            // Character rectangles are relative to the text, which lies 100 above the lower edge,
            // while links and pixels are looked up by their position on the screen.
            Vector2 point = rect.center + new Vector2(0, 100);
            int link = text.FindLink(point, null);
            found += link < 0 ? "." : text.GetLinkId(link)[0];
            if (i == 6) AssertNear(gold, TestEngine.Pixel((int)point.x, (int)point.y));
            if (i != 8) continue;
            AssertNear(default, TestEngine.Pixel((int)point.x - 5, (int)point.y));
            AssertNear(silver, TestEngine.Pixel((int)point.x + 5, (int)point.y));
        }
        // One sign for each character: the first letter of its link's id, or a dot outside of
        // links. The blank within the first link belongs to it, and the second link, which is
        // never closed, reaches to the end.
        Assert.Equal("..ooo....t", found);
        text.text = "<alpha=#80><sprite=coin>";
        TestEngine.Frame();
        Assert.True(text.TryGetCharacterRect(0, out Rect coin));
        // An alpha of 80 in hexadecimal is 128 of 255, about half. Over black, this leaves half of
        // the gold: 240, 180, 40 becomes 120, 90, 20.
        AssertNear(new Color32(120, 90, 20, 255), TestEngine.Pixel((int)coin.center.x, (int)coin.center.y + 100));
        text.maxVisibleCharacters = 0;
        TestEngine.Frame();
        // A negative width means that no bright pixel was found.
        Assert.True(Drawn().width < 0);
    });

    /// <summary>
    /// What isn't a valid tag stays in the text letter by letter: unknown names, a lone bracket, a
    /// sprite that the empty asset doesn't have, or a colour with two digits. Tags may overlap or
    /// close something that was never opened, and are still removed. Within noparse, tags are
    /// ordinary text, and br becomes a line break. The long address checks that a tag isn't given
    /// up because of its length.
    /// </summary>
    [Theory]
    [InlineData("<color=red>open", "open")] // without a closing tag
    [InlineData("1 < 2 > 0 <nothing> <", "1 < 2 > 0 <nothing> <")]
    [InlineData("<b>a<i>b</b>c</i></u>", "abc")]
    [InlineData("<noparse><b></noparse><br>x", "<b>\nx")]
    [InlineData("<sprite=7><color=#12>", "<sprite=7><color=#12>")]
    [InlineData("<link=\"https://forms.example.org/d/e/1SAIpQLSfT0c9vWq3mZr8kYx2bNn5uHj7eGdLaPoKiRtVwXyZ/viewform"
        + "?usp=link&entry.1837163=Anna&entry.2093341=Harbour\">Survey</link>", "Survey")]
    public void Valid_tags_are_removed_from_the_plain_text(string text, string plain)
    {
        var markup = new Markup();
        markup.Read(text, hasTags: true, 20, FontStyle.Normal, new SpriteAsset());
        Assert.Equal(plain, markup.plain.ToString());
    }

    /// <summary>
    /// In the short form, each digit is doubled: F80 becomes FF, 88 and 00, or 255, 136 and 0. A
    /// fourth digit or pair is the opacity. In the last case, the closing tag brings back red but
    /// leaves the opacity at 128, so the two are kept apart.
    /// </summary>
    [Theory]
    [InlineData("<#F80>", 255, 136, 0, 255)]
    [InlineData("<#F808>", 255, 136, 0, 136)]
    [InlineData("<color=#E7AA5E>", 231, 170, 94, 255)]
    [InlineData("<color=#E7AA5E80>", 231, 170, 94, 128)]
    [InlineData("<color=red><alpha=#80><color=blue></color>", 255, 0, 0, 128)]
    public void Tags_set_the_colour_and_the_opacity(string tags, byte r, byte g, byte b, byte a)
    {
        var markup = new Markup();
        markup.Read(tags, hasTags: true, 20, FontStyle.Normal, null);
        // The last style is the one in force after all tags, even though no letter follows them.
        Assert.Equal(new Color32(r, g, b, a), markup.styles[^1].color);
    }

    /// <summary>Capital letters stand for Arabic ones.</summary>
    [Theory]
    [InlineData("ab ABC 12 de", "ab 12 CBA de")]
    [InlineData("ABC ab 12 DE", "ED ab 12 CBA")]
    public void Arabic_words_run_to_the_left(string text, string shown) => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI label = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 320, 40);
        // Replaces letters one for one, A by U+0628, B by U+0629 and so on, so an index means the
        // same character in both strings.
        label.text = string.Concat(text.Select(c => c is >= 'A' and <= 'Z' ? (char)(c - 'A' + '\u0628') : c));
        float LeftOf(int character) => label.TryGetCharacterRect(character, out Rect rect) ? rect.x : -1;
        // Sorts the characters by their left edges and spells them with the original letters,
        // which gives the line as the eye sees it. The digits of 12 keep their order even between
        // Arabic words. In the second case, the line starts with an Arabic word, so the whole line
        // runs from right to left.
        Assert.Equal(shown, string.Concat(Enumerable.Range(0, text.Length).OrderBy(LeftOf).Select(i => text[i])));
    });

    [Fact]
    public void Automatic_size_is_the_largest_that_fits() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 320, 50);
        (text.autoSize, text.minSize, text.maxSize) = (true, 8, 60);
        text.text = "Hej";
        TestEngine.Frame();
        Assert.InRange(text.fontSize, 36, 36.8f); // the height of 50, divided by the font's line height of 1.362
        text.text = "The harbour wakes before the sun does. Ropes creak, gulls argue, and one lamp still burns on the pier.";
        TestEngine.Frame();
        // Two lines fit into the height of 50 up to a size of 50 / 2 / 1.362, about 18.4. A size
        // below that shows that the text was wrapped instead of shrunk to one line.
        Assert.InRange(text.fontSize, 12, 18.4f);

        // Smaller letters keep a word on one line, unless it is too long even for the smallest size.
        text.rectTransform.sizeDelta = new Vector2(120, 50);
        (string words, float least, float most)[] cases =
        [
            ("Defences", 20, 30), ("Verteidigungsanlage ausbauen", 11, 13), ("Donaudampfschifffahrtsgesellschaft", 13, 18.4f),
            ("กองทัพกำลังเดินทาง", 13, 18.4f), // several words, but no blanks
        ];
        // A result above 18.4 means one line, as for the first case. The second is limited by its
        // long first word, which has to fit into 120. The last two may be broken within, so they
        // stay larger than that.
        foreach ((string words, float least, float most) in cases)
        {
            text.text = words;
            TestEngine.Frame();
            Assert.InRange(text.fontSize, least, most);
        }
    });

    [Fact]
    public void Outlines_are_drawn_around_letters_on_canvases_and_in_the_world() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        var outlined = new Material(Shader.Find("Engine/TextOutlined"));
        outlined.SetFloat("_OutlineWidth", 0.8f);
        outlined.SetColor("_OutlineColor", new Color(0, 1, 0, 1));
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 100, 100, 100, 60, new Color(1, 0, 0, 1));
        (text.text, text.fontSize, text.material) = ("I", 40, outlined);
        // Shows the label in the world. Half a height of 90 makes one unit one pixel, so the
        // label, centred on the origin, has its middle at 160, 90.
        Camera camera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        (camera.orthographic, camera.orthographicSize) = (true, 90);
        (camera.backgroundColor, camera.clearFlags) = (Color.black, CameraClearFlags.SolidColor);
        camera.transform.position = new Vector3(0, 0, -10);
        var label = new SceneObject("label", typeof(RectTransform)).AddComponent<RichTextWorld>();
        (label.text, label.fontSize) = ("I", 40);
        (label.alignment, label.color) = (TextAnchor.MiddleCenter, new Color(0, 0, 1, 1));
        label.material = new Material(Shader.Find("Engine/TextWorldOutlined"));
        // The world has a shader of its own, so the width and the colour of the outline are copied
        // to its material.
        label.material.CopyPropertiesFromMaterial(outlined);
        TestEngine.Frame();
        Assert.True(text.TryGetCharacterRect(0, out Rect rect));
        int centreX = 100 + (int)rect.center.x, centreY = 100 + (int)rect.center.y;
        // The middle of the stem keeps the text's colour, and 4 pixels to its left the outline
        // begins to show. The label is checked in the same way, with blue letters.
        AssertNear(new Color32(255, 0, 0, 255), TestEngine.Pixel(centreX, centreY));
        AssertNear(new Color32(0, 255, 0, 255), TestEngine.Pixel(centreX - 4, centreY));
        AssertNear(new Color32(0, 0, 255, 255), TestEngine.Pixel(160, 90));
        AssertNear(new Color32(0, 255, 0, 255), TestEngine.Pixel(156, 90));
        label.text = "";
        TestEngine.Frame();
        // An empty text has to remove what it drew before, including the outline.
        AssertNear(new Color32(0, 0, 0, 255), TestEngine.Pixel(160, 90));
    });

    /// <summary>Draws the same letter 30 times, at different subpixel positions. All copies must look equally thick.</summary>
    [Fact]
    public void Small_letters_in_a_scaled_window_are_equally_thick() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 10, 60, 600, 60);
        (text.text, text.fontSize, text.transform.localScale) = (new string('l', 30), 18, new Vector3(0.5f, 0.5f, 1));
        TestEngine.Frame();
        float least = float.MaxValue, most = 0;
        for (int i = 0; i < 30; i++)
        {
            Assert.True(text.TryGetCharacterRect(i, out Rect rect));
            // The rectangle is in the text's own units, before the scale of 0.5, so it is halved
            // before the position of the text is added.
            int centreX = 10 + (int)(rect.center.x / 2), centreY = 60 + (int)(rect.center.y / 2);
            float ink = 0;
            // Adds up the brightness across the stem. A stem between two pixels spreads over both,
            // but its sum should stay about the same.
            for (int x = -1; x <= 1; x++) ink += TestEngine.Pixel(centreX + x, centreY).r / 255f;
            (least, most) = (Math.Min(least, ink), Math.Max(most, ink));
        }
        Assert.InRange(least / most, 0.7f, 1);
    });

    [Fact]
    public void Underlines_of_small_letters_in_a_scaled_window_are_visible_at_any_position() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        for (int i = 0; i < 10; i++)
        {
            // A step of 16.1 moves each text by another tenth of a pixel, so the ten underlines
            // try the offsets from 0 to 0.9.
            RichTextUI text = Screen.Add<RichTextUI>(canvas, 0, i * 16.1f, 100, 20);
            (text.text, text.fontSize, text.transform.localScale) = ("<u>      </u>", 14, new Vector3(0.75f, 0.75f, 1));
        }
        TestEngine.Frame();
        int lineCount = 0;
        // Going up one column, counts the steps from dark to bright. An underline two pixels thick
        // counts once, and one too faint to pass 200 is missed.
        for (int y = 1; y < TestEngine.HEIGHT; y++)
            if (TestEngine.Pixel(5, y).r > 200 && TestEngine.Pixel(5, y - 1).r < 200) lineCount++;
        Assert.Equal(10, lineCount);
    });

    [Theory]
    [InlineData(78)]
    [InlineData(150)]
    public void Large_letters_keep_their_corners(float size) => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 100, TestEngine.HEIGHT);
        (text.text, text.fontSize) = ("l", size);
        TestEngine.Frame();
        // Here the limits are the outermost bright pixels themselves, without one added, because
        // they are used as positions below.
        int left = TestEngine.WIDTH, right = 0, bottom = TestEngine.HEIGHT, top = 0;
        for (int y = 0; y < TestEngine.HEIGHT; y++)
            for (int x = 0; x < 100; x++)
                if (TestEngine.Pixel(x, y).r > 127)
                    (left, right, bottom, top) = (Math.Min(left, x), Math.Max(right, x), Math.Min(bottom, y), Math.Max(top, y));
        // The letter is a plain upright bar, so the corners of its bounds are its own corners. If
        // they were rounded off, these pixels would be dark.
        foreach ((int x, int y) in ((int, int)[])[(left, bottom), (left, top), (right, bottom), (right, top)])
            Assert.InRange(TestEngine.Pixel(x, y).r, 100, 255);
    });

    /// <summary>
    /// The atlas has space for several titles with very large letters. Longer texts use a lower resolution, so that they fit, too.
    /// </summary>
    [Theory]
    [InlineData(1, 400)]
    [InlineData(4, 60)]
    public void No_letter_is_missing_in_a_page_of_large_ones(int texts, int length) => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        for (int i = 0; i < texts; i++)
        {
            RichTextUI text = Screen.Add<RichTextUI>(canvas, 0, 0, 1700, 3400);
            // Each text starts where the previous one ended, so no letter occurs twice and every
            // one needs its own place in the atlas.
            text.text = string.Concat(Enumerable.Range(0x4e00 + i * length, length).Select(static letter => (char)letter));
            text.fontSize = 170;
        }
        for (int i = 0; i < 4; i++)
        {
            TestEngine.Frame();
            if (i < 2) continue; // in the first frames, the atlas may still be full of letters from earlier texts
            // A letter is a rectangle of 4 vertices, so 400 letters make 1600. Counting them also
            // covers the letters that lie outside the frame.
            foreach (RichTextUI text in canvas.GetComponentsInChildren<RichTextUI>()) Assert.Equal(length * 4, text.mesh!.vertexCount);
        }
    });

    [Fact]
    public void The_widest_outline_still_has_the_shape_of_its_letter() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        var outlined = new Material(Shader.Find("Engine/TextOutlined"));
        outlined.SetFloat("_OutlineWidth", 1);
        outlined.SetColor("_OutlineColor", Color.green);
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 100, 60, 100, 100, Color.red);
        (text.text, text.fontSize, text.material) = ("L", 60, outlined);
        TestEngine.Frame();
        Assert.True(text.TryGetCharacterRect(0, out Rect rect));
        int centreY = 60 + (int)rect.center.y;
        // Near the left edge is the outline of the stem. Near the right edge, at half height, is
        // the open space above the foot of the L, which an outline shaped like a box would fill.
        AssertNear(Color.green, TestEngine.Pixel(100 + (int)rect.x + 3, centreY));
        AssertNear(Color.black, TestEngine.Pixel(100 + (int)rect.xMax - 3, centreY));
    });

    /// <summary>In this test, only the material changes, never the text.</summary>
    [Theory]
    [InlineData("I")]
    [InlineData("I<sprite=coin>")]
    public void Texts_are_updated_when_their_material_changes(string content) => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Sprite coin = Sprite.Create(new Texture2D(8, 8) { name = "coin" }, new Rect(0, 0, 8, 8), Vector2.zero);
        // Makes the tag in the second case valid, so that this text consists of a letter and a
        // sprite.
        SpriteAsset.standard.AddFallback(new SpriteAsset { sprites = [coin] });
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 100, 100, 100, 60, Color.red);
        Camera camera = AddCamera();
        (camera.orthographicSize, camera.backgroundColor) = (90, Color.black);
        var label = new SceneObject("label", typeof(RectTransform)).AddComponent<RichTextWorld>();
        ((RectTransform)label.transform).pivot = Vector2.zero;
        label.color = Color.red;
        foreach (RichText each in (RichText[])[text, label]) (each.text, each.fontSize) = (content, 40);
        TestEngine.Frame();

        Assert.True(text.TryGetCharacterRect(0, out Rect rect));
        (int x, int y) canvas = (100 + (int)rect.center.x - 4, 100 + (int)rect.center.y);
        // Overwrites the rectangle of the first text, whose position has to be worked out before
        // this.
        Assert.True(label.TryGetCharacterRect(0, out rect));
        (int x, int y) world = (160 + (int)rect.center.x - 4, 90 + (int)rect.center.y);
        void Shows(Color32 edge)
        {
            TestEngine.Frame();
            AssertNear(edge, TestEngine.Pixel(canvas.x, canvas.y));
            AssertNear(edge, TestEngine.Pixel(world.x, world.y));
        }
        // Without an outline, the pixel beside the stem is black. This makes sure that the green
        // below comes from the new material.
        Shows(Color.black);
        Material outlined = new(Shader.Find("Engine/TextOutlined")), inWorld = new(Shader.Find("Engine/TextWorldOutlined"));
        foreach (Material material in (Material[])[outlined, inWorld])
        {
            material.SetFloat("_OutlineWidth", 0.8f);
            material.SetColor("_OutlineColor", Color.green);
        }
        (text.material, label.material) = (outlined, inWorld);
        Shows(Color.green);
        // Changes a property of the materials already in use, which the texts have to notice
        // although no material is assigned.
        foreach (Material material in (Material[])[outlined, inWorld]) material.SetColor("_OutlineColor", Color.blue);
        Shows(Color.blue);
    });

    [Fact]
    public void Unchanged_texts_are_not_updated_and_make_no_garbage() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        var texts = new RichTextUI[100];
        for (int i = 0; i < texts.Length; i++)
        {
            texts[i] = Screen.Add<RichTextUI>(canvas, i % 10 * 32, i / 10 * 18, 32, 18);
            (texts[i].fontSize, texts[i].text) = (12, i.ToString());
        }
        // Lets the texts settle first, so that the work of their first frames isn't measured.
        for (int i = 0; i < 5; i++) TestEngine.Frame();
        Assert.Equal(0, TestEngine.Garbage());
        Assert.Equal(0, canvas.content.writtenCount);

        // Created outside of the measured part, so that the array doesn't count as garbage. Its
        // digits have all been drawn by the texts above.
        string[] numbers = ["10", "27", "3", "145"];
        Assert.Equal(0, Memory.Garbage(() =>
        {
            foreach (string number in numbers)
            {
                foreach (RichTextUI text in texts) text.text = number;
                TestEngine.Frame();
            }
        }));
    });

    [Fact]
    public void The_atlas_is_rebuilt_when_it_is_full() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        var all = new char[3000];
        for (int i = 0; i < all.Length; i++) all[i] = (char)('\u4E00' + i);
        RichTextUI many = Screen.Add<RichTextUI>(canvas, 0, 400, 4000, 4000);
        (many.fontSize, many.text) = (63, new string(all));
        TestEngine.Frame();
        // This canvas is switched off while the atlas is rebuilt, so its text can't follow the
        // change until it is shown again.
        Canvas hidden = new SceneObject("hidden", typeof(Canvas)).GetComponent<Canvas>()!;
        hidden.placement = CanvasPlacement.World;
        RichTextUI known = Screen.Add<RichTextUI>(hidden, 20, 20, 280, 140);
        (known.text, known.fontSize) = ("HHH", 20);
        TestEngine.Frame();
        hidden.enabled = false;
        int before = GlyphAtlas.version;
        many.fontSize = 62;
        TestEngine.Frame();
        many.sceneObject.SetActive(false);
        RichTextUI text = Screen.Add<RichTextUI>(canvas, 20, 20, 280, 140);
        (text.text, text.fontSize) = ("HHH", 20);
        TestEngine.Frame();
        TestEngine.Frame();
        // Proves that the rebuild took place. Otherwise the checks below would pass without
        // testing anything.
        Assert.NotEqual(before, GlyphAtlas.version);
        // The same range as for these letters in the alignment test, so they are drawn whole from
        // the new atlas.
        Assert.InRange(Drawn().width, 38, 46);
        hidden.enabled = true;
        TestEngine.Frame();
        // Copies the coordinates before the forced update. If both are equal, showing the canvas
        // again was enough to bring them up to date.
        Vector4[] shown = [.. known.mesh!.GetCoordinates(0)];
        known.ForceMeshUpdate();
        Assert.Equal([.. known.mesh!.GetCoordinates(0)], shown);
    });

    [Fact]
    public void Fonts_may_change_in_the_frame_in_which_a_text_is_destroyed() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        RichTextUI gone = Screen.Add<RichTextUI>(canvas, 0, 0, 100, 40), left = Screen.Add<RichTextUI>(canvas, 0, 100, 100, 40);
        (gone.text, left.text) = ("gone", "left");
        TestEngine.Frame();
        Object.Destroy(gone.sceneObject);
        // Opens the regular font anew and makes it the standard one. This has to come after
        // Destroy and before the next frame, so that the change meets a text that is about to go.
        TestFonts.Use();
        TestEngine.Frame();
        Assert.Equal(4, left.characterCount);
    });

    [Fact]
    public void A_text_that_fails_is_logged_once_and_the_others_are_drawn() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        Canvas canvas = Screen.Open();
        RichTextUI broken = Screen.Add<RichTextUI>(canvas, 0, 0, 100, 40);
        RichTextUI turned = Screen.Add<RichTextUI>(canvas, 0, 0, 100, 40);
        RichTextUI tiny = Screen.Add<RichTextUI>(canvas, 0, 0, 100, 40);
        RichTextUI text = Screen.Add<RichTextUI>(canvas, 20, 20, 280, 140);
        (broken.font, broken.text) = (FontAsset.FromFile([1, 2, 3]), "HHH");
        (turned.fontSize, turned.text) = (-20, "HHH");
        (tiny.fontSize, tiny.text) = (0, "HHH");
        (text.fontSize, text.text) = (20, "HHH");
        int warnings = 0;
        void Count(LogLevel level, string line) => warnings += line.Contains(nameof(RichTextUI)) ? 1 : 0;
        // Listens only during this frame, and is removed again so that later lines don't reach
        // this test's counter.
        Log.Written += Count;
        TestEngine.Frame();
        Log.Written -= Count;
        // Of the three odd texts, with a font of three bytes, a negative size and a size of zero,
        // just one may be reported, and only once.
        Assert.Equal(1, warnings);
        // Covers the bright pixels of the whole frame, so it also shows that the other texts add
        // nothing beside the intact one.
        Assert.InRange(Drawn().width, 38, 46);
    });

    [Fact]
    public void A_text_as_long_as_a_book_is_laid_out_within_seconds() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        RichTextUI text = Screen.Add<RichTextUI>(Screen.Open(), 0, 0, 300, 100);
        text.text = string.Concat(Enumerable.Repeat("harbour ", 32_000));
        long start = Stopwatch.GetTimestamp();
        // Asking for the line count does the layout, without a frame, so the clock runs around
        // this line. There are 32,000 words in 256,000 characters, and thus at most as many lines
        // as words.
        Assert.InRange(text.lineCount, 5_000, 32_000);
        Assert.InRange(Stopwatch.GetElapsedTime(start).TotalSeconds, 0, 5);
    });
}
