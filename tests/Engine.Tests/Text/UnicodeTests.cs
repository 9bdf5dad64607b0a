/*
 * Checks LineBreaks.Find and Bidi.Resolve against the rows of two test files in a fixed folder.
 * Both tests decode a row's code points to a string, compare the result with the one that the row
 * expects, and collect failures instead of stopping at the first, so that a run reports up to
 * twenty bad rows. The minimum counts keep a file that is empty or cut short from passing.
 */
using System;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using System.Linq;
using Text;
using Xunit;

namespace Engine.Tests;

/// <summary>Runs Unicode's conformance tests for line breaks and text directions. Their files are from the package unicode-data.</summary>
public class UnicodeTests
{
    const string FOLDER = "/usr/share/unicode/";

    static string Decode(IEnumerable<string> codes) =>
        string.Concat(codes.Select(static code => char.ConvertFromUtf32(int.Parse(code, NumberStyles.HexNumber))));

    [Fact]
    public void Line_breaks_follow_the_standard()
    {
        List<string> failures = [];
        int count = 0;
        foreach (string line in File.ReadLines(FOLDER + "auxiliary/LineBreakTest.txt"))
        {
            string[] parts = line.Split('#')[0].Split(' ', '\t').Where(static part => part != "").ToArray();
            if (parts.Length == 0) continue;
            count++;
            string text = "", expected = "";
            for (int i = 1; i < parts.Length; i += 2)
            {
                string character = Decode([parts[i]]);
                // Marks stand at even indices, codes at odd ones. The first character gets an x
                // whatever its mark, and so does the second half of a surrogate pair, where no
                // break may be found. Two plain characters with ÷ between them give "x/".
                expected += (text == "" || parts[i - 1] == "×" ? "x" : "/") + new string('x', character.Length - 1);
                text += character;
            }
            var breaks = new bool[text.Length];
            LineBreaks.Find(text, breaks);
            string found = string.Concat(breaks.Select(static isBreak => isBreak ? '/' : 'x'));
            if (found != expected) failures.Add($"{found} {line}");
        }
        Assert.True(count > 7000);
        Assert.Equal([], failures.Take(20));
    }

    [Fact]
    public void Text_directions_follow_the_standard() => TestEngine.Run(() => // on the engine's thread, because Bidi has static buffers
    {
        List<string> failures = [];
        int count = 0;
        var levels = new byte[1024];
        foreach (string line in File.ReadLines(FOLDER + "BidiCharacterTest.txt"))
        {
            if (line == "" || line[0] == '#') continue;
            count++;
            string[] cells = line.Split(';');
            string text = Decode(cells[0].Split(' '));
            byte paragraph = Bidi.Resolve(text, levels.AsSpan(0, text.Length), cells[1] == "2" ? -1 : int.Parse(cells[1]));
            string[] expected = cells[3].Split(' ');
            bool isRight = paragraph == int.Parse(cells[2]);
            // The row has one level per code point, but levels has one per UTF-16 unit. So i steps
            // over the second half of a pair, while n goes up by one.
            for (int i = 0, n = 0; i < text.Length; i += char.IsHighSurrogate(text[i]) ? 2 : 1, n++)
                isRight &= expected[n] == "x" || byte.Parse(expected[n]) == levels[i];
            if (!isRight) failures.Add($"{paragraph}: {string.Join(' ', levels.Take(text.Length))} {line}");
        }
        Assert.True(count > 90000);
        Assert.Equal([], failures.Take(20));
    });
}
