/*
 * Checks how pixels travel between main memory, image files and the graphics card, and what
 * materials then show of them. Most tests run inside TestEngine.Run, build a small scene with the
 * helpers of TestScene, draw it with TestEngine.Frame and compare single pixels. Others read the
 * graphics card's copy directly through gpu.Read or Read, without a scene. The JPEG test needs no
 * engine, as it only calls ImageCodec. Textures have few pixels where possible, so that expected
 * values can be worked out by hand.
 */
using System;
using System.IO;
using System.Runtime.CompilerServices;
using System.Threading;
using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

public class TextureTests
{
    [Fact]
    public void Pixels_written_directly_are_visible_after_an_upload() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(2, 2, GpuFormat.RG8);
        nint address = texture.GetAddress();
        // Four pixels with two channels of one byte each take 8 bytes.
        var pixels = new byte[8];
        texture.gpu.Read<byte>(pixels);
        Assert.Equal(new byte[8], pixels);
        // Byte 2 is the first channel of the second pixel. The write goes to main memory only, so
        // the graphics card's copy must still hold 0 until Upload is called.
        unsafe { ((byte*)address)[2] = 77; }
        texture.gpu.Read<byte>(pixels);
        Assert.Equal(0, pixels[2]);
        texture.Upload();
        texture.gpu.Read<byte>(pixels);
        Assert.Equal(77, pixels[2]);
        // SetPixels demands exactly the texture's size in bytes, and its message names both the
        // needed and the given number.
        Assert.Contains("8 bytes, not 3", Assert.Throws<ArgumentException>(() => texture.SetPixels<byte>([1, 2, 3])).Message);
    });

    [Fact]
    public void Textures_with_one_channel_are_grey() => TestEngine.Run(() =>
    {
        AddCamera();
        var texture = new Texture2D(1, 1, GpuFormat.R8);
        texture.SetPixels<byte>([128]);
        AddCube(Vector3.zero, new Material(Shader.Find("Engine/Unlit")) { mainTexture = texture });
        TestEngine.Frame();
        Color32 grey = At(0, 0);
        // The range is wide because only a rough brightness matters here. The exact condition is
        // the next one: green and blue must equal red.
        Assert.InRange(grey.r, 100, 200);
        Assert.Equal((grey.r, grey.r), (grey.g, grey.b));
    });

    [Fact]
    public void Image_files_and_copies_keep_every_pixel() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(2, 1);
        texture.SetPixels<Color32>([RED, GREEN]);
        Texture2D read = Texture2D.FromFile(texture.EncodePng());
        // The second texture is a clone of the decoded one, so that copying is held to the same
        // standard as the round trip through PNG.
        foreach (Texture2D same in (ReadOnlySpan<Texture2D>)[read, Object.Instantiate(read)!])
        {
            Assert.Equal((2, 1), (same.width, same.height));
            Assert.Equal([RED, GREEN], same.GetPixels<Color32>().ToArray());
        }
    });

    [Fact]
    public void Transparent_pixels_of_a_cut_out_texture_get_the_nearest_colour() => TestEngine.Run(() =>
    {
        Color32 clear = new(0, 0, 0, 0), rounded = new(255, 255, 255, 1);
        var sheet = new Texture2D(12, 1);
        // Opaque red ends at index 2 and opaque blue starts at index 8. The pixel at index 3 has
        // an alpha of only 1, so it must receive a colour and not pass on its white. Index 5 is
        // three pixels away from both sides and gets red; index 6 is two away from blue and four
        // from red.
        sheet.SetPixels<Color32>([RED, RED, RED, rounded, clear, clear, clear, clear, BLUE, BLUE, BLUE, BLUE]);
        Texture2D read = Texture2D.FromFile(sheet.EncodePng());
        read.isCutOut = true;
        // The slice covers indices 3 to 7. Only the colours change: the alpha of 1 and the zeros
        // stay as they were.
        Assert.Equal([RED with { a = 1 }, RED with { a = 0 }, RED with { a = 0 }, BLUE with { a = 0 }, BLUE with { a = 0 }],
            read.GetPixels<Color32>().Slice(3, 5).ToArray());
        Object.DestroyNow(read);
    });

    [Fact]
    public void A_small_file_that_claims_to_be_a_huge_image_is_refused()
    {
        // The file holds just 8 x 8 pixels. Only its header is changed below, so a decoder that
        // believed it would need 20000 * 20000 * 4 bytes, or 1.6 GB.
        byte[] file = ImageCodec.EncodeJpeg(new byte[8 * 8 * 4], 8, 8);
        // In JPEG files, this marker is followed by two bytes for the length, one for the depth, and two each for height and width.
        int frame = file.AsSpan().IndexOf((ReadOnlySpan<byte>)[0xFF, 0xC0]);
        // JPEG stores the high byte first: 20000 is 78 * 256 + 32, so the bytes are 78 and 32.
        byte[] side = [20000 >> 8, 20000 & 0xFF];
        // The height starts after 2 bytes of marker, 2 of length and 1 of depth, which makes 5.
        // The width follows two bytes later.
        side.CopyTo(file, frame + 5);
        side.CopyTo(file, frame + 7);
        Assert.Contains("20000 x 20000", Assert.Throws<InvalidDataException>(() => ImageCodec.Decode(file, out _, out _)).Message);
    }

    [Fact]
    public void A_render_textures_depth_can_be_read_whatever_its_samples() => TestEngine.Run(() =>
    {
        foreach (int samples in (ReadOnlySpan<int>)[1, 4])
        {
            var texture = new RenderTexture(4, 4, 24) { antiAliasing = samples };
            Camera camera = AddCamera();
            (camera.targetTexture, camera.nearClipPlane, camera.farClipPlane) = (texture, 0, 20);
            Graphics.SetTarget(texture);
            // This writes a known depth without drawing any object, so the value read back can be
            // compared directly.
            GraphicsDevice.Clear(Color.black, depth: 0.25f);
            var material = new Material(Shader.Find("Engine/Copy"));
            material.SetTexture("_MainTex", texture, RenderTextureSubElement.Depth);
            var result = new RenderTexture(4, 4, 0, RenderTextureFormat.RFloat);
            // The target has to change before the draw, because the material reads the depth of
            // the texture that was the target until now.
            Graphics.SetTarget(result);
            Assert.True(material.SetPass(0));
            GraphicsDevice.DrawScreen();
            // One float for each of the 4 x 4 pixels. Index 5 is the second pixel of the second
            // row, away from the border.
            var depths = new float[16];
            result.Read<float>(depths);
            Assert.Equal(0.25f, depths[5], 0.001f);
        }
    });

    [Theory]
    [InlineData(RenderTextureFormat.ARGB32, 1)]
    [InlineData(RenderTextureFormat.ARGB32, 4)]
    [InlineData(RenderTextureFormat.Depth, 1)]
    public void The_depth_texture_of_a_camera_can_be_read(RenderTextureFormat format, int samples) => TestEngine.Run(() =>
    {
        var texture = new RenderTexture(4, 4, 24, format) { antiAliasing = samples, useMipMap = true };
        // The camera is at z = -10 and the cube's front at z = -0.5, so its depth is 9.5 / 38 =
        // 0.25.
        Camera inner = AddCamera();
        (inner.targetTexture, inner.nearClipPlane, inner.farClipPlane) = (texture, 0, 38);
        AddCube(Vector3.zero, Unlit(RED)).sceneObject.layer = 3;
        var material = new Material(Shader.Find("Engine/Unlit"));
        material.SetTexture("_MainTex", texture, RenderTextureSubElement.Depth);
        // This camera draws layer 0 only. The red cube is in layer 3, so it can't cover the cube
        // that shows the depth, which stands at the same place.
        AddCamera().cullingMask = 1;
        AddCube(Vector3.zero, material);
        TestEngine.Frame();
        // The red channel shows the depth of the cube's front, which is 0.25.
        Assert.Equal(((Color32)LinearLight.ToScreen(new Color(0.25f, 0, 0))).r, At(0, 0).r, 3.0);

        // The material still refers to the destroyed texture, and must then draw as if it had a
        // white one.
        Object.DestroyNow(texture);
        TestEngine.Frame();
        AssertNear(Color.white, At(0, 0));
    });

    [Fact]
    public void Render_textures_of_all_formats_can_be_used() => TestEngine.Run(() =>
    {
        foreach (RenderTextureFormat format in Enum.GetValues<RenderTextureFormat>())
            Assert.True(new RenderTexture(4, 4, 24, format).gpu.isAlive);
        foreach (DefaultFormat format in Enum.GetValues<DefaultFormat>())
            Assert.True(new RenderTexture(4, 4, 0, format).gpu.isAlive);
    });

    [Fact]
    public void A_custom_render_texture_has_its_initial_colour_and_then_draws_its_material() => TestEngine.Run(() =>
    {
        var texture = new CustomRenderTexture(2, 2, RenderTextureFormat.ARGB32, RenderTextureReadWrite.Linear)
            { initializationColor = Color.black };
        var pixels = new Color32[4];
        // No frame has run yet, so reading alone must be enough to give the texture its initial
        // colour.
        texture.Read<Color32>(pixels);
        Assert.Equal((Color32)Color.black, pixels[0]);
        // The new material reads another texture, which wasn't used yet and has to be initialized first.
        texture.material = new Material(Shader.Find("Engine/Copy")) { mainTexture = new CustomRenderTexture(2, 2) };
        TestEngine.Frame();
        texture.Read<Color32>(pixels);
        Assert.Equal((Color32)Color.white, pixels[0]);
    });

    [Fact]
    public void An_image_is_blended_even_if_its_material_has_a_new_render_texture() => TestEngine.Run(() =>
    {
        var shader = new Shader("Tinted", """
            #shader Test/Tinted
            #property _Tint texture white
            #pass Forward blend alpha write off cull none
            #include CanvasSurface
            #ifdef FRAGMENT
            uniform sampler2D _Tint;
            void main() { color = canvasTexel(canvasUV()) * texture(_Tint, vec2(0.5)); }
            #endif
            """);
        var material = new Material(shader);
        // Half transparent red over a black screen gives a red of 0.5. Without blending it would
        // be 1.
        material.SetTexture("_Tint", new CustomRenderTexture(2, 2) { initializationColor = new Color(1, 0, 0, 0.5f) });
        Screen.Add<Engine.UI.Image>(Screen.Open(), 0, 0, 10, 10).material = material;
        // The tint texture is new in the first frame and already exists in the second. Both must
        // look the same.
        for (int i = 0; i < 2; i++)
        {
            TestEngine.Frame();
            AssertNear(new Color(0.5f, 0, 0), TestEngine.Pixel(5, 5));
        }
    });

    [Fact]
    public void A_texture_that_is_too_large_is_white_and_affects_no_others() => TestEngine.Run(() =>
    {
        int tooWide = GraphicsDevice.maxTextureSize + 1;
        byte[] file = ImageCodec.EncodePng(new byte[tooWide * 4], tooWide, 1);
        // The width is read inside the lambda, so it doesn't matter whether the size is checked
        // while loading or on first use.
        Assert.Contains($"The image is {tooWide} x 1", Assert.Throws<InvalidDataException>(() => Texture2D.FromFile(file).width).Message);

        AddCamera();
        Texture2D wide = new(tooWide, 1) { name = "panorama" };
        // This cube is nearer to the camera than the red one and beside it, so both stay visible
        // and can be checked separately.
        AddCube(new Vector3(-0.5f, 0, -1), new Material(Shader.Find("Engine/Unlit")) { mainTexture = wide }, 0.5f);
        AddCube(new Vector3(0.5f, 0, 1), Unlit(RED), 0.5f);
        var drawn = new CustomRenderTexture(2, 2) { material = new Material(Shader.Find("Engine/Copy")) { mainTexture = wide } };
        Assert.True(drawn.gpu.isAlive);
        using var log = new LogLines();
        for (int i = 0; i < 2; i++) TestEngine.Frame();
        AssertNear(Color.white, At(-0.5f, 0));
        AssertNear(RED, At(0.5f, 0));
        // Two materials use the texture during two frames, yet a single line may be logged, and it
        // must name the texture.
        Assert.Contains("panorama", Assert.Single(log));

        // Once the size is allowed, the texture must work again. Its new pixel is black, which
        // tells it apart from the white substitute.
        wide.Resize(1, 1);
        TestEngine.Frame();
        AssertNear(Color.black, At(-0.5f, 0));
    });

    [Fact]
    public void Unloading_only_frees_textures_without_references() => TestEngine.Run(() =>
    {
        AddCamera();
        var texture = new Texture2D(2, 2);
        texture.GetPixels<Color32>().Fill(RED);
        AddCube(Vector3.zero, new Material(Shader.Find("Engine/Unlit")) { mainTexture = texture });
        TestEngine.Frame();
        // Counted after a frame, so that what the scene itself needs is already included.
        int before = GpuResource.livingCount;
        GpuTexture used = texture.gpu;
        Forget();
        Assert.InRange(GpuResource.livingCount, before + 6, int.MaxValue);
        // A running garbage collection may have checked these textures while they were still in use. Then the next one finds them.
        for (int search = 0; search < 5 && GpuResource.livingCount > before; search++)
        {
            Operation unloading = GpuAsset.UnloadUnused();
            // Unloading takes several frames. The limit keeps a failure from hanging the test.
            for (int i = 0; i < 5000 && !unloading.isDone; i++)
            {
                TestEngine.Frame();
                Thread.Sleep(1);
            }
        }
        Assert.Equal(before, GpuResource.livingCount);
        // The texture in use must keep the very same GPU object, not get a new one after being
        // freed.
        Assert.Same(used, texture.gpu);

        // A method that isn't inlined leaves no reference to these textures in the caller's stack
        // frame, where it could keep them alive. Reading target or gpu makes sure that GPU
        // resources exist at all.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static void Forget()
        {
            new RenderTexture(64, 64, 24) { antiAliasing = 4 }.target.ToString();
            _ = new CustomRenderTexture(8, 8).gpu;
            _ = new Texture2D(8, 8).gpu;
        }
    });

    [Fact]
    public void A_texture_on_the_graphics_card_only_keeps_its_file_in_memory() => TestEngine.Run(() =>
    {
        var drawn = new Texture2D(512, 512);
        drawn.GetPixels<Color32>().Fill(GREEN);
        byte[] file = drawn.EncodePng();
        var textures = new Texture2D[20];
        // Reading gpu puts the pixels on the graphics card, after which the copy in main memory
        // can go.
        for (int i = 0; i < textures.Length; i++) _ = (textures[i] = Texture2D.FromFile(file)).gpu;
        long before = GC.GetAllocatedBytesForCurrentThread();
        foreach (Texture2D texture in textures) Assert.Equal(GREEN, texture.GetPixels<Color32>()[7]);
        // One texture takes 512 * 512 * 4 bytes, or 1 MiB, so decoding 20 of them allocates about
        // 20 MiB. Less than 15 would mean that pixels had stayed in memory, more than 30 that they
        // were decoded more often than needed.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 15 << 20, 30 << 20); // the pixels are decoded from the files again
        textures[0].GetPixels<Color32>().Fill(RED);
        textures[0].Upload();
        var pixels = new Color32[512 * 512];
        textures[0].gpu.Read<Color32>(pixels);
        // After the change, the file no longer matches the texture. Both copies must show red, so
        // the pixels may not come from the file again.
        Assert.Equal((RED, RED), (pixels[0], textures[0].GetPixels<Color32>()[7]));
    });
}
