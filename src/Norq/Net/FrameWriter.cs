using System;
using System.Collections.Generic;

namespace Norq.Networking;

/// <summary>
/// Packets in the order of sending, as one enciphered stream.
/// Small ones share a block, so that they cost one call of the cipher and of the socket.
/// </summary>
public sealed class FrameWriter
{
    readonly Queue<NetworkPacket> _queue = new();
    /// <summary>None before there is something to do, and after the end.</summary>
    byte[] _block = [];
    int _start, _end;
    /// <summary>How much of the first packet's frame is in blocks already.</summary>
    int _copied;

    public bool IsEmpty => _start == _end && _queue.Count == 0;

    /// <summary>The packet is the writer's from now on; one that can't be sent is left where it is, with a warning.</summary>
    public void Add(NetworkPacket? packet)
    {
        if (NetworkPacket.TakeForSending(packet)) _queue.Enqueue(packet!);
    }

    /// <summary>What is to be sent next; empty when nothing is left.</summary>
    public ReadOnlyMemory<byte> Next(NetworkEncoder encoder)
    {
        if (_start == _end)
        {
            _start = _end = 0;
            if (_block.Length == 0) _block = new byte[64 << 10];
            while (_end < _block.Length && _queue.TryPeek(out NetworkPacket? packet))
            {
                ReadOnlySpan<byte> left = packet.Frame()[_copied..];
                int count = Math.Min(left.Length, _block.Length - _end);
                left[..count].CopyTo(_block.AsSpan(_end));
                _end += count;
                _copied += count;
                if (count < left.Length) break;
                _copied = 0;
                _queue.Dequeue().Free();
            }
            encoder.Encode(_block.AsSpan(0, _end));
        }
        return _block.AsMemory(_start, _end - _start);
    }

    public void Sent(int count) => _start += count;

    /// <summary>Nothing of what was added is sent any more.</summary>
    public void Clear()
    {
        while (_queue.TryDequeue(out NetworkPacket? packet))
            packet.Free();
        _block = [];
        _start = _end = _copied = 0;
    }
}
