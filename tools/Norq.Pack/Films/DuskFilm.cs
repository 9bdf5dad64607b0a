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
/// The start screen's background as a video, in which the waves and boats sway. Rendering takes some seconds, so the file is cached in the
/// user's data folder, under the module version of the packer that made it.
/// </summary>
static class DuskFilm
{
    /// <summary>Frame size in pixels. The frames are stretched to 1280 x 720 units, so pixels are a little taller than wide.</summary>
    const int WIDTH = 1280, HEIGHT = 640;
    const float UP = 720f / HEIGHT;
    const int RATE = 25, COUNT = RATE * 8;
    /// <summary>Pixels that are painted beyond each edge. No sheet sways farther than that.</summary>
    const int MARGIN = 32, WHOLE = WIDTH + 2 * MARGIN;

    public static VideoClip Make()
    {
        string data = Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.Create);
        string folder = Path.Combine(data, "norq", "films");
        string path = Path.Combine(folder, $"Dusk-{typeof(DuskFilm).Module.ModuleVersionId}.webm");
        if (!File.Exists(path))
        {
            Directory.CreateDirectory(folder);
            foreach (string old in Directory.GetFiles(folder, "Dusk-*.webm").OrderByDescending(File.GetLastWriteTimeUtc).Skip(8))
                File.Delete(old);
            string beside = Path.Combine(folder, Path.GetRandomFileName());
            try
            {
                File.WriteAllBytes(beside, Draw());
            }
            catch (Win32Exception error)
            {
                Log.Warning("Pack", $"The start screen will have no film, for vpxenc is missing: {error.Message}");
                return new VideoClip { name = "Film" };
            }
            File.Move(beside, path, overwrite: true);
        }
        VideoClip film = VideoClip.FromFile(File.ReadAllBytes(path));
        film.name = "Film";
        return film;
    }

    /// <summary>Neighbouring sheets that sway together, painted into one image with premultiplied alpha.</summary>
    readonly record struct Layer(Vector2 Sway, uint[] Pixels);

    /// <summary>Paints each layer only once. The frames then combine the layers at different offsets.</summary>
    static byte[] Draw()
    {
        DuskPicture.Sheet[] sheets = DuskPicture.Sheets;
        List<Layer> layers = [];
        for (int i = 1, first = 0; i <= sheets.Length; i++)
        {
            if (i < sheets.Length && sheets[i].Sway == sheets[first].Sway) continue;
            layers.Insert(0, new Layer(sheets[first].Sway, Paint(sheets[first..i]))); // from front to back
            first = i;
        }
        return FilmMaker.Make(WIDTH, HEIGHT, RATE, COUNT, (picture, pixels) =>
        {
            float turn = picture * MathF.Tau / COUNT;
            Parallel.For(0, HEIGHT, row => Fill(MemoryMarshal.Cast<Color32, uint>(pixels.AsSpan(row * WIDTH, WIDTH)), layers, row, turn));
        });
    }

    static uint[] Paint(DuskPicture.Sheet[] sheets)
    {
        var pixels = new uint[WHOLE * (HEIGHT + 2 * MARGIN)];
        Parallel.For(0, HEIGHT + 2 * MARGIN, row =>
        {
            Span<Color32> line = MemoryMarshal.Cast<uint, Color32>(pixels.AsSpan(row * WHOLE, WHOLE));
            for (int x = 0; x < WHOLE; x++) line[x] = DuskPicture.Paint(sheets, x - MARGIN + 0.5f, (row - MARGIN + 0.5f) * UP, 1);
        });
        return pixels;
    }

    /// <summary>
    /// Combines one row of all layers, from front to back. Skips pixels that are opaque already, which is the case for most of them.
    /// </summary>
    static void Fill(Span<uint> line, List<Layer> layers, int row, float turn)
    {
        line.Clear();
        bool isFull = false;
        foreach (Layer layer in layers)
        {
            if (isFull) return;
            // Bilinear filtering, because the offsets are fractions of pixels.
            float x = MARGIN - layer.Sway.x * MathF.Sin(turn), y = row + MARGIN - layer.Sway.y / UP * MathF.Sin(turn * 2);
            int left = (int)x, low = (int)y;
            uint right = (uint)((x - left) * 256), high = (uint)((y - low) * 256);
            ReadOnlySpan<uint> near = layer.Pixels.AsSpan(low * WHOLE + left, WIDTH + 1);
            ReadOnlySpan<uint> far = layer.Pixels.AsSpan((low + 1) * WHOLE + left, WIDTH + 1);
            isFull = true;
            for (int i = 0; i < line.Length; i++)
            {
                uint above = line[i], free = 255 - (above >> 24);
                if (free == 0) continue;
                uint color = right + high == 0 ? near[i] : Mix(Mix(near[i], near[i + 1], right), Mix(far[i], far[i + 1], right), high);
                line[i] = above + (free == 255 ? color : Mix(0, color, free + 1));
                isFull &= line[i] >> 24 == 255;
            }
        }
    }

    /// <summary>Interpolates between two colours, two bytes at a time. The weight of the second colour is in 256ths.</summary>
    static uint Mix(uint from, uint to, uint part)
    {
        const uint EVEN = 0xFF00FF;
        uint low = from & EVEN, high = from >> 8 & EVEN;
        return (low * (256 - part) + (to & EVEN) * part >> 8 & EVEN) | (high * (256 - part) + (to >> 8 & EVEN) * part & EVEN << 8);
    }
}
