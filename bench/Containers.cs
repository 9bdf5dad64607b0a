using System;
using System.IO;
using BenchmarkDotNet.Attributes;
using Norq.Archive;
using Norq.Utils.Encoding;

namespace Norq.Bench;

/// <summary>
/// Reading an encrypted container with 3 MB of payload, compared with its three passes alone: decryption, decompression and checksum.
/// </summary>
public class Containers
{
    sealed class Payload : ArchiveUtils.ISerializable
    {
        public void Deserialize(BinaryReader reader) { }

        /// <summary>Writes data like a manifest's: similar names, which compress well, and random hashes, which don't.</summary>
        public void Serialize(BinaryWriter writer)
        {
            var random = new Random(1);
            while (writer.BaseStream.Length < 3_000_000)
            {
                writer.Write(random.NextInt64());
                writer.Write($"Scripts/Ui/Panels/Panel{random.Next(100_000)}");
                writer.Write(random.Next());
            }
        }
    }

    static readonly byte[] s_key = [1, 2, 3, 4, 5, 6, 7, 8];
    readonly byte[] _stored = ArchiveUtils.Serialize(new Payload(), s_key);
    readonly byte[] _buffer = new byte[4_000_000];

    [Benchmark(Baseline = true)]
    public int PassesAlone()
    {
        byte[] bytes = [.. _stored];
        Rc4.Encode(bytes, s_key);
        return Alder32.Calculate(_buffer, 0, Lzf.Decompress(bytes, _buffer));
    }

    [Benchmark]
    public object? Deserialize()
    {
        byte[] bytes = [.. _stored];
        return ArchiveUtils.Deserialize<Payload>(bytes, s_key);
    }
}
