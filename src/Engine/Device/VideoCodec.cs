using System;
using System.IO;
using System.Reflection;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>Decodes the frames of a VP8 or VP9 video with the system's libvpx. Must be used by one thread at a time.</summary>
public sealed unsafe class VideoCodec : IDisposable
{
    const string LIBRARY = "vpx";
    /// <summary>The libvpx ABI version that the structs below match. Libraries with another version return an error.</summary>
    const int ABI_VERSION = 12;
    const int I420 = 0x102, BT709 = 2;

    static readonly string[] s_names = ["libvpx.so.9", "libvpx.so.8", "libvpx.so.7", "libvpx.so", "libvpx"];

    /// <summary>Memory for the library's decoder context, a struct of less than 100 bytes.</summary>
    readonly byte[] _context = GC.AllocateArray<byte>(256, pinned: true);
    readonly byte* _codec;
    bool _isOpen;

    static VideoCodec() => NativeLibrary.SetDllImportResolver(typeof(VideoCodec).Assembly, Find);

    public VideoCodec(bool isVp9)
    {
        _codec = (byte*)Marshal.UnsafeAddrOfPinnedArrayElement(_context, 0);
        try
        {
            Config config = new() { threads = 1 }; // more threads wouldn't be faster
            int error = vpx_codec_dec_init_ver(_codec, isVp9 ? vpx_codec_vp9_dx() : vpx_codec_vp8_dx(), &config, 0, ABI_VERSION);
            if (error != 0) throw new DeviceException($"this system's version of the library libvpx isn't supported ({error})");
        }
        catch (Exception error) when (error is DllNotFoundException or EntryPointNotFoundException)
        {
            throw new DeviceException("the library libvpx is missing, which is needed for videos");
        }
        _isOpen = true;
    }

    /// <summary>Decodes the next packet. Returns false if it contains no visible frame.</summary>
    public bool Decode(ReadOnlySpan<byte> packet)
    {
        fixed (byte* data = packet)
            if (vpx_codec_decode(_codec, data, (uint)packet.Length, null, 0) is not 0 and var error)
                throw new InvalidDataException($"a video frame is damaged ({error})");
        byte* next = null;
        _frame = null;
        while (vpx_codec_get_frame(_codec, &next) is var frame && frame != null) _frame = frame;
        return _frame != null;
    }

    /// <summary>The visible frame of the last packet, or null if it had none. Valid until the next packet.</summary>
    Frame* _frame;

    /// <summary>
    /// Converts the last decoded frame to colours, with the bottom row first. Throws an error if the frame doesn't have the given size.
    /// </summary>
    public void Read(Span<Color32> pixels, int width, int height)
    {
        Frame* frame = _frame;
        if (frame->shownWidth != width || frame->shownHeight != height)
            throw new InvalidDataException($"a video frame is {frame->shownWidth} x {frame->shownHeight} instead of {width} x {height}");
        if (frame->format != I420) throw new InvalidDataException($"the pixel format of its frames isn't supported ({frame->format})");
        bool isBt709 = frame->colors == BT709;
        fixed (Color32* target = pixels[..(width * height)])
            for (int row = 0; row < height; row++)
                ToColors(frame->y + (long)row * frame->yStride,
                    frame->u + (long)(row / 2) * frame->uStride, frame->v + (long)(row / 2) * frame->vStride,
                    (uint*)target + (long)(height - 1 - row) * width, width, isBt709);
    }

    public void Dispose()
    {
        if (_isOpen) vpx_codec_destroy(_codec);
        _isOpen = false;
    }

    /// <summary>
    /// Converts a row from YUV to RGBA, with fixed-point numbers that have 6 fractional bits. Two neighbouring pixels share u and v.
    /// </summary>
    static void ToColors(byte* y, byte* u, byte* v, uint* to, int width, bool isBt709)
    {
        short red = (short)(isBt709 ? 115 : 102), blue = (short)(isBt709 ? 135 : 129);
        short greenU = (short)(isBt709 ? 14 : 25), greenV = (short)(isBt709 ? 34 : 52);
        Vector128<byte> twice = Vector128.Create((byte)0, 255, 0, 255, 1, 255, 1, 255, 2, 255, 2, 255, 3, 255, 3, 255);
        Vector128<short> most = Vector128.Create((short)255), dark = Vector128.Create((short)16);
        Vector128<short> grey = Vector128.Create((short)128), half = Vector128.Create((short)32);
        int i = 0;
        for (; i + 8 <= width; i += 8)
        {
            Vector128<short> light = (Vector128.WidenLower(Vector128.CreateScalarUnsafe(*(ulong*)(y + i)).AsByte()).AsInt16() - dark) * 74 + half;
            Vector128<short> us = Vector128.Shuffle(Vector128.CreateScalarUnsafe(*(uint*)(u + i / 2)).AsByte(), twice).AsInt16() - grey;
            Vector128<short> vs = Vector128.Shuffle(Vector128.CreateScalarUnsafe(*(uint*)(v + i / 2)).AsByte(), twice).AsInt16() - grey;
            Vector128<short> r = Vector128.Min(Vector128.Max(Vector128.AddSaturate(light, vs * red) >> 6, default), most);
            Vector128<short> g = Vector128.Min(Vector128.Max(Vector128.SubtractSaturate(light, us * greenU + vs * greenV) >> 6, default), most);
            Vector128<short> b = Vector128.Min(Vector128.Max(Vector128.AddSaturate(light, us * blue) >> 6, default), most);
            Vector128<ushort> rg = (r | g << 8).AsUInt16(), ba = b.AsUInt16() | Vector128.Create((ushort)0xFF00);
            (Vector128.WidenLower(rg) | Vector128.WidenLower(ba) << 16).Store(to + i);
            (Vector128.WidenUpper(rg) | Vector128.WidenUpper(ba) << 16).Store(to + i + 4);
        }
        for (; i < width; i++)
        {
            int light = (y[i] - 16) * 74 + 32, us = u[i / 2] - 128, vs = v[i / 2] - 128;
            to[i] = (uint)(Byte(light + vs * red) | Byte(light - us * greenU - vs * greenV) << 8 | Byte(light + us * blue) << 16 | 255 << 24);
        }

        static int Byte(int value) => Math.Clamp(value >> 6, 0, 255);
    }

    static nint Find(string name, Assembly assembly, DllImportSearchPath? path)
    {
        if (name != LIBRARY) return 0;
        foreach (string file in s_names)
            if (NativeLibrary.TryLoad(file, assembly, path, out nint library)) return library;
        return 0;
    }

    [StructLayout(LayoutKind.Sequential)]
    struct Config
    {
        public uint threads, width, height;
    }

    [StructLayout(LayoutKind.Sequential)]
    struct Frame
    {
        public int format, colors, range;
        public uint width, height, bits, shownWidth, shownHeight, renderWidth, renderHeight, shiftX, shiftY;
        public byte* y, u, v, alpha;
        public int yStride, uStride, vStride, alphaStride;
    }

    [DllImport(LIBRARY)] static extern nint vpx_codec_vp8_dx();
    [DllImport(LIBRARY)] static extern nint vpx_codec_vp9_dx();
    [DllImport(LIBRARY)] static extern int vpx_codec_dec_init_ver(byte* codec, nint kind, Config* config, nint flags, int version);
    [DllImport(LIBRARY)] static extern int vpx_codec_decode(byte* codec, byte* data, uint size, void* own, nint deadline);
    [DllImport(LIBRARY)] static extern Frame* vpx_codec_get_frame(byte* codec, byte** next);
    [DllImport(LIBRARY)] static extern int vpx_codec_destroy(byte* codec);
}
