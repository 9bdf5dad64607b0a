using System;
using System.Collections.Generic;

namespace Norq.Networking;

/// <summary>
/// Turns packets into one encrypted stream. Small packets are combined into blocks, which saves calls for encryption and sending.
/// </summary>
public sealed class FrameWriter
{
    readonly Queue<NetworkPacket> _queue = new();
    /// <summary>Empty before the first call of <see cref="Next"/>, and after <see cref="Clear"/>.</summary>
    byte[] _block = [];
    int _start, _end;
    /// <summary>How many bytes of the first packet in the queue were already copied to a block.</summary>
    int _copied;

    public bool IsEmpty => _start == _end && _queue.Count == 0;

    /// <summary>Queues a packet for sending, and takes ownership of it. If the packet is invalid, only logs a warning.</summary>
    public void Add(NetworkPacket? packet)
    {
        if (NetworkPacket.TakeForSending(packet)) _queue.Enqueue(packet!);
    }

    /// <summary>The encrypted data to send next; empty if nothing is left.</summary>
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

    /// <summary>Discards everything that hasn't been sent.</summary>
    public void Clear()
    {
        while (_queue.TryDequeue(out NetworkPacket? packet))
            packet.Free();
        _block = [];
        _start = _end = _copied = 0;
    }
}
