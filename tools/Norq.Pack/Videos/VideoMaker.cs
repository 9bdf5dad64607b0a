using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Text;
using System.Threading.Tasks;
using Concentus;
using Concentus.Enums;
using Engine;

namespace Norq.Pack;

/// <summary>Makes a WebM file from drawn frames and sound. The system's vpxenc encodes the frames.</summary>
static class VideoMaker
{
    const int SOUND_RATE = 24000, PACKETS = 50;

    /// <param name="paint">Draws the frame with that index. Its rows run from the bottom up.</param>
    /// <param name="sound">Interleaved stereo samples at 24,000 Hz; null for a silent video.</param>
    public static byte[] Make(int width, int height, int rate, int count, Action<int, Color32[]> paint,
        short[]? sound = null, bool isVp9 = true, int quality = 34)
    {
        string packed = Path.GetTempFileName();
        try
        {
            string codec = isVp9 ? "vp9 --row-mt=1 --tile-columns=2" : "vp8";
            // Without alternate reference frames, because each packet must contain a visible frame.
            string options = $"--codec={codec} --ivf --passes=1 --rt --cpu-used=7 --threads=4 --lag-in-frames=0 --auto-alt-ref=0 " +
                $"--end-usage=q --cq-level={quality} --min-q=4 --max-q=56 --target-bitrate=8000 --kf-max-dist={rate * 2}";
            var encoder = new ProcessStartInfo("vpxenc", $"{options} --quiet -o {packed} -")
            {
                RedirectStandardInput = true, RedirectStandardError = true,
            };
            using Process process = Process.Start(encoder)!;
            Task<string> errors = process.StandardError.ReadToEndAsync();
            try
            {
                WriteFrames(process.StandardInput.BaseStream, width, height, rate, count, paint);
                process.StandardInput.Close();
            }
            catch (IOException)
            {
                // vpxenc has stopped. Its error output says why.
            }
            process.WaitForExit();
            if (process.ExitCode != 0) throw new InvalidDataException($"vpxenc can't encode the video: {errors.Result.Trim()}");
            List<ArraySegment<byte>> frames = ReadPackets(File.ReadAllBytes(packed));
            return new WebmWriter(width, height, rate, isVp9).Write(frames, sound == null ? null : EncodeSound(sound), PACKETS);
        }
        finally
        {
            File.Delete(packed);
        }
    }

    /// <summary>
    /// Writes YUV4MPEG2: a text header, then for each frame a keyword, the brightness of all pixels, and two colour values for each 2 x 2
    /// pixels.
    /// </summary>
    static void WriteFrames(Stream encoder, int width, int height, int rate, int count, Action<int, Color32[]> paint)
    {
        encoder.Write(Encoding.ASCII.GetBytes($"YUV4MPEG2 W{width} H{height} F{rate}:1 Ip C420jpeg\n"));
        var pixels = new Color32[width * height];
        var planes = new byte[width * height * 3 / 2];
        for (int i = 0; i < count; i++)
        {
            paint(i, pixels);
            Parallel.For(0, height / 2, pair => Convert(pixels, planes, width, height, pair));
            encoder.Write("FRAME\n"u8);
            encoder.Write(planes);
        }
    }

    /// <summary>Converts two rows of pixels from RGB to YUV. Each block of 2 x 2 pixels shares one U and one V value.</summary>
    static void Convert(Color32[] pixels, byte[] planes, int width, int height, int pair)
    {
        int u = width * height + pair * (width / 2), v = u + width * height / 4;
        for (int x = 0; x < width; x += 2)
        {
            int red = 0, green = 0, blue = 0;
            for (int i = 0; i < 4; i++)
            {
                int row = pair * 2 + i / 2;
                Color32 color = pixels[(height - 1 - row) * width + x + i % 2];
                planes[row * width + x + i % 2] = (byte)((66 * color.r + 129 * color.g + 25 * color.b + 128 >> 8) + 16);
                red += color.r;
                green += color.g;
                blue += color.b;
            }
            planes[u + x / 2] = (byte)((-38 * red - 74 * green + 112 * blue + 512 >> 10) + 128);
            planes[v + x / 2] = (byte)((112 * red - 94 * green - 18 * blue + 512 >> 10) + 128);
        }
    }

    /// <summary>
    /// Reads the packets of an IVF file: after a header of 32 bytes, each packet follows its size (4 bytes) and its time (8 bytes).
    /// </summary>
    static List<ArraySegment<byte>> ReadPackets(byte[] file)
    {
        List<ArraySegment<byte>> packets = [];
        for (int at = 32; at + 12 <= file.Length;)
        {
            int size = BitConverter.ToInt32(file, at);
            packets.Add(new ArraySegment<byte>(file, at + 12, size));
            at += 12 + size;
        }
        return packets;
    }

    static List<ArraySegment<byte>> EncodeSound(short[] sound)
    {
        const int SAMPLES = SOUND_RATE / PACKETS;
        IOpusEncoder encoder = OpusCodecFactory.CreateEncoder(SOUND_RATE, 2, OpusApplication.OPUS_APPLICATION_AUDIO);
        encoder.Bitrate = 64000;
        List<ArraySegment<byte>> packets = [];
        var packet = new byte[1500];
        var part = new short[SAMPLES * 2];
        for (int at = 0; at < sound.Length; at += part.Length)
        {
            Array.Clear(part);
            sound.AsSpan(at, Math.Min(part.Length, sound.Length - at)).CopyTo(part);
            packets.Add(packet.AsSpan(0, encoder.Encode(part, SAMPLES, packet, packet.Length)).ToArray());
        }
        return packets;
    }
}
