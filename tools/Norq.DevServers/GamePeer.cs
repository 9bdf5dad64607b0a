using System;
using System.Buffers.Binary;
using System.Net.Sockets;
using System.Threading.Tasks;
using Norq.Networking;

namespace Norq.DevServers;

/// <summary>A connected client, from the server's side.</summary>
public sealed class GamePeer(Socket socket) : IDisposable
{
    readonly FrameReader _reader = new();
    readonly FrameWriter _writer = new();
    readonly byte[] _received = new byte[64 << 10];
    int _start, _end;
    NetworkEncoder _encoder = new(0), _decoder = new(0);

    public void Dispose() => socket.Dispose();

    /// <summary>Sends the cipher's seed unencrypted. All later packets are encrypted, in both directions.</summary>
    public async Task SendSeed(uint seed)
    {
        socket.NoDelay = true;
        var bytes = new byte[4];
        BinaryPrimitives.WriteUInt32BigEndian(bytes, seed);
        await SendPlain(bytes).ConfigureAwait(false);
        _encoder = new NetworkEncoder(seed);
        _decoder = new NetworkEncoder(seed);
    }

    public async Task SendPlain(ReadOnlyMemory<byte> bytes)
    {
        while (!bytes.IsEmpty)
            bytes = bytes[await socket.SendAsync(bytes).ConfigureAwait(false)..];
    }

    /// <summary>Returns the next packet, which the caller must release, or null if the client has closed the connection.</summary>
    public async ValueTask<NetworkPacket?> Receive()
    {
        while (true)
        {
            if (TryReceive() is { } packet) return packet;
            int count = await socket.ReceiveAsync(_received).ConfigureAwait(false);
            if (count == 0) return null;
            _decoder.Encode(_received.AsSpan(0, count));
            _start = 0;
            _end = count;
        }
    }

    /// <summary>Returns the next packet if it was received already, or else null.</summary>
    public NetworkPacket? TryReceive()
    {
        ReadOnlySpan<byte> data = _received.AsSpan(_start, _end - _start);
        _reader.TryRead(ref data, out NetworkPacket? packet);
        _start = _end - data.Length;
        return packet;
    }

    /// <summary>Queues the packet until <see cref="Flush"/> is called.</summary>
    public void Send(NetworkPacket packet) => _writer.Add(packet);

    public async ValueTask Flush()
    {
        while (_writer.Next(_encoder) is { IsEmpty: false } block)
            _writer.Sent(await socket.SendAsync(block).ConfigureAwait(false));
    }
}
