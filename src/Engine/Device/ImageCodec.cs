using System;
using System.IO;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Reads and writes image files such as PNG and JPEG. Can be used on any thread.
/// In the pixels the bottom row is first, as in a texture.
/// </summary>
public static unsafe class ImageCodec
{
    /// <summary>A limit is needed, because a file of a few bytes may claim to be an image that is larger than the memory.</summary>
    const long MAX_PIXELS = 8192 * 8192;
    /// <summary>Maximum width and height of an image, in pixels, if the graphics card's limit isn't known.</summary>
    const int MAX_SIDE = 16384;

    /// <summary>Returns RGBA pixels with a byte per channel, not premultiplied by alpha.</summary>
    public static byte[] Decode(ReadOnlySpan<byte> file, out int width, out int height)
    {
        fixed (byte* bytes = file)
        {
            using SKData data = SKData.Create((nint)bytes, file.Length);
            using SKCodec codec = SKCodec.Create(data) ?? throw new InvalidDataException("The file isn't a readable image");
            if ((long)codec.Info.Width * codec.Info.Height > MAX_PIXELS)
                throw new InvalidDataException($"An image of {codec.Info.Width} x {codec.Info.Height} pixels is too large");
            var info = new SKImageInfo(width = codec.Info.Width, height = codec.Info.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul);
            int limit = Window.isOpen ? GraphicsDevice.maxTextureSize : MAX_SIDE;
            if (Math.Max(width, height) > limit)
                throw new InvalidDataException($"The image is {width} x {height}, but each side can have at most {limit} pixels");
            var pixels = new byte[info.BytesSize];
            fixed (byte* target = pixels)
                if (codec.GetPixels(info, (nint)target) is not SKCodecResult.Success and var result)
                    throw new InvalidDataException($"The image is damaged ({result})");
            Flip(pixels, width * 4);
            return pixels;
        }
    }

    public static byte[] EncodePng(ReadOnlySpan<byte> pixels, int width, int height) =>
        Encode(pixels, width, height, SKEncodedImageFormat.Png, 100);
    /// <param name="quality">1 to 100.</param>
    public static byte[] EncodeJpeg(ReadOnlySpan<byte> pixels, int width, int height, int quality = 75) =>
        Encode(pixels, width, height, SKEncodedImageFormat.Jpeg, quality);

    static byte[] Encode(ReadOnlySpan<byte> pixels, int width, int height, SKEncodedImageFormat format, int quality)
    {
        if (pixels.Length != width * height * 4)
            throw new ArgumentException($"{width} x {height} pixels are {width * height * 4} bytes, not {pixels.Length}");
        byte[] rows = pixels.ToArray();
        Flip(rows, width * 4);
        fixed (byte* source = rows)
        {
            using var map = new SKPixmap(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Unpremul), (nint)source);
            using SKData data = map.Encode(format, quality) ?? throw new InvalidDataException("The image can't be encoded");
            return data.ToArray();
        }
    }

    static void Flip(Span<byte> pixels, int row)
    {
        Span<byte> kept = new byte[row];
        for (int low = 0, high = pixels.Length - row; low < high; low += row, high -= row)
        {
            pixels.Slice(low, row).CopyTo(kept);
            pixels.Slice(high, row).CopyTo(pixels[low..]);
            kept.CopyTo(pixels[high..]);
        }
    }
}
