#:project ../src/Engine/Engine.csproj
// Generates the program's Unicode tables from Debian's package unicode-data. To update the tables, run
// "dotnet run tools/unicode-tables.cs" in the repository's folder.
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Globalization;
using System.IO;
using System.Linq;

const string DATA = "/usr/share/unicode/";
const int COUNT = 0x110000;

// Names of the bidirectional and line breaking classes, in the order of the program's enums.
string[] directions = "L R AL EN ES ET AN CS B S WS ON BN NSM LRE LRO RLE RLO PDF LRI RLI FSI PDI".Split(' ');
string[] breaks = "AL BK CR LF NL SP ZW ZWJ CM WJ GL BA HY EX CL CP IS SY NU OP QU NS B2 CB BB HL IN ID EB EM PR PO JL JV JT H2 H3 RI".Split(' ');

string[] categories = Read("extracted/DerivedGeneralCategory.txt", "Cn"), widths = Read("EastAsianWidth.txt", "N");
string[] bidi = Read("extracted/DerivedBidiClass.txt", "L"), lines = Read("LineBreak.txt", "XX");
string[] pictographs = Read("emoji/emoji-data.txt", "", "Extended_Pictographic");

// For each range of code points with equal properties, Unicode.bin contains its length and its properties. The pairs of brackets follow.
using (var file = new BinaryWriter(File.Create("src/Engine/Text/Unicode.bin")))
{
    for (int i = 0; i < COUNT;)
    {
        ushort value = ValueOf(i);
        int start = i;
        while (i < COUNT && ValueOf(i) == value) i++;
        file.Write7BitEncodedInt(i - start);
        file.Write(value);
    }
    List<string[]> brackets = [.. Lines("BidiBrackets.txt").Where(line => line[2] == "o")];
    file.Write((ushort)brackets.Count);
    foreach (string[] line in brackets)
    {
        file.Write((ushort)Hex(line[0]));
        file.Write((ushort)Hex(line[1]));
    }
}

// Pinyin.txt contains the first letter of the Mandarin reading of each character from U+4E00 to U+9FBB, or a space if there is none.
string[] accented = ["Aāáǎà", "Eēéěèếềê", "Oōóǒò", "Nńňǹ", "Mḿ"];
char[] letters = Enumerable.Repeat(' ', 0x9FBB - 0x4E00 + 1).ToArray();
using Process unpacked = Process.Start(new ProcessStartInfo("bzcat", DATA + "Unihan_Readings.txt.bz2") { RedirectStandardOutput = true })!;
while (unpacked.StandardOutput.ReadLine() is { } line)
    if (line.Split('\t') is [string code, "kMandarin", string reading] && Hex(code[2..]) is >= 0x4E00 and <= 0x9FBB and var character)
        letters[character - 0x4E00] = accented.FirstOrDefault(group => group.Contains(reading[0]))?[0] ?? char.ToUpperInvariant(reading[0]);
File.WriteAllText("src/Norq/UI/Pinyin.txt", new string(letters));

ushort ValueOf(int i)
{
    string line = lines[i] switch
    {
        "AI" or "SG" or "XX" => "AL",
        "SA" => categories[i] is "Mn" or "Mc" ? "CM" : "AL",
        "CJ" => "NS",
        string other => other,
    };
    int wide = widths[i] is "F" or "W" or "H" ? 1 : 0, free = pictographs[i] != "" && categories[i] == "Cn" ? 1 : 0;
    return (ushort)(Array.IndexOf(directions, bidi[i]) | Array.IndexOf(breaks, line) << 5 | wide << 11 | free << 12);
}

static int Hex(string text) => int.Parse(text, NumberStyles.HexNumber);

static IEnumerable<string[]> Lines(string name) =>
    File.ReadLines(DATA + name).Select(line => line.Split('#')[0]).Where(line => line.Contains(';'))
        .Select(line => line.Split(';', StringSplitOptions.TrimEntries));

// Returns the value of a Unicode property for each code point.
static string[] Read(string name, string missing, string? only = null)
{
    var values = new string[COUNT];
    Array.Fill(values, missing);
    // Short names of property values, by their long names. Lines such as "# @missing: 0590..05FF; Right_To_Left" use the long names.
    Dictionary<string, string> aliases = new()
    {
        ["Left_To_Right"] = "L", ["Right_To_Left"] = "R", ["Arabic_Letter"] = "AL",
        ["European_Terminator"] = "ET", ["Boundary_Neutral"] = "BN",
    };
    void Fill(string range, string value)
    {
        string[] ends = range.Split("..");
        for (int i = Hex(ends[0]); i <= Hex(ends[^1]); i++) values[i] = value;
    }
    if (only == null)
        foreach (string line in File.ReadLines(DATA + name).Where(line => line.StartsWith("# @missing: ")))
        {
            string[] cells = line["# @missing: ".Length..].Split(';', StringSplitOptions.TrimEntries);
            Fill(cells[0], aliases.GetValueOrDefault(cells[^1], cells[^1] is "Neutral" or "Unknown" or "Unassigned" ? missing : cells[^1]));
        }
    foreach (string[] cells in Lines(name))
        if (only == null || cells[1] == only) Fill(cells[0], cells[1]);
    return values;
}
