/*
 * Checks by their pixels how images on a canvas are drawn, and in some tests how sprites in the
 * world are drawn. The tests run inside TestEngine.Run and share one pattern: fill a small
 * texture, put an image that shows it on a newly opened canvas, render with TestEngine.Frame, then
 * read pixels of the screen. A changed property shows in the pixels only after another frame, so
 * tests that compare several settings render once for each. Pixel coordinates start at the lower
 * left corner, and at a canvas scale of 1 a canvas unit covers one pixel. Many textures have mip
 * levels, because the choice of level decides whether edges stay sharp and whether neighbouring
 * texels mix in.
 */
using System;
using Engine.UI;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// Texture data is indexed row by row from the bottom, so texel (x, y) is at y * width + x. What is
/// written to the result of GetPixels goes into the texture itself, without a further call to apply
/// it.
/// </summary>
public class ImageTests
{
    /// <summary>
    /// The quarter fills stop at 0.4 because two or more sample points lie on the diagonal of the
    /// image, which a fill of 0.5 would just touch. The angle is measured in the stretched
    /// rectangle: 0.4 is 36° of 90°, the upper left point is at about 18° and is visible, and
    /// points on the diagonal are at 45° and stay hidden.
    /// </summary>
    [Theory]
    // The last argument says which quarters of the image are visible (#): upper left, upper right, lower left, lower right.
    [InlineData(ImageFill.Horizontal, 1, true, 0.5f, "-#-#")]
    [InlineData(ImageFill.Vertical, 1, true, 0.5f, "##--")]
    [InlineData(ImageFill.Quarter, 0, true, 0.4f, "#---")]
    [InlineData(ImageFill.Quarter, 2, false, 0.4f, "#---")]
    [InlineData(ImageFill.Half, 0, true, 0.5f, "#-#-")]
    [InlineData(ImageFill.Half, 1, true, 0.5f, "##--")]
    [InlineData(ImageFill.Half, 2, true, 0.5f, "-#-#")]
    [InlineData(ImageFill.Circle, 0, true, 0.5f, "#-#-")]
    [InlineData(ImageFill.Circle, 1, false, 0.25f, "-#--")]
    [InlineData(ImageFill.Circle, 3, true, 1, "####")]
    [InlineData(ImageFill.Circle, 3, true, 0, "----")]
    public void A_fill_grows_from_its_start(ImageFill method, int start, bool clockwise, float amount, string quarters) => TestEngine.Run(() =>
    {
        // Covers x from 10 to 50 and y from 10 to 90, so its centre is at (30, 50) and the four
        // points sampled below are the centres of its quarters. It has no sprite and is therefore
        // plain white where it is filled.
        Image image = Screen.Add<Image>(Screen.Open(), 10, 10, 40, 80);
        (image.drawMode, image.fillMethod, image.fillAmount) = (ImageDrawMode.Filled, method, amount);
        (image.fillStart, image.fillsClockwise) = (start, clockwise);
        TestEngine.Frame();
        char At(int x, int y) => TestEngine.Pixel(x, y).r == 255 ? '#' : '-';
        // The points have to be read in the order that the strings of the test cases use: upper
        // row first, and left before right.
        Assert.Equal(quarters, new string([At(20, 70), At(40, 70), At(20, 30), At(40, 30)]));
    });

