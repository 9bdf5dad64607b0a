using System;
using System.Collections.Generic;
using System.ComponentModel;
using System.IO;
using System.Linq;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Engine;
using Engine.Video;

namespace Norq.Pack;

/// <summary>
/// The start screen's background as a video, in which the waves and boats sway. It is cached in the user's data folder, because rendering
/// takes some seconds.
/// </summary>
static class DuskVideo
{
    /// <summary>Frame size in pixels. The frames are stretched to 1280 x 720 units, so pixels are a little taller than wide.</summary>
    const int WIDTH = 1280, HEIGHT = 640;
    const float PIXEL_HEIGHT = 720f / HEIGHT;
    const int RATE = 25, COUNT = RATE * 8;
    /// <summary>
    /// Number of pixels that are painted beyond each edge of the frame. The sheets of paper sway less than that, so no gaps appear.
    /// </summary>
    const int MARGIN = 32, STRIDE = WIDTH + 2 * MARGIN;

    public static VideoClip Make()
    {
        string data = Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create);
        string folder = Path.Combine(data, "norq", "films");
        // The name contains the packer's version, so that a changed packer renders the video again.
        string path = Path.Combine(folder, $"Dusk-{typeof(DuskVideo).Module.ModuleVersionId}.webm");
        if (!File.Exists(path))
        {
            Directory.CreateDirectory(folder);
            foreach (string old in Directory.GetFiles(folder, "Dusk-*.webm").OrderByDescending(File.GetLastWriteTimeUtc).Skip(8))
                File.Delete(old);
            string temporary = Path.Combine(folder, Path.GetRandomFileName());
            try
            {
                File.WriteAllBytes(temporary, Draw());
            }
            catch (Win32Exception error)
            {
                Log.Warning("Pack", $"The start screen will have no video, because vpxenc is missing: {error.Message}");
                return new VideoClip { name = "Film" };
            }
            File.Move(temporary, path, overwrite: true);
        }
        VideoClip video = VideoClip.FromFile(File.ReadAllBytes(path));
        video.name = "Film";
        return video;
    }

    /// <summary>Neighbouring sheets of paper that sway together, painted into one image with premultiplied alpha.</summary>
    readonly record struct Layer(Vector2 Sway, uint[] Pixels);

    /// <summary>Paints each layer only once. The frames then combine the layers at different offsets.</summary>
    static byte[] Draw()
    {
        DuskTexture.Sheet[] sheets = DuskTexture.Sheets;
        List<Layer> layers = [];
        for (int i = 1, first = 0; i <= sheets.Length; i++)
        {
            if (i < sheets.Length && sheets[i].Sway == sheets[first].Sway) continue;
            layers.Insert(0, new Layer(sheets[first].Sway, Paint(sheets[first..i]))); // sorted from front to back
            first = i;
        }
        return VideoMaker.Make(WIDTH, HEIGHT, RATE, COUNT, (frame, pixels) =>
        {
            float phase = frame * MathF.Tau / COUNT;
            Parallel.For(0, HEIGHT, row => Fill(MemoryMarshal.Cast<Color32, uint>(pixels.AsSpan(row * WIDTH, WIDTH)), layers, row, phase));
        });
    }

    static uint[] Paint(DuskTexture.Sheet[] sheets)
    {
        var pixels = new uint[STRIDE * (HEIGHT + 2 * MARGIN)];
        Parallel.For(0, HEIGHT + 2 * MARGIN, row =>
        {
            Span<Color32> line = MemoryMarshal.Cast<uint, Color32>(pixels.AsSpan(row * STRIDE, STRIDE));
            for (int x = 0; x < STRIDE; x++)
                line[x] = DuskTexture.Paint(sheets, x - MARGIN + 0.5f, (row - MARGIN + 0.5f) * PIXEL_HEIGHT, 1);
        });
        return pixels;
    }

    /// <summary>Combines one row of all layers, from front to back. Skips pixels that are opaque already.</summary>
    static void Fill(Span<uint> line, List<Layer> layers, int row, float phase)
    {
        line.Clear();
        bool isFull = false;
        foreach (Layer layer in layers)
        {
            if (isFull) return;
            // Bilinear filtering, because the offsets are fractions of pixels.
            float x = MARGIN - layer.Sway.x * MathF.Sin(phase), y = row + MARGIN - layer.Sway.y / PIXEL_HEIGHT * MathF.Sin(phase * 2);
            int left = (int)x, low = (int)y;
            uint right = (uint)((x - left) * 256), high = (uint)((y - low) * 256);
            ReadOnlySpan<uint> near = layer.Pixels.AsSpan(low * STRIDE + left, WIDTH + 1);
            ReadOnlySpan<uint> far = layer.Pixels.AsSpan((low + 1) * STRIDE + left, WIDTH + 1);
            isFull = true;
            for (int i = 0; i < line.Length; i++)
            {
                uint front = line[i], free = 255 - (front >> 24);
                if (free == 0) continue;
                uint color = right + high == 0 ? near[i] : Mix(Mix(near[i], near[i + 1], right), Mix(far[i], far[i + 1], right), high);
                line[i] = front + (free == 255 ? color : Mix(0, color, free + 1));
                isFull &= line[i] >> 24 == 255;
            }
        }
    }

    /// <summary>Interpolates between two colours, two bytes at a time. The weight of the second colour is in 256ths.</summary>
    static uint Mix(uint from, uint to, uint weight)
    {
        const uint EVEN = 0xFF00FF;
        uint low = from & EVEN, high = from >> 8 & EVEN;
        return (low * (256 - weight) + (to & EVEN) * weight >> 8 & EVEN) | (high * (256 - weight) + (to >> 8 & EVEN) * weight & EVEN << 8);
    }
}
