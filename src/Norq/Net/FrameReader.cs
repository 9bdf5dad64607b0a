using System;
using System.IO;

namespace Norq.Networking;

/// <summary>
/// Splits a decrypted stream into packets. Each packet begins with the length of its body: 16 bits, or 0xFFFF and then 32 bits.
/// </summary>
public sealed class FrameReader
{
    const int INITIAL_CAPACITY = 64 << 10;

    NetworkPacket? _packet;
    uint _length;
    int _lengthBytes = 2;
    bool _isLong;

    /// <summary>Whether a packet has been received in part.</summary>
    public bool IsInside => _packet != null || _isLong || _lengthBytes < 2;

    /// <summary>
    /// Reads the next packet, which then belongs to the caller, and removes what it has read from the data.
    /// Returns false if the packet isn't complete yet.
    /// </summary>
    public bool TryRead(ref ReadOnlySpan<byte> data, out NetworkPacket? packet)
    {
        packet = null;
        if (_packet == null)
        {
            if (!TryReadLength(ref data)) return false;
            _packet = NetworkPacket.AllocReceiver();
        }
        int left = (int)_length - _packet.Cursor, count = Math.Min(left, data.Length);
        // The buffer grows with the received data, because the announced length may be wrong.
        if (_packet.Cursor + count > _packet.Data.Length)
            _packet.MakeRoom((int)Math.Min(_length, Math.Max(INITIAL_CAPACITY, 2L * _packet.Cursor + count)));
        _packet.WriteBytes(data[..count]);
        data = data[count..];
        if (count < left) return false;

        packet = _packet;
        packet.FinishReceiving();
        ExpectLength();
        return true;
    }

    bool TryReadLength(ref ReadOnlySpan<byte> data)
    {
        while (_lengthBytes > 0)
        {
            if (data.IsEmpty) return false;
            _length = _length << 8 | data[0];
            data = data[1..];
            if (--_lengthBytes == 0 && _length == NetworkPacket.LONG_MARK && !_isLong)
            {
                _isLong = true;
                _length = 0;
                _lengthBytes = 4;
            }
        }
        return _length <= NetworkPacket.MAX_SIZE ? true : throw new InvalidDataException($"A message of {_length} bytes is too long.");
    }

    void ExpectLength()
    {
        _packet = null;
        _length = 0;
        _lengthBytes = 2;
        _isLong = false;
    }

    /// <summary>Discards a packet that was received in part.</summary>
    public void Clear()
    {
        _packet?.Free();
        ExpectLength();
    }
}