    [Fact]
    public void Borders_keep_their_size_and_the_centre_is_stretched_or_tiled() => TestEngine.Run(() =>
    {
        // Columns of pixels: a blue border of 2, then red, green, red, green, and the border again.
        var texture = new Texture2D(8, 8) { filter = GpuFilter.Point };
        Color32 red = new(255, 0, 0, 255), green = new(0, 255, 0, 255), blue = new(0, 0, 255, 255);
        for (int i = 0; i < 64; i++)
            texture.GetPixels<Color32>()[i] = i % 8 is < 2 or > 5 ? blue : i % 2 == 0 ? red : green;
        Image image = Screen.Add<Image>(Screen.Open(), 10, 10, 44, 20);
        image.sprite = Sprite.Create(texture, new Rect(0, 0, 8, 8), default, 50, new Vector4(2, 2, 2, 2)); // a texel is 2 units wide
        // Renders a frame and names the colour of every second pixel from 11 to 53, which gives 22
        // letters for the 44 units of the image, one for each texel at natural size. Because it
        // renders first, it can be called directly after a change of the draw mode.
        string Row()
        {
            TestEngine.Frame();
            string row = "";
            for (int x = 11; x < 54; x += 2)
            {
                Color32 pixel = TestEngine.Pixel(x, 20);
                row += pixel.r > 0 ? 'r' : pixel.g > 0 ? 'g' : 'b';
            }
            return row;
        }
        image.drawMode = ImageDrawMode.Sliced;
        // Each border keeps 2 texels, or 4 units. The 4 texels between them share the other 36
        // units, 9 for each, and as the samples are 2 pixels apart, a colour appears 4 or 5 times.
        // The pattern therefore leaves the number open.
        Assert.Matches("^bbr+g+r+g+bb$", Row());
        image.drawMode = ImageDrawMode.Tiled;
        // Tiles keep the natural size of 8 units, so 4.5 of them fit into 36 units and the last
        // one is cut off after its first red and green texel.
        Assert.Equal("bbrgrgrgrgrgrgrgrgrgbb", Row());
        // While the image is tiled, its preferred size counts only the borders: (2 + 2) texels * 2
        // units = 8. In the simple mode below it is the whole sprite, 8 * 2 = 16.
        Assert.Equal((8, 8), (image.preferredWidth, image.preferredHeight));
        image.drawMode = ImageDrawMode.Simple;
        image.SetNativeSize();
        Assert.Equal((new Vector2(16, 16), 16), (image.rectTransform.rect.size, image.preferredWidth));
        Object.DestroyNow(texture);
    });

