using System;
using System.IO;
using System.IO.Compression;
using Engine;
using Norq.Utils;

namespace Norq.Networking;

/// <summary>
/// A message to or from one of the game's servers, with a cursor for reading and writing.
/// Packets are pooled, so a packet must not be used after it was sent or released.
/// </summary>
public sealed partial class NetworkPacket
{
    /// <summary>The largest received message in bytes. A longer one is an error.</summary>
    internal const int MAX_SIZE = 64 << 20;
    /// <summary>Bytes reserved for the length, in front of the body of a packet that is sent.</summary>
    internal const int HEADER_SIZE = 6;
    /// <summary>Larger buffers aren't kept in the pool.</summary>
    const int MAX_KEPT_SIZE = 64 << 10;

    enum Owner { Caller, Connection, Pool }

    Owner _owner;
    bool _isSender;
    /// <summary>End of the received or written data. Bytes of an earlier message may follow.</summary>
    int _end;

    public NetworkPacket() => Data = new byte[128];

    /// <summary>Uses the given array itself, not a copy.</summary>
    public NetworkPacket(byte[] bytes, int size)
    {
        Data = bytes;
        Size = _end = size;
    }

    public byte[] Data { get; set; }
    public int Cursor { get; set; }
    /// <summary>Length of a received body in bytes.</summary>
    public int Size { get; set; }

    public bool isReachEnd() => Cursor == Size;
    public void ResetCursor() => Cursor = 0;

    public static NetworkPacket AllocSender()
    {
        NetworkPacket packet = Alloc(isSender: true);
        packet.writeUint16(0);
        packet.writeUint32(0);
        return packet;
    }

    public static NetworkPacket AllocReceiver()
    {
        NetworkPacket packet = Alloc(isSender: false);
        packet.Size = 2;
        packet.MakeRoom(4);
        return packet;
    }

    static NetworkPacket Alloc(bool isSender)
    {
        NetworkPacket packet = ObjectPool.Instance.Alloc<NetworkPacket>();
        packet._owner = Owner.Caller;
        packet._isSender = isSender;
        packet.Cursor = packet.Size = packet._end = 0;
        return packet;
    }

    public static void Release(NetworkPacket? packet)
    {
        if (packet == null || packet._owner != Owner.Caller)
        {
            Log.Warning("NETWORK-SYSTEM",
                packet == null ? "No packet to release." : "A packet was released twice, or after it was sent.");
            return;
        }
        packet.Free();
    }

    /// <summary>Returns the packet to the pool. Only its current owner may call this.</summary>
    internal void Free()
    {
        _owner = Owner.Pool;
        if (Data.Length > MAX_KEPT_SIZE) Data = [];
        ObjectPool.Instance.Release(this);
    }

    /// <summary>
    /// Passes a packet to a connection. Returns false and logs a warning if the packet can't be sent, for example because it was released.
    /// </summary>
    internal static bool TakeForSending(NetworkPacket? packet)
    {
        string? fault = packet switch
        {
            null => "No packet to send.",
            { _owner: not Owner.Caller } => "A packet was sent twice, or after it was released.",
            { _isSender: false } or { Cursor: < HEADER_SIZE } => "A packet without a message can't be sent.",
            _ => null,
        };
        if (fault != null)
        {
            Log.Warning("NETWORK-SYSTEM", fault);
            return false;
        }
        packet!._owner = Owner.Connection;
        return true;
    }

    /// <summary>Called when the body is complete: it can then be read from the start.</summary>
    internal void FinishReceiving()
    {
        Size = Cursor;
        Cursor = 0;
    }

    /// <summary>Writes the body's length in front of the body, and returns both.</summary>
    internal ReadOnlySpan<byte> Frame()
    {
        int total = Cursor, body = total - HEADER_SIZE;
        bool isShort = body < LONG_MARK;
        Cursor = isShort ? HEADER_SIZE - 2 : 0;
        int start = Cursor;
        writeLength(body);
        Cursor = total;
        return Data.AsSpan(start, total - start);
    }

    /// <summary>
    /// Decompresses the data. Throws if the gzip stream is incomplete, or longer than <see cref="MAX_SIZE"/> when decompressed.
    /// </summary>
    public static NetworkPacket FromGzipStream(byte[] bytes)
    {
        // The last four bytes are the decompressed length. It has to be checked, because truncated streams are read without an error.
        uint length = bytes.Length < 18 ? uint.MaxValue : BitConverter.ToUInt32(bytes, bytes.Length - 4);
        const int BEST_RATIO = 1032;
        if (length / BEST_RATIO > bytes.Length) throw new InvalidDataException("The compressed data is incomplete or damaged.");
        if (length > MAX_SIZE) throw new InvalidDataException($"Compressed data of {length} bytes is too long.");
        var unpacked = new byte[length];
        using var gzip = new GZipStream(new MemoryStream(bytes), CompressionMode.Decompress);
        if (gzip.ReadAtLeast(unpacked, unpacked.Length, throwOnEndOfStream: false) < length || gzip.ReadByte() >= 0)
            throw new InvalidDataException("The compressed data is incomplete or damaged.");
        return new NetworkPacket(unpacked, unpacked.Length);
    }

    /// <param name="headerJson">Request headers as a JSON object of strings.</param>
    /// <param name="handler">Receives the status code and the packet, or 0 and null if there is no valid compressed data.</param>
    public static void LoadFromUri(string uri, string? headerJson, Action<float>? progress, Action<int, NetworkPacket?>? handler) =>
        Platform.WebGet(uri, headerJson, progress, (code, body) =>
        {
            NetworkPacket? packet = null;
            try
            {
                packet = FromGzipStream(body ?? throw new InvalidDataException("The response has no body."));
            }
            catch (Exception error)
            {
                Log.Error("", $"Failed to decompress packet. {error}");
            }
            handler?.Invoke(packet != null ? code : 0, packet);
        });

    /// <summary>Ensures a capacity in bytes. Buffers double up to 1 KiB, then grow in steps of 1 KiB.</summary>
    public void MakeRoom(int size)
    {
        int capacity = Data.Length;
        if (capacity >= size) return;
        if (capacity == 0) capacity = 128;
        while (capacity < Math.Min(size, 1024))
            capacity *= 2;
        if (capacity < size) capacity += (size - capacity + 1023) / 1024 * 1024;
        byte[] data = Data;
        Array.Resize(ref data, capacity);
        Data = data;
    }
}
