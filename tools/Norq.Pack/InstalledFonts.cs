using System;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using HarfBuzzSharp;

namespace Norq.Pack;

/// <summary>
/// Reads font files of installed Debian packages, reduced to the needed characters. Assets refer to a font like this:
/// <code>{ "$font": "fonts-noto-core/NotoSans-Regular.ttf", "characters": "20-24F 2000-206F" }</code>
/// Characters are ranges of hexadecimal code points. "GB2312" and "EUC-JP" stand for all two-byte characters of these encodings.
/// </summary>
static unsafe partial class InstalledFonts
{
    const string FONTS = "/usr/share/fonts/truetype", DOCUMENTS = "/usr/share/doc", LICENCES = "/usr/share/common-licenses";
    const string LIBRARY = "libHarfBuzzSharp";
    /// <summary>Removes hinting, but keeps the box that is drawn for missing characters.</summary>
    const uint FLAGS = 0x01 | 0x40;
    /// <summary>
    /// The zero-width non-joiner and joiner. They are invisible, but shaping needs them in the same font as the letters around them.
    /// </summary>
    const string JOINERS = " 200C-200D";

    static readonly Dictionary<(string, string), byte[]> s_cut = [];

    /// <summary>The packages whose fonts were used.</summary>
    public static SortedSet<string> packages { get; } = new(StringComparer.Ordinal);

    public static byte[] Read(string font, string characters)
    {
        if (s_cut.TryGetValue((font, characters), out byte[]? known)) return known;
        (string package, string file) = font.Split('/') is [string p, string f] ? (p, f)
            : throw new FormatException($"\"{font}\" isn't of the form PACKAGE/FILE");
        string path = Array.Find(Directory.Exists(FONTS) ? Directory.GetFiles(FONTS, file, SearchOption.AllDirectories) : [], File.Exists)
            ?? throw new FileNotFoundException($"{FONTS} has no {file}: please install the package {package}");
        if (!File.Exists(TermsOf(package)))
            throw new FormatException($"the package \"{package}\", which {file} should be from, isn't installed");
        packages.Add(package);
        return s_cut[(font, characters)] = Cut(File.ReadAllBytes(path), characters)
            ?? throw new FormatException($"{path} is damaged: please install the package {package} again");
    }

    /// <summary>Returns the licence text that must be distributed with a package's fonts.</summary>
    public static string LicenceOf(string package)
    {
        string text = File.ReadAllText(TermsOf(package));
        // If the text refers to the file of a common licence, the content of that file is appended.
        foreach (string known in Directory.Exists(LICENCES) ? Directory.GetFiles(LICENCES) : [])
            if (text.Contains($"{known}'")) text += $"\n\n{Path.GetFileName(known)}\n\n{File.ReadAllText(known)}";
        return text;
    }

    static string TermsOf(string package) => Path.Combine(DOCUMENTS, package, "copyright");

    /// <summary>Returns the font reduced to the given characters, or null if the font can't be read.</summary>
    static byte[]? Cut(byte[] font, string characters)
    {
        fixed (byte* data = font)
        {
            using var blob = new Blob((nint)data, font.Length, MemoryMode.ReadOnly);
            using var face = new Face(blob, 0);
            nint input = hb_subset_input_create_or_fail(), cut = 0, result = 0;
            try
            {
                hb_subset_input_set_flags(input, FLAGS);
                AddCharacters(hb_subset_input_unicode_set(input), characters + JOINERS);
                cut = hb_subset_or_fail(face.Handle, input);
                if (cut == 0) return null;
                result = hb_face_reference_blob(cut);
                byte* bytes = hb_blob_get_data(result, out uint length);
                return new ReadOnlySpan<byte>(bytes, (int)length).ToArray();
            }
            finally
            {
                hb_blob_destroy(result);
                hb_face_destroy(cut);
                hb_subset_input_destroy(input);
            }
        }
    }

    static void AddCharacters(nint set, string characters)
    {
        foreach (string range in characters.Split(' ', StringSplitOptions.RemoveEmptyEntries))
        {
            if (range is "GB2312" or "EUC-JP")
            {
                AddEncoded(set, range);
                continue;
            }
            string[] ends = range.Split('-');
            if (ends.Length > 2 || !uint.TryParse(ends[0], NumberStyles.HexNumber, null, out uint first)
                || !uint.TryParse(ends[^1], NumberStyles.HexNumber, null, out uint last))
                throw new FormatException($"\"{range}\" isn't a range of characters such as 20-24F; separate several ranges by spaces");
            hb_set_add_range(set, first, last);
        }
    }

    /// <summary>Adds all two-byte characters of GB2312 or EUC-JP. The bytes are the row and the column in the encoding's table.</summary>
    static void AddEncoded(nint set, string name)
    {
        Encoding encoding = CodePagesEncodingProvider.Instance.GetEncoding(name)!;
        for (int row = 0xA1; row <= 0xF7; row++)
            for (int cell = 0xA1; cell <= 0xFE; cell++)
                if (encoding.GetString([(byte)row, (byte)cell]) is [char c] && c != '\uFFFD' && c != '?') hb_set_add_range(set, c, c);
    }

    // The text shaping library can subset fonts, too, but its C# wrapper doesn't expose that.
    [LibraryImport(LIBRARY)] private static partial nint hb_subset_input_create_or_fail();
    [LibraryImport(LIBRARY)] private static partial void hb_subset_input_destroy(nint input);
    [LibraryImport(LIBRARY)] private static partial void hb_subset_input_set_flags(nint input, uint flags);
    [LibraryImport(LIBRARY)] private static partial nint hb_subset_input_unicode_set(nint input);
    [LibraryImport(LIBRARY)] private static partial nint hb_subset_or_fail(nint face, nint input);
    [LibraryImport(LIBRARY)] private static partial void hb_set_add_range(nint set, uint first, uint last);
    [LibraryImport(LIBRARY)] private static partial nint hb_face_reference_blob(nint face);
    [LibraryImport(LIBRARY)] private static partial void hb_face_destroy(nint face);
    [LibraryImport(LIBRARY)] private static partial byte* hb_blob_get_data(nint blob, out uint length);
    [LibraryImport(LIBRARY)] private static partial void hb_blob_destroy(nint blob);
}
