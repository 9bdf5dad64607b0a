using System;
using System.Collections.Generic;
using System.IO;

namespace Text;

/// <summary>
/// Character classes of the bidirectional algorithm (UAX 9).
/// Unicode.bin contains their numbers, so tools/unicode-tables.cs must list them in the same order.
/// </summary>
enum BidiClass : byte { L, R, AL, EN, ES, ET, AN, CS, B, S, WS, ON, BN, NSM, LRE, LRO, RLE, RLO, PDF, LRI, RLI, FSI, PDI }

/// <summary>
/// Character classes of the line breaking algorithm (UAX 14).
/// Unicode.bin contains their numbers, so tools/unicode-tables.cs must list them in the same order.
/// </summary>
enum BreakClass : byte
{
    AL, BK, CR, LF, NL, SP, ZW, ZWJ, CM, WJ, GL, BA, HY, EX, CL, CP, IS, SY, NU, OP, QU, NS,
    B2, CB, BB, HL, IN, ID, EB, EM, PR, PO, JL, JV, JT, H2, H3, RI,
}

/// <summary>Properties of Unicode's characters, from a table that tools/unicode-tables.cs creates.</summary>
static class UnicodeData
{
    const int PLANE = 0x10000, WIDE = 1 << 11, RESERVED_PICTOGRAPH = 1 << 12;

    static readonly ushort[] s_firstPlane = new ushort[PLANE];
    /// <summary>
    /// For characters beyond the basic multilingual plane: the first code point of each range with the same properties.
    /// <see cref="s_values"/> contains the properties of these ranges.
    /// </summary>
    static readonly List<int> s_starts = [];
    static readonly List<ushort> s_values = [];
    /// <summary>
    /// Maps each bracket to the code of its counterpart. The code is negated for closing brackets, to distinguish them from opening ones.
    /// </summary>
    static readonly Dictionary<char, int> s_brackets = [];

    static UnicodeData()
    {
        using var file = new BinaryReader(typeof(UnicodeData).Assembly.GetManifestResourceStream("Unicode.bin")!);
        for (int i = 0; i < 0x110000;)
        {
            int end = i + file.Read7BitEncodedInt();
            ushort value = file.ReadUInt16();
            if (i < PLANE) s_firstPlane.AsSpan(i, Math.Min(end, PLANE) - i).Fill(value);
            if (end > PLANE)
            {
                s_starts.Add(Math.Max(i, PLANE));
                s_values.Add(value);
            }
            i = end;
        }
        for (int count = file.ReadUInt16(); count > 0; count--)
        {
            char open = (char)file.ReadUInt16(), close = (char)file.ReadUInt16();
            s_brackets[open] = close;
            s_brackets[close] = -open;
        }
    }

    public static BidiClass BidiOf(int codepoint) => (BidiClass)(ValueOf(codepoint) & 31);
    public static BreakClass BreakOf(int codepoint) => (BreakClass)(ValueOf(codepoint) >> 5 & 63);

    /// <summary>
    /// Whether a character's East Asian width is wide, fullwidth or halfwidth. Lines may break between a letter and a bracket of this kind.
    /// </summary>
    public static bool IsWide(int codepoint) => (ValueOf(codepoint) & WIDE) != 0;
    /// <summary>Whether a code point is reserved for a pictograph that isn't defined yet.</summary>
    public static bool IsReservedPictograph(int codepoint) => (ValueOf(codepoint) & RESERVED_PICTOGRAPH) != 0;

    /// <summary>Whether a character is an opening bracket, and which closing one belongs to it.</summary>
    public static bool IsOpening(char c, out char closing)
    {
        bool isKnown = s_brackets.TryGetValue(c, out int other) && other > 0;
        closing = Plain((char)Math.Max(other, 0));
        return isKnown;
    }

    public static bool IsClosing(char c) => s_brackets.TryGetValue(c, out int other) && other < 0;

    /// <summary>
    /// Unicode contains the same angle brackets twice.
    /// Replaces one version by the other, so that brackets of different versions can form a pair.
    /// </summary>
    public static char Plain(char c) => c switch { '\u2329' => '\u3008', '\u232A' => '\u3009', _ => c };

    static ushort ValueOf(int codepoint)
    {
        if (codepoint < PLANE) return s_firstPlane[codepoint];
        int at = s_starts.BinarySearch(codepoint);
        return s_values[at < 0 ? ~at - 1 : at];
    }
}
