using System;
using System.IO;
using static Norq.Lua.BinaryLuaTable;

namespace Norq.Lua;

/// <summary>Writes tables in the format of <see cref="BinaryLuaTable"/>. Cells are added row by row, in the order of the columns.</summary>
public sealed class BinaryLuaTableWriter(params (string name, Token kind)[] columns)
{
    readonly MemoryStream _cells = new();
    int _count;

    /// <summary>The type of the next cell.</summary>
    public Token Kind => columns[_count % columns.Length].kind;

    public void AddStr(string value)
    {
        Next(Token.STR);
        new BinaryWriter(_cells).Write(value);
    }

    public void AddInt(long value)
    {
        // The tables never contain negative numbers.
        ArgumentOutOfRangeException.ThrowIfNegative(value);
        Next(Token.INT);
        new BinaryWriter(_cells).Write7BitEncodedInt64(value);
    }

    /// <summary>Adds a positive number or 0. Throws if it has more than three decimals, because the format can't store them.</summary>
    public void AddFloat(decimal value)
    {
        decimal thousandths = value * (decimal)PRECISION;
        if (value < 0 || thousandths != decimal.Truncate(thousandths))
            throw new ArgumentOutOfRangeException(nameof(value), value, "Must not be negative or have more than three decimals.");
        Next(Token.FLOAT);
        new BinaryWriter(_cells).Write7BitEncodedInt64((long)thousandths);
    }

    public byte[] ToArray()
    {
        if (_count % columns.Length != 0) throw new InvalidOperationException("The last row is not complete.");
        var table = new MemoryStream();
        var writer = new BinaryWriter(table);
        writer.Write(MAGIC_NUMBERS);
        writer.Write7BitEncodedInt(columns.Length);
        foreach ((string name, Token kind) in columns)
        {
            writer.Write((byte)kind);
            writer.Write(name);
        }
        writer.Write7BitEncodedInt(_count / columns.Length);
        _cells.WriteTo(table);
        return table.ToArray();
    }

    void Next(Token kind)
    {
        if (kind != Kind) throw new InvalidOperationException($"The next cell is {Kind}, not {kind}.");
        _count++;
    }
}
