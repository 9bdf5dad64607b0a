/*
 * Feeds broken binary tables and scripts to the loaders and checks that a script gets an error it
 * can catch while the Lua state goes on working. One test uses small handmade tables; the other
 * damages valid files at random, 3000 times within a single state. At the end the intact table is
 * loaded in that same state.
 */
using System;
using System.Text;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

public class BinaryLuaTableTests
{
    static byte[] Rows()
    {
        BinaryLuaTableWriter writer = new(
            ("id", BinaryLuaTable.Token.INT), ("name", BinaryLuaTable.Token.STR), ("speed", BinaryLuaTable.Token.FLOAT));
        for (int i = 1; i <= 200; i++)
        {
            // Cells go in row by row, in the order of the columns. The id is also the key of its
            // row, so scripts can read t[200].
            writer.AddInt(i);
            writer.AddStr("row " + i);
            writer.AddFloat(1.5m * i);
        }
        return writer.ToArray();
    }

    [Theory]
    [InlineData(new byte[] { 1, 0, 1, (byte)'k', 3, 1, (byte)'a', 1, (byte)'b', 1, (byte)'a' }, "a,b")] // a later row replaces the earlier one
    [InlineData(new byte[] { 1, 9, 1, (byte)'k', 0 }, "")] // an unknown column type matters only when a cell is read
    [InlineData(new byte[] { 1, 9, 1, (byte)'k', 1, 1 }, "corrupted")]
    [InlineData(new byte[] { 0 }, "corrupted")]
    [InlineData(new byte[] { 1, 0, 1, (byte)'k', 0xFF, 0xFF, 0xFF, 0xFF, 7 }, "corrupted")] // 2^31-1 rows
    [InlineData(new byte[] { 0xFF, 0xFF, 0xFF, 0xFF, 7, 0, 0, 0 }, "corrupted")] // 2^31-1 columns
    [InlineData(new byte[] { 1, 0, 1, (byte)'k', 1, 0xFF, 0xFF, 0xFF, 0xFF, 0x0F }, "corrupted")] // a text of 4 GB
    public void Corrupted_tables_are_reported(byte[] body, string keys)
    {
        using TestContext test = new();
        test.Files["t"] = [.. BinaryLuaTable.MAGIC_NUMBERS, .. body];
        // Sorting is needed because pairs has no fixed order. An error without the expected text
        // gives nil, which matches no expected result.
        Assert.Equal(keys, test.Eval("""
            local ok, t = pcall(loadblt, "t")
            if not ok then return t:find("Failed to load binary lua table t", 1, true) and "corrupted" end
            local keys = {}
            for k in pairs(t) do keys[#keys + 1] = k end
            table.sort(keys)
            return table.concat(keys, ",")
            """));
    }

    [Fact]
    public void Damaged_files_leave_the_state_usable()
    {
        using TestContext test = new();
        const string SCRIPT = "local t = {} for i = 1, 3 do t[i] = string.format('%d', i) end return {n = 1, t = t}";
        byte[] rows = Rows(), script = Encoding.UTF8.GetBytes(SCRIPT);
        Random random = new(1);
        int loaded = 0;
        for (int i = 0; i < 3000; i++)
        {
            test.Files["rows"] = Damage(rows);
            test.Files["script"] = Damage(script);
            string[] answer = test.Eval("""
                local a, e = pcall(loadblt, "rows")
                local b, f = pcall(package.searchers[1], "script") -- only compiles it
                return (a and "ok" or e) .. "\0" .. (b and "ok" or f)
                """)!.Split('\0');
            // Damage may leave a file as it was or change nothing but a value, so loading can
            // succeed.
            if (answer[0] == "ok") loaded++;
            else Assert.Contains("Failed to load binary lua table rows", answer[0]);
            if (answer[1] != "ok") Assert.StartsWith("Norq.Lua.LuaException", answer[1]);
        }
        // Makes sure that both outcomes were tried: at least one table must load and at least 100
        // must fail.
        Assert.InRange(loaded, 1, 2900);
        test.Files["rows"] = rows;
        Assert.Equal("row 200300.0", test.Eval("local t = loadblt('rows') return #t == 200 and t[200].name .. t[200].speed"));

        byte[] Damage(byte[] file)
        {
            byte[] copy = random.Next(3) == 0 ? file[..random.Next(file.Length)] : (byte[])file.Clone();
            // Up to three bytes change, within the first 60, so that the column list at the start
            // is hit often. An empty file is skipped, as Next(0) gives 0 and the index would be
            // out of range.
            for (int i = random.Next(4); i > 0 && copy.Length > 0; i--) copy[random.Next(Math.Min(copy.Length, 60))] = (byte)random.Next(256);
            return copy;
        }
    }
}
