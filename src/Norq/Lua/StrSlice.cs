/*
 * Keeps text as raw bytes, so that it can be pushed back to Lua without creating a C# string.
 */
using System;
using System.Text;

namespace Norq.Lua;

/// <summary>A range of UTF-8 bytes that is decoded only on demand.</summary>
public readonly struct StrSlice
{
    public readonly byte[]? bytes;
    public readonly int offset;
    public readonly int len;

    public StrSlice(byte[]? bytes, int offset, int len)
    {
        // The sum is a long, because an int could overflow and pass the check. A null array allows
        // only 0, 0.
        if (offset < 0 || len < 0 || (long)offset + len > (bytes?.Length ?? 0)) throw new IndexOutOfRangeException();
        this.bytes = bytes;
        this.offset = offset;
        this.len = len;
    }

    public string GetStr() => len == 0 ? "" : Encoding.UTF8.GetString(bytes!, offset, len);
}
