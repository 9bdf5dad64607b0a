using System;
using System.IO;
using System.IO.Compression;
using Engine;
using Norq.Utils;

namespace Norq.Networking;

/// <summary>
/// One message of the game server, read and written field by field at a cursor; also a reader of compressed data files.
/// Pooled: it belongs to whoever got it until it is sent or released, and never to two.
/// </summary>
public sealed partial class NetworkPacket
{
    /// <summary>Whatever a server sends beyond it is a mistake or an attack.</summary>
    internal const int MAX_SIZE = 64 << 20;
    /// <summary>Room in front of a sender's body, where its length goes.</summary>
    internal const int HEADER_SIZE = 6;
    /// <summary>A longer buffer isn't kept for later messages.</summary>
    const int MAX_KEPT_SIZE = 64 << 10;

    enum Owner { Caller, Connection, Pool }

    Owner _owner;
    bool _isSender;
    /// <summary>What was received or written ends here; an older message's bytes may follow.</summary>
    int _end;

    public NetworkPacket() => Data = new byte[128];

    /// <summary>Takes the bytes as they are, without a copy.</summary>
    public NetworkPacket(byte[] bytes, int size)
    {
        Data = bytes;
        Size = _end = size;
    }

    public byte[] Data { get; set; }
    public int Cursor { get; set; }
    /// <summary>The length of a received body.</summary>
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
                packet == null ? "No packet to release." : "A packet was released that is not the caller's any more.");
            return;
        }
        packet.Free();
    }

    /// <summary>For its present owner.</summary>
    internal void Free()
    {
        _owner = Owner.Pool;
        if (Data.Length > MAX_KEPT_SIZE) Data = [];
        ObjectPool.Instance.Release(this);
    }

    /// <summary>Hands a written message over to a connection; false, with a warning, when it isn't one or not the caller's.</summary>
    internal static bool TakeForSending(NetworkPacket? packet)
    {
        string? fault = packet switch
        {
            null => "No packet to send.",
            { _owner: not Owner.Caller } => "A packet was sent that is not the caller's any more.",
            { _isSender: false } or { Cursor: < HEADER_SIZE } => "A packet was sent that holds no message.",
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

    /// <summary>Everything was written: ready to be read from its start.</summary>
    internal void FinishReceiving()
    {
        Size = Cursor;
        Cursor = 0;
    }

    /// <summary>Writes the body's length in front of it and returns both.</summary>
    internal ReadOnlySpan<byte> Frame()
    {
        int total = Cursor, body = total - HEADER_SIZE;
        bool isShort = body < LONG;
        Cursor = isShort ? HEADER_SIZE - 2 : 0;
        int start = Cursor;
        writeLength(body);
        Cursor = total;
        return Data.AsSpan(start, total - start);
    }

    /// <summary>Fails when the bytes are no whole gzip stream, or one that becomes too long.</summary>
    public static NetworkPacket FromGzipStream(byte[] bytes)
    {
        // A whole stream ends with its length, a cut one without an error.
        uint length = bytes.Length < 18 ? uint.MaxValue : BitConverter.ToUInt32(bytes, bytes.Length - 4);
        const int BEST_RATIO = 1032;
        if (length / BEST_RATIO > bytes.Length) throw new InvalidDataException("The compressed data is not whole.");
        if (length > MAX_SIZE) throw new InvalidDataException($"Compressed data of {length} bytes is too long.");
        var unpacked = new byte[length];
        using var gzip = new GZipStream(new MemoryStream(bytes), CompressionMode.Decompress);
        if (gzip.ReadAtLeast(unpacked, unpacked.Length, throwOnEndOfStream: false) < length || gzip.ReadByte() >= 0)
            throw new InvalidDataException("The compressed data is not whole.");
        return new NetworkPacket(unpacked, unpacked.Length);
    }

    /// <param name="headerJson">See <see cref="Platform.WebGet"/>.</param>
    /// <param name="handler">Gets the answer's code and the packet; 0 and none when the answer isn't compressed data.</param>
    public static void LoadFromUri(string uri, string? headerJson, Action<float>? progress, Action<int, NetworkPacket?>? handler) =>
        Platform.WebGet(uri, headerJson, progress, (code, body) =>
        {
            NetworkPacket? packet = null;
            try
            {
                packet = FromGzipStream(body ?? throw new InvalidDataException("There is no body."));
            }
            catch (Exception error)
            {
                Log.Error("", $"Failed to decompress packet. {error}");
            }
            handler?.Invoke(packet != null ? code : 0, packet);
        });

    /// <summary>Doubles up to 1 KiB, then grows by whole KiB.</summary>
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
