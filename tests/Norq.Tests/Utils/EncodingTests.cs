/*
 * Pins the exact results of the hash, checksum and cipher helpers, so that a change of seed,
 * character width or output format fails here. The hash and CRC tests compare single calls with
 * fixed values. The cipher and Adler tests also cover ranges within an array and bounds that
 * throw, and Alder32 is run as an object that works through its input in steps.
 */
using System;
using System.Linq;
using Norq.Utils.Encoding;
using Xunit;
using Encodings = System.Text.Encoding;

namespace Norq.Tests;

public class EncodingTests
{
    /// <summary>
    /// "中" is a single step with 0x4E2D. Hashing its three UTF-8 bytes would give a different
    /// value.
    /// </summary>
    [Theory]
    [InlineData("", 0xCBF29CE484222325)]
    [InlineData("a", 0xAF63DC4C8601EC8C)]
    [InlineData("中", 0xAFADA04C867F4498)]
    [InlineData("Scripts/Setup", 0x59A35F071127CF39)]
    public void Names_are_hashed_by_16_bit_characters(string name, ulong hash) => Assert.Equal(hash, Fnv1a64.GetHashValue(name));

    [Theory]
    [InlineData("", 0xFFFFFFFF)]
    [InlineData("abc", 0x359A672F)]
    public void Crc_starts_at_0(string text, uint value) => Assert.Equal(value, Crc32.Calculate(text));

    [Fact]
    public void Md5_is_in_upper_case() => Assert.Equal("D41D8CD98F00B204E9800998ECF8427E", MD5.Calculate(""));

    [Fact]
    public void The_cipher_restarts_at_every_call()
    {
        byte[] key = Encodings.ASCII.GetBytes("Key"), text = Encodings.ASCII.GetBytes("Plaintext");
        Rc4.Encode(text, key);
        Assert.Equal("BBF316E8D940AF0AD3", Convert.ToHexString(text));
        Rc4.Encode(text, key);
        Assert.Equal("Plaintext", Encodings.ASCII.GetString(text));

        byte[] halves = Encodings.ASCII.GetBytes("abcd");
        Rc4.Encode(halves, 0, 2, key);
        Rc4.Encode(halves, 2, 2, key);
        // Both calls start with the key stream bytes EB 9F, so "ab" becomes 8A FD and "cd" becomes
        // 88 FB. A continued stream would change the second half.
        Assert.Equal("8AFD88FB", Convert.ToHexString(halves));

        Assert.Throws<IndexOutOfRangeException>(() => Rc4.Encode(halves, []));
        Assert.Throws<IndexOutOfRangeException>(() => Rc4.Encode(halves, 3, 2, key));
        Assert.Equal("8AFD88FB", Convert.ToHexString(halves));
    }

    [Fact]
    public void Adler_checksums_match_the_definition_for_any_length()
    {
        // The low half is 1 + 97 + 98 + 99 = 295, the high half 98 + 196 + 295 = 589, and 589 *
        // 65536 + 295 = 38600999.
        Assert.Equal(38600999, Alder32.Calculate(Encodings.ASCII.GetBytes("abc")));
        var bytes = new byte[6000];
        new Random(1).NextBytes(bytes);
        bytes.AsSpan(2000, 3000).Fill(255);
        foreach (int count in (int[])[0, 1, 31, 32, 33, 735, 736, 737, 5552, 5990])
        {
            uint a = 1, b = 0;
            foreach (byte value in bytes.Skip(7).Take(count))
                b = (b + (a = (a + value) % 65521)) % 65521;
            Assert.Equal((int)(b << 16 | a), Alder32.Calculate(bytes, 7, count));
        }
        Assert.Throws<IndexOutOfRangeException>(() => Alder32.Calculate(bytes, 5999, 2));
    }

    [Fact]
    public void Adler_checksums_are_calculated_in_steps()
    {
        var steps = new Alder32(Enumerable.Repeat((byte)255, 70000).ToArray());
        var results = Enumerable.Range(0, 3).Select(_ => (steps.MoveNext(), steps.Current, (uint)steps.Checksum)).ToArray();
        // MoveNext returns false for the step that reaches the end, yet that step still adds the
        // last 4464 bytes. The checksum is complete only then.
        Assert.Equal([(true, 32768, 0x7FC28772), (true, 65536, 0x77970EF2), (false, 70000, 0x2A286E81)], results);
        var empty = new Alder32([]);
        Assert.Equal((false, 1), (empty.MoveNext(), empty.Checksum));
    }
}
