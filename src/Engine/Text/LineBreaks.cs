using System;
using static Text.BreakClass;

namespace Text;

/// <summary>
/// Finds possible line breaks with Unicode's line breaking algorithm (UAX 14, version 15.0), with the rules for numbers from its example 7.
/// </summary>
static class LineBreaks
{
    /// <param name="before">Receives for each character whether a new line may start with it.</param>
    public static void Find(ReadOnlySpan<char> text, Span<bool> before)
    {
        before.Clear();
        var passed = new Passed { last = BK, solid = BK };
        for (int i = 0, size; i < text.Length; i += size)
        {
            size = char.IsHighSurrogate(text[i]) && i + 1 < text.Length && char.IsLowSurrogate(text[i + 1]) ? 2 : 1;
            int codepoint = size == 2 ? char.ConvertToUtf32(text[i], text[i + 1]) : text[i];
            BreakClass real = UnicodeData.BreakOf(codepoint);
            // A fast path: there is no break between two letters of an alphabet or between two digits.
            if (real == passed.last && real is AL or NU && !passed.isJoiner) continue;
            // Combining marks belong to the character before them.
            // They count as letters at the start of the text, and after a space or line break.
            bool isMark = real is CM or ZWJ, joins = isMark && i > 0 && !(passed.last is BK or CR or LF or NL or SP or ZW);
            BreakClass next = isMark && !joins ? AL : real;
            if (i > 0 && !joins) before[i] = passed.MayBreak(next, codepoint, text[(i + size)..]);
            passed.isJoiner = real == ZWJ;
            if (!joins) passed.Add(next, codepoint);
        }
    }

    /// <summary>What was read last: no number, the digits and separators of a number, or the closing bracket after them.</summary>
    enum Number : byte { None, Digits, Closed }

    /// <summary>What the rules need to know about the text before the current character.</summary>
    struct Passed
    {
        /// <summary>
        /// Line break classes of the previous character (last) and of the previous character that isn't a space (solid).
        /// Here, a character includes its combining marks.
        /// </summary>
        public BreakClass last, solid;
        public bool isJoiner;
        bool _isHebrewHyphen;
        int _codepoint, _flags;
        Number _number;

        public void Add(BreakClass next, int codepoint)
        {
            _flags = next == RI ? _flags + 1 : 0;
            _isHebrewHyphen = next is HY or BA && last == HL;
            _number = next switch
            {
                NU => Number.Digits,
                SY or IS when _number == Number.Digits => Number.Digits,
                CL or CP when _number == Number.Digits => Number.Closed,
                _ => Number.None,
            };
            if (next != SP) solid = next;
            last = next;
            _codepoint = codepoint;
        }

        /// <param name="rest">The text after the next character.</param>
        public readonly bool MayBreak(BreakClass next, int codepoint, ReadOnlySpan<char> rest)
        {
            if (last == CR && next == LF) return false;
            if (last is BK or CR or LF or NL) return true;
            if (next is BK or CR or LF or NL or SP or ZW) return false;
            if (solid == ZW) return true;
            if (isJoiner || next == WJ || last == WJ || last == GL) return false;
            if (next == GL && !(last is SP or BA or HY)) return false;
            if (next == EX || next is CL or CP or IS or SY && last != NU) return false;
            // These rules also apply if there are spaces between the previous character and the next one.
            if (solid == OP || solid == QU && next == OP || solid is CL or CP && next == NS || solid == B2 && next == B2) return false;
            if (last == SP) return true;
            if (next == QU || last == QU) return false;
            if (next == CB || last == CB) return true;
            if (next is BA or HY or NS or IN || last == BB || _isHebrewHyphen || last == SY && next == HL) return false;
            bool wasLetter = last is AL or HL, isLetter = next is AL or HL;
            if (wasLetter && next == NU || last == NU && isLetter) return false;
            if (last == PR && next is ID or EB or EM || last is ID or EB or EM && next == PO) return false;
            if (last is PR or PO && isLetter || wasLetter && next is PR or PO) return false;
            if (IsInNumber(next, rest)) return false;
            bool wasSyllable = last is JL or JV or JT or H2 or H3, isSyllable = next is JL or JV or JT or H2 or H3;
            if (last == JL && next is JL or JV or H2 or H3 || last is JV or H2 && next is JV or JT || last is JT or H3 && next == JT)
                return false;
            if (wasSyllable && next == PO || last == PR && isSyllable) return false;
            if (wasLetter && isLetter || last == IS && isLetter) return false;
            if ((wasLetter || last == NU) && next == OP && !UnicodeData.IsWide(codepoint)) return false;
            if (last == CP && !UnicodeData.IsWide(_codepoint) && (isLetter || next == NU)) return false;
            if (last == RI && next == RI) return _flags % 2 == 0;
            return !(next == EM && (last == EB || UnicodeData.IsReservedPictograph(_codepoint)));
        }

        /// <summary>
        /// Whether the next character belongs to the same number as the previous one. Signs, brackets and separators can be part of it.
        /// </summary>
        readonly bool IsInNumber(BreakClass next, ReadOnlySpan<char> rest)
        {
            if (last is PR or PO && (next == NU || next is OP or HY && rest.Length > 0 && UnicodeData.BreakOf(rest[0]) == NU)) return true;
            if (last is OP or HY && next == NU) return true;
            return _number == Number.Digits && next is NU or SY or IS or CL or CP or PO or PR
                || _number == Number.Closed && next is PO or PR;
        }
    }
}
