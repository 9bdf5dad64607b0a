/*
 * Tests the scripted network connection and its packets, both over a real local socket and in
 * memory. One test sends a packet with every kind of field to an echo server and reads it back in
 * the handler, polling a Lua global for the outcome. Another unpacks gzip data given as a Lua
 * table and as a string, and the theory rows check packet layout and argument errors. Fields carry
 * no names in the scripts, so reads must follow the order and kinds of the writes.
 */
using System.Diagnostics;
using System.IO;
using System.IO.Compression;
using System.Threading;
using Norq.DevServers;
using Norq.Lua;
using Norq.Networking;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

public class NetworkApiTests
{
    /// <summary>
    /// Values are chosen at the edges of their types: 300 wraps to 44 in one byte, and 2^53 + 1
    /// would lose its last digit if it passed through a double. The string with bytes 255 and 0
    /// shows that text travels as raw bytes.
    /// </summary>
    [Fact]
    public void A_script_exchanges_every_kind_of_field_with_a_server()
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // Disposed before the test context, since using variables are released in reverse order.
        using var server = new EchoServer();
        // With two dollar signs only doubled braces insert C# values, so single braces remain Lua
        // tables, and the raw string leaves '\xff\0a' for Lua to decode. The handlers are assigned
        // before Connect so that no event comes too early for them. Results pass through tostring
        // because table.concat refuses booleans.
        test.Eval($$"""
            local N = Norq.Networking
            result = 'nothing'
            connection = N.NetworkSystem()
            function connection.OnSocketError(code) result = 'error ' .. code end
            function connection.OnConnectSuccess()
                local p = N.NetworkPacket.AllocSender()
                p:writeBoolean(true) p:writeUint8(300) p:writeInt8(-1) p:writeUint16(65535) p:writeInt16(-2)
                p:writeUint32(-1) p:writeInt32(-7.9) p:writeUint64(math.mininteger) p:writeInt64(1 << 53 | 1)
                p:writeFloat(0.1) p:writeDouble(0.1)
                p:writeString('\xff\0a') p:writeString(12) p:writeString('')
                connection:Send(p)
            end
            function connection.OnReceivePacket(p)
                local read = {
                    p:readBoolean(), p:readUint8(), p:readInt8(), p:readUint16(), p:readInt16(),
                    p:readUint32(), p:readInt32(), p:readUint64() == math.mininteger, p:readInt64(),
                    ('%.9f'):format(p:readFloat()), p:readDouble(),
                    p:readString() == '\xff\0a', p:readString(), p:readString(),
                }
                for i = 1, #read do read[i] = tostring(read[i]) end
                result = table.concat(read, ' ') .. tostring(p:isReachEnd()) .. tostring(pcall(p.readUint8, p))
                N.NetworkPacket.Release(p)
                connection:Disconnect()
            end
            connection:Connect('127.0.0.1', {{server.Port}})
            return ''
            """);
        long started = Stopwatch.GetTimestamp();
        // Ends as soon as a handler changes result, which a socket error does too, so a failure
        // shows its code in the assertion. After ten seconds the text is still 'nothing' and the
        // assertion fails instead of the test hanging.
        while (test.Eval("return result") == "nothing" && Stopwatch.GetElapsedTime(started).TotalSeconds < 10)
        {
            // Connections are advanced between two Eval calls, on the thread that also runs the
            // scripts.
            NetworkSystem.AdvanceAll(0);
            // Gives the server time to answer without a busy loop.
            Thread.Sleep(1);
        }
        // The tail "12 truefalse" is the text 12, a space, the empty string, then true for the
        // reached end and false for the failed read beyond it.
        Assert.StartsWith(
            "true 44 -1 65535 -2 4294967295 -7 true 9007199254740993 0.100000001 0.1 true 12 truefalse",
            test.Eval("return result"));
    }

    /// <summary>
    /// The payload is a string field as packets store it: a two-byte length with the high byte
    /// first, 0 and 2, followed by the bytes of "hi".
    /// </summary>
    [Fact]
    public void Compressed_data_can_be_a_string_or_a_table()
    {
        var packed = new MemoryStream();
        // The block closes the gzip stream before the bytes are taken, because its last data is
        // written only on disposal. ToArray still works on the memory stream after that.
        using (var gzip = new GZipStream(packed, CompressionLevel.Fastest))
            gzip.Write([0, 2, 104, 105]);
        // Comma-separated decimal bytes can be placed directly between the braces of a Lua table.
        string numbers = string.Join(", ", packed.ToArray());
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // The parentheses around each pcall keep its first value and drop the error message. Both
        // nil and 'hi', which is not gzip data, must give false.
        Assert.Equal("hi hi false false", test.Eval($$"""
            local unzip, bytes = Norq.Networking.NetworkPacket.FromGzipStream, { {{numbers}} }
            local fromTable, fromString = unzip(bytes), unzip(string.char(table.unpack(bytes)))
            return ('%s %s %s %s'):format(fromTable:readString(), fromString:readString(), (pcall(unzip, nil)), (pcall(unzip, 'hi')))
            """));
    }

    /// <summary>
    /// After ResetCursor, six bytes come ahead of the first written field, so the loop skips them
    /// before reading 44. The text "12" is then read as two 16-bit numbers: its length 2, and 49 *
    /// 256 + 50 = 12594 for its characters. IsReachable is only compared with nil, so the row does
    /// not depend on the machine's network. Release(nil) returns nothing as the last call, so that
    /// row expects two texts.
    /// </summary>
    [Theory]
    [InlineData("""
        local P = N.NetworkPacket
        local p = P.AllocSender()
        p:writeUint8(300)
        p:writeInt8(-1)
        p:writeUint32(-1)
        p:writeString(12)
        p:writeString('\xff\0a')
        p:ResetCursor()
        for i = 1, 6 do p:readUint8() end
        return p:readUint8(), p:readInt8(), p:readUint32(), p:readUint16(), p:readUint16(),
            p:readString() == '\xff\0a', E(p.writeInt64, p, 1.5):find('no integer representation') ~= nil
        """, "44 | -1 | 4294967295 | 2 | 12594 | true | true")]
    [InlineData("""
        local c, f = N.NetworkSystem(), function() end
        c.OnSocketError = f
        local u = c.OnSocketError
        c.OnSocketError = nil
        return type(u), c.OnSocketError, E(N.NetworkSystem, 1), E(c.Connect, c, '127.0.0.1')
        """,
        "userdata | nil | failed to match arguments of constructor NetworkSystem | "
        + "failed to match arguments of method NetworkSystem::Connect")]
    [InlineData("""
        local c = N.NetworkSystem()
        return E(c.Connect, c, 'host.example', 1) ~= false, c:IsReachable() ~= nil, N.NetworkPacket.Release(nil)
        """, "true | true")]
    public void Scripts_get_the_expected_results(string script, string results) =>
        Assert.Equal(results, ScriptLines.Values("local N = Norq.Networking", script));
}
