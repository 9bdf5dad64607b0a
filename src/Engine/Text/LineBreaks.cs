using System;
using static Text.BreakClass;

namespace Text;

/// <summary>Finds where a line of text may end, as Unicode's line breaking (UAX 14, version 15.0) says, with its rules for numbers from example 7.</summary>
static class LineBreaks
{
    /// <param name="before">For each character whether a new line may begin with it.</param>
    public static void Find(ReadOnlySpan<char> text, Span<bool> before)
    {
        before.Clear();
        // The character before, its class once marks are taken for what they stand on, and the last one that is no blank.
        BreakClass last = BK, solid = BK;
        bool isStart = true, isWide = false, isFreePicture = false, afterJoiner = false, followsBlank = false, followsHebrewHyphen = false;
        int flags = 0;
        Number number = Number.None;
        for (int i = 0; i < text.Length;)
        {
            int size = char.IsHighSurrogate(text[i]) && i + 1 < text.Length && char.IsLowSurrogate(text[i + 1]) ? 2 : 1;
            int codepoint = size == 2 ? char.ConvertToUtf32(text[i], text[i + 1]) : text[i];
            BreakClass next = UnicodeData.BreakOf(codepoint), real = next;
            // Marks belong to what stands before them; on their own they are letters.
            bool isMark = next is CM or ZWJ, joins = isMark && !isStart && !(last is BK or CR or LF or NL or SP or ZW);
            if (isMark && !joins) next = AL;

            if (!isStart && !joins && (afterJoiner || last != next || next != AL)) // letters are most of a text and never part
                before[i] = MayBreak(last, solid, next, real, followsBlank, afterJoiner, followsHebrewHyphen, number, isWide, isFreePicture, flags, codepoint, text, i + size);
            afterJoiner = real == ZWJ;
            i += size;
            if (joins) continue;
            flags = next == RI ? flags + 1 : 0;
            followsHebrewHyphen = next is HY or BA && last == HL;
            number = Follow(number, next);
            followsBlank = next == SP;
            if (next != SP) solid = next;
            (last, isStart) = (next, false);
            (isWide, isFreePicture) = (UnicodeData.IsWide(codepoint), UnicodeData.IsFreePicture(codepoint));
        }
    }

    /// <summary>How far a number has come: digits with their separators, then a closing bracket.</summary>
    enum Number : byte { None, Digits, Closed }

    static Number Follow(Number number, BreakClass next) => next switch
    {
        NU => Number.Digits,
        SY or IS when number == Number.Digits => Number.Digits,
        CL or CP when number == Number.Digits => Number.Closed,
        _ => Number.None,
    };

    /// <param name="real">The next class before marks became letters.</param>
    static bool MayBreak(BreakClass last, BreakClass solid, BreakClass next, BreakClass real, bool followsBlank, bool afterJoiner, bool followsHebrewHyphen, Number number,
        bool isWide, bool isFreePicture, int flags, int codepoint, ReadOnlySpan<char> text, int behind)
    {
        if (last == CR && next == LF) return false;
        if (last is BK or CR or LF or NL) return true;
        if (next is BK or CR or LF or NL or SP or ZW) return false;
        if (solid == ZW) return true;
        if (afterJoiner || next == WJ || last == WJ || last == GL) return false;
        if (next == GL && !(last is SP or BA or HY)) return false;
        if (next == EX || next is CL or CP or IS or SY && last != NU) return false;
        // These reach over blanks.
        if (solid == OP || solid == QU && next == OP || solid is CL or CP && next == NS || solid == B2 && next == B2) return false;
        if (followsBlank) return true;
        if (next == QU || last == QU) return false;
        if (next == CB || last == CB) return true;
        if (next is BA or HY or NS or IN || last == BB || followsHebrewHyphen || last == SY && next == HL) return false;
        bool wasLetter = last is AL or HL, isLetter = next is AL or HL;
        if (wasLetter && next == NU || last == NU && isLetter) return false;
        if (last == PR && next is ID or EB or EM || last is ID or EB or EM && next == PO) return false;
        if (last is PR or PO && isLetter || wasLetter && next is PR or PO) return false;
        if (IsInNumber(last, next, number, text, behind)) return false;
        bool wasSyllable = last is JL or JV or JT or H2 or H3, isSyllable = next is JL or JV or JT or H2 or H3;
        if (last == JL && next is JL or JV or H2 or H3 || last is JV or H2 && next is JV or JT || last is JT or H3 && next == JT) return false;
        if (wasSyllable && next == PO || last == PR && isSyllable) return false;
        if (wasLetter && isLetter || last == IS && isLetter) return false;
        if ((wasLetter || last == NU) && next == OP && !UnicodeData.IsWide(codepoint) || last == CP && !isWide && (isLetter || next == NU)) return false;
        if (last == RI && next == RI) return flags % 2 == 0;
        return !(next == EM && (last == EB || isFreePicture));
    }

    /// <summary>Signs before and behind, brackets and separators stay with their digits.</summary>
    static bool IsInNumber(BreakClass last, BreakClass next, Number number, ReadOnlySpan<char> text, int behind)
    {
        if (last is PR or PO && (next == NU || next is OP or HY && behind < text.Length && UnicodeData.BreakOf(text[behind]) == NU)) return true;
        if (last is OP or HY && next == NU) return true;
        return number == Number.Digits && next is NU or SY or IS or CL or CP or PO or PR || number == Number.Closed && next is PO or PR;
    }
}
