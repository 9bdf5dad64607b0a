using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Reads packed tables of game configuration onto the Lua stack: one row table for each row, under the value of its first column.
/// <code>
/// "nqblt"  columns:varint  { kind:byte  name }  rows:varint  { cells in column order }
/// STR      length:varint, UTF-8 bytes (names too)
/// INT      varint
/// FLOAT    varint, thousandths
/// varint   7 bits a byte, lowest first, high bit = another byte follows
/// </code>
/// </summary>
public static class BinaryLuaTable
{
    public enum Token : byte { STR, INT, FLOAT }

    public const double PRECISION = 1000;
    public const double INV_PRECISION = 0.001;

    public static ReadOnlySpan<byte> MAGIC_NUMBERS => "nqblt"u8;

    public static bool Is(ReadOnlySpan<byte> bytes) => bytes.StartsWith(MAGIC_NUMBERS);

    /// <summary>0 with the table pushed, or -1 with a text that says what is corrupted.</summary>
    public static int Load(nint L, byte[]? bytes, string chunkName)
    {
        int height = lua_gettop(L);
        if (bytes != null && TryLoad(L, bytes, height)) return 0;
        lua_settop(L, height);
        Stack.PushStr(L, "corrupted binary lua table! " + chunkName);
        return -1;
    }

    static bool TryLoad(nint L, ReadOnlySpan<byte> data, int height)
    {
        if (!Is(data)) return false;
        data = data[MAGIC_NUMBERS.Length..];

        // Counts are checked against the bytes that are left, so a damaged file can't ask for more memory than its size warrants.
        if (!TryRead(ref data, out long columnCount) || (int)columnCount <= 0 || (int)columnCount > data.Length / 2) return false;
        int columns = (int)columnCount;
        if (lua_checkstack(L, columns + 8) == 0) return false;
        Span<byte> kinds = columns <= 256 ? stackalloc byte[columns] : new byte[columns];
        for (int i = 0; i < columns; i++)
        {
            if (data.IsEmpty) return false;
            kinds[i] = data[0];
            data = data[1..];
            if (!TryPushStr(L, ref data)) return false;
        }

        if (!TryRead(ref data, out long rowCount)) return false;
        int rows = Math.Max((int)rowCount, 0);
        if ((long)rows * columns > data.Length) return false;
        lua_createtable(L, rows, 0);
        int table = height + columns + 1;
        for (int row = 0; row < rows; row++)
            if (!TryLoadRow(L, ref data, kinds, height, table)) return false;

        lua_insert(L, height + 1);
        lua_settop(L, height + 1);
        return true;
    }

    static bool TryLoadRow(nint L, ref ReadOnlySpan<byte> data, scoped ReadOnlySpan<byte> kinds, int height, int table)
    {
        int key = table + 1, row = table + 2;
        lua_pushnil(L);
        lua_createtable(L, 0, kinds.Length);
        for (int i = 0; i < kinds.Length; i++)
        {
            lua_pushvalue(L, height + 1 + i);
            if (!TryPushCell(L, ref data, (Token)kinds[i])) return false;
            if (i == 0)
            {
                lua_pushvalue(L, -1);
                lua_replace(L, key);
            }
            lua_rawset(L, row);
        }
        lua_rawset(L, table);
        return true;
    }

    static bool TryPushCell(nint L, ref ReadOnlySpan<byte> data, Token kind)
    {
        if (kind == Token.STR) return TryPushStr(L, ref data);
        if (kind > Token.FLOAT || !TryRead(ref data, out long value)) return false;
        if (kind == Token.INT) lua_pushinteger(L, value);
        else lua_pushnumber(L, value * INV_PRECISION);
        return true;
    }

    static bool TryPushStr(nint L, ref ReadOnlySpan<byte> data)
    {
        if (!TryRead(ref data, out long count)) return false;
        uint length = (uint)count;
        if (length > data.Length) return false;
        Stack.PushBytes(L, data[..(int)length]);
        data = data[(int)length..];
        return true;
    }

    static bool TryRead(ref ReadOnlySpan<byte> data, out long value)
    {
        value = 0;
        for (int i = 0; i < data.Length; i++)
        {
            value |= (long)(data[i] & 0x7F) << 7 * i;
            if (data[i] >= 0x80) continue;
            data = data[(i + 1)..];
            return true;
        }
        return false;
    }
}