    [Fact]
    public void A_mirrored_part_of_a_texture_has_its_natural_size() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(4, 1) { filter = GpuFilter.Point };
        texture.SetPixels<Color32>([Color.red, Color.red, Color.green, Color.green]);
        RawImage image = Screen.Add<RawImage>(Screen.Open(), 10, 0, 50, 50);
        (image.texture, image.uvRect) = (texture, new Rect(0.75f, 0, -0.5f, 1)); // the two texels at the centre
        // The size has to be positive although the width of the part is negative: 4 texels * 0.5 =
        // 2 units, and 1 unit in height.
        image.SetNativeSize();
        TestEngine.Frame();
        // The part runs from u = 0.75 down to 0.25, so the green texel comes first, at pixel 10,
        // and the red one follows at 11. Pixel 12 is empty, which shows that the image has shrunk
        // from 50 units to 2.
        Assert.Equal((255, 255, 0), (TestEngine.Pixel(10, 0).g, TestEngine.Pixel(11, 0).r, TestEngine.Pixel(12, 0).r));
        Object.DestroyNow(texture);
    });

    [Fact]
    public void An_image_can_keep_the_proportions_of_its_sprite() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(4, 2);
        texture.GetPixels<Color32>().Fill(Color.white);
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, 40, 80);
        (image.sprite, image.keepsProportions) = (Sprite.Create(texture, new Rect(0, 0, 4, 2), default), true);
        TestEngine.Frame();
        // A sprite of 4 by 2 texels in a space of 40 by 80 becomes 40 by 20 and is centred, so it
        // covers the rows from 30 to 50. The samples lie 5 pixels inside and outside of both
        // edges.
        Assert.Equal([0, 255, 255, 0], Array.ConvertAll([25, 35, 45, 55], static y => (int)TestEngine.Pixel(20, y).r));
        Object.DestroyNow(texture);
    });

    /// <summary>The centre is squeezed vertically, but it mustn't be read from a smaller mip level than the corners.</summary>
    [Fact]
    public void Borders_stay_sharp_if_the_centre_is_compressed() => TestEngine.Run(() =>
    {
        Color32 red = new(255, 0, 0, 255), green = new(0, 255, 0, 255);
        var texture = new Texture2D(16, 16, hasLevels: true);
        for (int i = 0; i < 256; i++) texture.GetPixels<Color32>()[i] = i % 16 is < 2 or > 13 ? red : green;
        // The density chosen for the image cancels this resolution, HEIGHT / 2 * 100 / (HEIGHT /
        // 2) = 100, so a texel is one unit on the canvas. The sign in the world gets the same size
        // in pixels, because its size is divided by HEIGHT / 2.
        Sprite frame = Sprite.Create(texture, new Rect(0, 0, 16, 16), default, TestEngine.HEIGHT / 2, new Vector4(4, 4, 4, 4));
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, 20, 10);
        (image.sprite, image.drawMode, image.pixelDensity) = (frame, ImageDrawMode.Sliced, 100f / (TestEngine.HEIGHT / 2));
        TestScene.AddCamera();
        SpriteRenderer sign = new SceneObject("sign").AddComponent<SpriteRenderer>();
        (sign.sprite, sign.drawMode, sign.size) = (frame, SpriteDrawMode.Sliced, new Vector2(20, 10) / (TestEngine.HEIGHT / 2));
        TestEngine.Frame();
        // The sign starts at the centre of the screen, as its pivot is its lower left corner. Row
        // 5 is in the centre part, where 8 texels are squeezed into the rows 4 and 5. The red line
        // ends after 2 texels, so a smaller mip level would blur the step from pixel 1 to pixel 2.
        foreach ((int x, int y) in ((int, int)[])[(0, 0), (TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2)])
            Assert.Equal((red, green), (TestEngine.Pixel(x + 1, y + 5), TestEngine.Pixel(x + 2, y + 5)));
        Object.DestroyNow(texture);
    });

    /// <summary>Each end is squeezed from 8 texels to 2 pixels, but it mustn't be read from a smaller mip level than the centre.</summary>
    [Fact]
    public void Stripes_along_a_sliced_ribbon_continue_to_its_ends() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(32, 32, hasLevels: true);
        for (int i = 0; i < 1024; i++) texture.GetPixels<Color32>()[i] = i / 32 % 8 < 2 ? Color.white : Color.black;
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, 40, 16);
        (image.sprite, image.drawMode) = (Sprite.Create(texture, new Rect(0, 0, 32, 32), default, 400, new Vector4(8, 0, 8, 0)), ImageDrawMode.Sliced);
        TestEngine.Frame();
        // Column 0 is in the squeezed end and column 20 in the centre. The colours themselves
        // don't matter, only that both columns agree in each row.
        for (int y = 0; y < 16; y++) Assert.Equal(TestEngine.Pixel(20, y), TestEngine.Pixel(0, y));
        Object.DestroyNow(texture);
    });

    /// <summary>
    /// Even with the wrap mode Repeat, filtering mustn't mix colours from the texture's opposite edge into an image's edge.
    /// </summary>
    [Theory]
    [InlineData(160, 0)]
    [InlineData(32, 0.3f)] // at half its size, and not aligned with the screen's pixels
    public void A_repeating_texture_shows_no_line_from_its_opposite_edge(int size, float offset) => TestEngine.Run(() =>
    {
        var texture = new Texture2D(64, 64, hasLevels: true) { wrap = GpuWrap.Repeat };
        // The first 2048 texels are the lower 32 rows. With black below and white above, any
        // colour taken from the opposite edge shows at once.
        texture.GetPixels<Color32>()[..2048].Fill(Color.black);
        texture.GetPixels<Color32>()[2048..].Fill(Color.white);
        Image image = Screen.Add<Image>(Screen.Open(), offset, offset, size, size);
        image.sprite = Sprite.Create(texture, new Rect(0, 0, 64, 64), default);
        TestEngine.Frame();
        Assert.Equal((0, 255), (TestEngine.Pixel(20, 0).r, TestEngine.Pixel(20, size - 1).r));
        image.sprite = Sprite.Create(texture, new Rect(0, 0, 64, 128), default); // shows the texture twice in the vertical direction
        TestEngine.Frame();
        // The sprite is taller than its texture, so here the texture really has to repeat. From
        // the bottom, the quarters of the image are black, white, black and white, and 3/8 and 5/8
        // are the middles of the second and the third.
        Assert.Equal((255, 0), (TestEngine.Pixel(20, size * 3 / 8).r, TestEngine.Pixel(20, size * 5 / 8).r));
        (image.sprite, image.drawMode) = (Sprite.Create(texture, new Rect(0, 0, 64, 32), default), ImageDrawMode.Tiled);
        TestEngine.Frame();
        // The tile is the black half only. The rows next to it, above and across the texture's
        // edge, are white and mustn't show at the start of a tile.
        Assert.Equal(0, TestEngine.Pixel(20, 0).r);
        Object.DestroyNow(texture);
    });

    [Fact]
    public void Small_tiles_are_smoothed() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(16, 16, hasLevels: true);
        for (int i = 0; i < 256; i++) texture.GetPixels<Color32>()[i] = i % 2 == 0 ? Color.white : Color.black;
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, 64, 64);
        (image.sprite, image.drawMode, image.pixelDensity) = (Sprite.Create(texture, new Rect(0, 0, 16, 16), default, 100), ImageDrawMode.Tiled, 3);
        TestEngine.Frame();
        // A density of 3 puts 3 texels on a pixel. Reading single texels would give pure white or
        // black, whereas a smaller mip level gives a grey between them.
        Assert.InRange(TestEngine.Pixel(30, 30).r, 100, 200);
        Object.DestroyNow(texture);
    });

    [Theory]
    [InlineData(TestEngine.WIDTH, 2)] // a dotted line
    [InlineData(1000, 400)] // a pattern that is larger than the screen
    public void Small_tiles_keep_their_size_across_the_screen(float width, float height) => TestEngine.Run(() =>
    {
        var texture = new Texture2D(2, 2) { filter = GpuFilter.Point };
        texture.SetPixels<Color32>([Color.white, Color.black, Color.white, Color.black]);
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, width, height);
        (image.sprite, image.drawMode) = (Sprite.Create(texture, new Rect(0, 0, 2, 2), default), ImageDrawMode.Tiled);
        TestEngine.Frame();
        // Checks the whole width, because a tiny error in the tile size would add up and swap the
        // colours far from the start. The larger pattern has 500 * 200 = 100,000 tiles, and these
        // too have to stay 2 pixels wide.
        for (int x = 0; x < TestEngine.WIDTH; x++) Assert.Equal(x % 2 == 0 ? 255 : 0, TestEngine.Pixel(x, 1).r);
        Object.DestroyNow(texture);
    });

    /// <summary>The sprite's neighbours on the sheet mustn't bleed into it on canvases, in the world or with custom shaders.</summary>
    [Theory]
    [InlineData(ImageDrawMode.Simple)]
    [InlineData(ImageDrawMode.Sliced)]
    [InlineData(ImageDrawMode.Tiled)]
    public void A_sprite_on_a_sheet_looks_like_one_with_its_own_texture(ImageDrawMode mode) => TestEngine.Run(() =>
    {
        var single = new Texture2D(12, 12, hasLevels: true) { wrap = GpuWrap.Clamp };
        var sheet = new Texture2D(64, 64, hasLevels: true);
        // The surroundings are pure red and the sprite contains no red, so red in the result can
        // only come from a neighbour. The sprite's odd position, (17, 9), puts its edges in the
        // middle of a texel in the next smaller mip level.
        sheet.GetPixels<Color32>().Fill(new Color32(255, 0, 0, 255));
        for (int y = 0; y < 12; y++)
            for (int x = 0; x < 12; x++)
                single.GetPixels<Color32>()[y * 12 + x] = sheet.GetPixels<Color32>()[(y + 9) * 64 + x + 17] =
                    new Color32(0, (byte)(x * 20), (byte)(y * 20), 255);
        const string OWN = "#shader Test/Own\n#include CanvasSurface\n"
            + "#ifdef FRAGMENT\nvoid main() { color = canvasColor(canvasTexel(uv)); }\n#endif";
        Canvas canvas = Screen.Open();
        canvas.additionalShaderChannels = AdditionalCanvasShaderChannels.TexCoord1;
        Image image = Screen.Add<Image>(canvas, 3, 5, 50, 31), glow = Screen.Add<Image>(canvas, 60, 5, 50, 31);
        Image bare = Screen.Add<Image>(canvas, 117, 5, 50, 31);
        glow.material = new Material(Shader.Find("Engine/UnlitAdditive"));
        bare.material = new Material(new Shader("own.glsl", OWN));
        TestScene.AddCamera();
        SpriteRenderer sign = new SceneObject("sign").AddComponent<SpriteRenderer>();
        // The cast below carries the mode over by its number, so the modes used here need equal
        // values in ImageDrawMode and SpriteDrawMode.
        image.drawMode = glow.drawMode = bare.drawMode = mode;
        (sign.drawMode, sign.size) = ((SpriteDrawMode)mode, new Vector2(0.5f, 0.3f));
        // Gives all four objects the same part of a texture, renders, and returns the whole screen
        // in a new array. The two results can therefore be compared after both calls.
        Color32[] Draw(Texture2D texture, float x, float y)
        {
            image.sprite = glow.sprite = bare.sprite = sign.sprite =
                Sprite.Create(texture, new Rect(x, y, 12, 12), default, 50, Vector4.one * 3);
            TestEngine.Frame();
            var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
            GraphicsDevice.screen.colors[0].Read<Color32>(pixels);
            return pixels;
        }
        foreach (float scale in (float[])[0.7f, 1, 1.6f])
        {
            canvas.scaleFactor = scale;
            Color32[] own = Draw(single, 0, 0), part = Draw(sheet, 17, 9);
            // A small difference is allowed for rounding in filtering, but it is far less than a
            // visible share of the red neighbours would cause.
            for (int i = 0; i < own.Length; i++)
                Assert.InRange(Math.Abs(own[i].r - part[i].r) + Math.Abs(own[i].g - part[i].g) + Math.Abs(own[i].b - part[i].b), 0, 6);
        }
        Object.DestroyNow(single);
        Object.DestroyNow(sheet);
    });

    [Theory]
    [InlineData(ImageDrawMode.Simple, 40, 0, 1)]
    [InlineData(ImageDrawMode.Simple, 4, 0, 1)]
    [InlineData(ImageDrawMode.Simple, 4, 0, 0.5f)] // at half scale, as on a small screen
    [InlineData(ImageDrawMode.Sliced, 40, 0, 1)] // sliced although the sprite has no borders, for example after a script has replaced it
    [InlineData(ImageDrawMode.Sliced, 40, 2, 1)] // a border on the left only, as for a banner that ends at the screen's edge
    public void A_strip_on_a_sheet_stretches_without_fading(
        ImageDrawMode mode, float height, float left, float scale) => TestEngine.Run(() =>
    {
        var sheet = new Texture2D(32, 32, hasLevels: true);
        // The strip is 4 texels wide and starts at column 9. Where mip texels are 4 wide, it would
        // cover three quarters of one and one quarter of the next, so choosing such a level
        // because of a small height would make the strip fade along its length.
        for (int y = 8; y < 16; y++) sheet.GetPixels<Color32>().Slice(y * 32 + 9, 4).Fill(Color.white);
        Canvas canvas = Screen.Open();
        canvas.scaleFactor = scale;
        Image image = Screen.Add<Image>(canvas, 10, 10, 200, height);
        (image.sprite, image.drawMode) = (Sprite.Create(sheet, new Rect(9, 8, 4, 8), default, border: new Vector4(left, 0, 0, 0)), mode);
        TestEngine.Frame();
        // Checks each column in the middle row, including both ends, where the transparent
        // neighbours are closest.
        for (int x = (int)(10 * scale); x < 210 * scale; x++)
            Assert.InRange(TestEngine.Pixel(x, (int)((10 + height / 2) * scale)).r, 240, 255);
        Object.DestroyNow(sheet);
    });

    /// <summary>
    /// A background can be a narrow sprite that is stretched over the whole screen.
    /// The transparent texels around the sprite mustn't make the screen's edges darker.
    /// </summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)] // at double scale, as on a large screen
    public void A_strip_on_a_sheet_fills_the_screen_up_to_its_edges(float scale) => TestEngine.Run(() =>
    {
        var sheet = new Texture2D(128, 128, hasLevels: true);
        for (int y = 8; y < 72; y++) sheet.GetPixels<Color32>().Slice(y * 128 + 8, 4).Fill(Color.white);
        Canvas canvas = Screen.Open();
        canvas.scaleFactor = scale;
        // Dividing by the scale makes the image cover exactly the screen in both cases.
        Image image = Screen.Add<Image>(canvas, 0, 0, TestEngine.WIDTH / scale, TestEngine.HEIGHT / scale);
        image.sprite = Sprite.Create(sheet, new Rect(8, 8, 4, 64), default);
        TestEngine.Frame();
        foreach (int y in (int[])[0, TestEngine.HEIGHT - 1]) Assert.InRange(TestEngine.Pixel(50, y).r, 240, 255);
        Object.DestroyNow(sheet);
    });

    [Theory]
    [InlineData(12, 1)]
    [InlineData(4, 0.5f)] // at half scale, as on a small screen
    public void A_white_dot_on_a_sheet_makes_bars_with_sharp_edges(float height, float scale) => TestEngine.Run(() =>
    {
        var sheet = new Texture2D(16, 16, hasLevels: true);
        for (int y = 5; y < 9; y++) sheet.GetPixels<Color32>().Slice(y * 16 + 5, 4).Fill(Color.white);
        Canvas canvas = Screen.Open();
        canvas.scaleFactor = scale;
        Image image = Screen.Add<Image>(canvas, 0, 0, 60, height);
        image.sprite = Sprite.Create(sheet, new Rect(5, 5, 4, 4), default);
        TestEngine.Frame();
        (int right, int top) = ((int)(60 * scale) - 1, (int)(height * scale) - 1);
        foreach ((int x, int y) in ((int, int)[])[(0, 1), (right, 1), (20, 0), (20, top)])
            Assert.InRange(TestEngine.Pixel(x, y).r, 220, 255);
        Object.DestroyNow(sheet);
    });

    [Fact]
    public void A_glow_on_a_sheet_can_be_stretched_to_a_line_with_soft_ends() => TestEngine.Run(() =>
    {
        var sheet = new Texture2D(128, 128, hasLevels: true);
        for (int y = 32; y < 96; y++)
            for (int x = 0; x < 64; x++)
                sheet.GetPixels<Color32>()[y * 128 + 32 + x] = new Color32(255, 255, 255, (byte)(Math.Min(x, 63 - x) * 8));
        Image image = Screen.Add<Image>(Screen.Open(), 10, 10, 300, 4);
        image.sprite = Sprite.Create(sheet, new Rect(32, 32, 64, 64), default);
        TestEngine.Frame();
        // The height shrinks from 64 texels to 4 pixels, 16 to 1. A mip level chosen for that
        // would have only 4 texels along the line, the first with a mean opacity of about 60, so
        // the end would be too bright and the middle too dark.
        Assert.InRange(TestEngine.Pixel(10, 12).r, 0, 20);
        Assert.InRange(TestEngine.Pixel(160, 12).r, 230, 255);
        Object.DestroyNow(sheet);
    });

    /// <summary>The frame's borders are one texel wide, and its centre is a single texel.</summary>
    [Fact]
    public void A_frame_of_three_by_three_texels_can_be_drawn_large() => TestEngine.Run(() =>
    {
        Color32 line = new(255, 0, 0, 255), ground = new(0, 255, 0, 255);
        var texture = new Texture2D(3, 3, hasLevels: true);
        texture.SetPixels<Color32>([line, line, line, line, ground, line, line, line, line]);
        Canvas canvas = Screen.Open();
        Image image = Screen.Add<Image>(canvas, 10, 10, 80, 80);
        image.sprite = Sprite.Create(texture, new Rect(0, 0, 3, 3), default, border: Vector4.one);
        image.drawMode = ImageDrawMode.Sliced;
        foreach (float scale in (float[])[0.65f, 1, 2])
        {
            canvas.scaleFactor = scale;
            TestEngine.Frame();
            // The search runs inwards from both edges of the screen to the first coloured pixel,
            // so the test doesn't depend on how the edges are rounded. At a scale of 0.65, for
            // example, the image would start at 6.5.
            int centre = (int)(50 * scale), low = 0, high = TestEngine.HEIGHT - 1;
            while (TestEngine.Pixel(centre, low) is { r: 0, g: 0 }) low++;
            while (TestEngine.Pixel(centre, high) is { r: 0, g: 0 }) high--;
            Assert.InRange(TestEngine.Pixel(centre, low).r, 200, 255);
            Assert.InRange(TestEngine.Pixel(centre, high).r, 200, 255);
            // Leaves out the pixel next to each outer one, since the line is 2 pixels thick at
            // double scale and may end within a pixel at 0.65.
            for (int y = low + 2; y < high - 1; y++) Assert.InRange(TestEngine.Pixel(centre, y).g, 240, 255);
        }
        Object.DestroyNow(texture);
    });

    [Fact]
    public void A_gradient_keeps_its_order_in_a_sprite_whose_borders_meet() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(8, 8, hasLevels: true);
        for (int y = 0; y < 8; y++) texture.GetPixels<Color32>().Slice(y * 8, 8).Fill(new Color32((byte)(y * 32), 0, 0, 255));
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, 40, 60);
        (image.sprite, image.drawMode) = (Sprite.Create(texture, new Rect(0, 0, 8, 8), default, border: new Vector4(4, 4, 4, 4)), ImageDrawMode.Sliced);
        TestEngine.Frame();
        // The borders take 4 + 4 of the 8 rows, so no texels are left for the centre, which still
        // has to fill 52 units. Its colours must lie between row 3 (96) and row 4 (128), and no
        // pixel may be darker than the one below it.
        for (int y = 1; y < 60; y++) Assert.InRange(TestEngine.Pixel(20, y).r, TestEngine.Pixel(20, y - 1).r, 255);
        Object.DestroyNow(texture);
    });

    /// <summary>If the centre of a sprite is tiled, the border mustn't be visible between the tiles, whatever the canvas's scale.</summary>
    [Theory]
    [InlineData(4)]
    [InlineData(3)] // in smaller mip levels, a border of 3 texels ends in the middle of a texel
    public void The_border_is_not_visible_between_the_tiles_of_the_centre(int border) => TestEngine.Run(() =>
    {
        var texture = new Texture2D(24, 24, hasLevels: true); // white, surrounded by transparent texels
        for (int y = border; y < 24 - border; y++) texture.GetPixels<Color32>().Slice(y * 24 + border, 24 - border * 2).Fill(Color.white);
        Canvas canvas = Screen.Open();
        Image image = Screen.Add<Image>(canvas, 0, 0, 90, 90);
        image.sprite = Sprite.Create(texture, new Rect(0, 0, 24, 24), default, border: Vector4.one * border);
        image.drawMode = ImageDrawMode.Tiled;
        foreach (float scale in (float[])[0.5f, 0.7f, 1, 1.4f])
        {
            canvas.scaleFactor = scale;
            TestEngine.Frame();
            // Stays 2 units and about a pixel inside the border: with a border of 4 and a scale of
            // 1, i runs from 7 to 82. The diagonal crosses the joins between tiles in both
            // directions, the middle row those between columns.
            for (int i = (int)((border + 2) * scale) + 1; i < (88 - border) * scale - 1; i++)
                Assert.Equal((255, 255), (TestEngine.Pixel(i, i).r, TestEngine.Pixel(i, (int)(45 * scale)).r));
        }
        Object.DestroyNow(texture);
    });

    /// <summary>Sprites are drawn smaller on screens that are smaller than the interface was designed for.</summary>
    [Fact]
    public void Sprites_drawn_slightly_smaller_stay_sharp() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(24, 24, hasLevels: true);
        for (int i = 0; i < 576; i++) texture.GetPixels<Color32>()[i] = i % 24 < 12 ? Color.white : Color.black;
        // Makes the sign 24 / 1.5 = 16 pixels wide, like the image on the canvas.
        Sprite sprite = Sprite.Create(texture, new Rect(0, 0, 24, 24), default, TestEngine.HEIGHT / 2 * 1.5f);
        Screen.Add<Image>(Screen.Open(), 0, 0, 16, 16).sprite = sprite;
        TestScene.AddCamera();
        new SceneObject("sign").AddComponent<SpriteRenderer>().sprite = sprite;
        TestEngine.Frame();
        // The white half is 12 texels or 8 pixels wide. The centre of pixel 7 is at texel 11.25,
        // where filtering the full-size level reads only white; any share of the half-size level
        // would make it grey.
        foreach ((int x, int y) in ((int, int)[])[(0, 0), (TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2)])
            Assert.Equal((255, 0), (TestEngine.Pixel(x + 7, y + 5).r, TestEngine.Pixel(x + 8, y + 5).r));
        Object.DestroyNow(texture);
    });

    /// <summary>All pixels have to be read from the same mip level.</summary>
    [Fact]
    public void A_sprite_at_half_its_size_looks_even() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(256, 256, hasLevels: true);
        for (int i = 0; i < 65536; i++) texture.GetPixels<Color32>()[i] = i % 2 == 0 ? Color.white : Color.black;
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, 128, 128);
        image.sprite = Sprite.Create(texture, new Rect(0, 0, 256, 256), default);
        // Two texels per pixel is just where the choice between mip levels can tip over, so many
        // fractional positions are tried. Column 60 and the rows from 20 to 120 stay inside the
        // image at each of them.
        for (float x = 10; x < 50; x += 1.37f)
        {
            image.rectTransform.anchoredPosition = new Vector2(x, x * 0.3f);
            TestEngine.Frame();
            for (int y = 20; y < 130; y += 10) Assert.Equal(TestEngine.Pixel(60, 20), TestEngine.Pixel(60, y));
        }
        Object.DestroyNow(texture);
    });

    /// <summary>On screens that are smaller than the interface was designed for, its lines can get thinner than a pixel.</summary>
    [Fact]
    public void Lines_thinner_than_a_pixel_are_visible_at_any_position() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        CanvasGroup window = Screen.Add<CanvasGroup>(canvas, 0, 0, 100, 100);
        for (int i = 0; i < 10; i++) Screen.Add<Image>(window, 0, i * 11, 50, 1);
        foreach ((float scale, float windowScale) in ((float, float)[])[(1, 1), (1, 0.6f), (0.6f, 1)])
        {
            canvas.scaleFactor = scale;
            window.transform.localScale = new Vector3(windowScale, windowScale, 1);
            TestEngine.Frame();
            int visible = 0;
            for (int y = 0; y < 110; y++)
                if (TestEngine.Pixel(5, y).r == 255) visible++;
            // An exact count also rules out lines that become two pixels thick.
            Assert.Equal(10, visible);
        }
        // Images thinner than a pixel are drawn one pixel thick. This mustn't affect a small image that its transform enlarges.
        Image enlarged = Screen.Add<Image>(canvas, 100, 0, 0.5f, 0.5f);
        // The canvas still has the scale 0.6 of the last case, so the image reaches from 60 to 60
        // + 0.5 * 100 * 0.6 = 90. If it were widened to a pixel before its transform is applied,
        // it would also cover pixel 95.
        enlarged.transform.localScale = new Vector3(100, 100, 1);
        TestEngine.Frame();
        Assert.Equal((255, 0), (TestEngine.Pixel(85, 5).r, TestEngine.Pixel(95, 5).r));
    });
}
