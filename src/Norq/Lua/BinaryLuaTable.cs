using System;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Reads packed tables of game configuration. The resulting Lua table has one table per row, with the value of the first column as its key.
/// <code>
/// "nqblt"  columns:varint  { type:byte  name }  rows:varint  { cells in column order }
/// STR      length:varint, UTF-8 bytes (also for names)
/// INT      varint
/// FLOAT    varint, in thousandths
/// varint   7 bits per byte, lowest first, high bit = another byte follows
/// </code>
/// </summary>
public static class BinaryLuaTable
{
    public enum Token : byte { STR, INT, FLOAT }

    public const double PRECISION = 1000;
    public const double INV_PRECISION = 0.001;

    public static ReadOnlySpan<byte> MAGIC_NUMBERS => "nqblt"u8;

    public static bool Is(ReadOnlySpan<byte> bytes) => bytes.StartsWith(MAGIC_NUMBERS);

    /// <summary>Returns 0 and pushes the table, or returns -1 and pushes an error message with the chunk's name.</summary>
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

        // Counts are checked against the number of remaining bytes, so that a damaged file can't make us allocate huge tables.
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
