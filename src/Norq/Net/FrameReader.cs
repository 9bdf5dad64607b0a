using System;
using System.IO;

namespace Norq.Networking;

/// <summary>
/// Cuts a deciphered stream into packets. A frame is the body's length in 16 bits, or 0xFFFF and the length in 32, then the body.
/// A packet grows with what has arrived, not with what a length promises.
/// </summary>
public sealed class FrameReader
{
    const int ROOM_AT_ONCE = 64 << 10;

    NetworkPacket? _packet;
    uint _length;
    int _lengthBytes = 2;
    bool _isLong;

    /// <summary>A frame has begun and not ended.</summary>
    public bool IsInside => _packet != null || _isLong || _lengthBytes < 2;

    /// <summary>The next whole packet, which is the caller's, while there is one; takes what it reads off the data.</summary>
    public bool TryRead(ref ReadOnlySpan<byte> data, out NetworkPacket? packet)
    {
        packet = null;
        if (_packet == null)
        {
            if (!TryReadLength(ref data)) return false;
            _packet = NetworkPacket.AllocReceiver();
        }
        int left = (int)_length - _packet.Cursor, count = Math.Min(left, data.Length);
        if (_packet.Cursor + count > _packet.Data.Length)
            _packet.MakeRoom((int)Math.Min(_length, Math.Max(ROOM_AT_ONCE, 2L * _packet.Cursor + count)));
        _packet.WriteBytes(data[..count]);
        data = data[count..];
        if (count < left) return false;

        packet = _packet;
        packet.FinishReceiving();
        Expect();
        return true;
    }

    bool TryReadLength(ref ReadOnlySpan<byte> data)
    {
        while (_lengthBytes > 0)
        {
            if (data.IsEmpty) return false;
            _length = _length << 8 | data[0];
            data = data[1..];
            if (--_lengthBytes == 0 && _length == NetworkPacket.LONG && !_isLong)
            {
                _isLong = true;
                _length = 0;
                _lengthBytes = 4;
            }
        }
        return _length <= NetworkPacket.MAX_SIZE ? true : throw new InvalidDataException($"A message of {_length} bytes is too long.");
    }

    void Expect()
    {
        _packet = null;
        _length = 0;
        _lengthBytes = 2;
        _isLong = false;
    }

    /// <summary>Forgets a frame that has begun.</summary>
    public void Clear()
    {
        _packet?.Free();
        Expect();
    }
}
