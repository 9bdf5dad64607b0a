/*
 * Packs small content folders, and the demo game, inside a temporary folder and checks what comes
 * out. The constructor writes a minimal valid game; a test then adds or replaces sources, calls
 * Packer.Pack and inspects the result through the manifest, Verifier, captured log lines, or
 * packed scripts run with Open and Eval. Pack fills two folders: Remote, the release that an
 * update replaces, and Packer.PACKAGE, which an update leaves alone. xUnit creates a new instance
 * for each test case, so cases share no folder. Two tests check materials and meshes without
 * packing.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Text;
using Engine;
using Norq.Archive;
using Norq.Lua;
using Norq.Pack;
using Norq.Tests.Content;
using Xunit;

namespace Norq.Tests.Pack;

public sealed class PackTests : IDisposable
{
    readonly TempFolder _folder = new();
    string Content => _folder["content"];
    /// <summary>
    /// The constructor doesn't create this folder, so its absence after a refused pack proves that
    /// nothing was written.
    /// </summary>
    string Output => _folder["output"];
    string Remote => Path.Combine(Output, Packer.REMOTE);

    public PackTests()
    {
        _folder.Write("content/package/config", "{}");
        _folder.Write("content/scripts/Main.lua", "return 1");
        _folder.Write("content/scripts/ui/Box.lua", "return 2");
        // The name in row 7 holds a backslash followed by a letter, twice, not a real tab and
        // newline, which would split the cell or the row. The packer turns these escapes into the
        // real characters.
        _folder.Write("content/scripts/Tables/Rows.tsv", "id:int\tname:str\tshare:float\n7\ta\\tb\\n\t1.25\n300\t中\t0\n");
        _folder.Write("content/texts/common.tsv", "key\ten\tcn\nYES\tYes\t是\n");
    }

    public void Dispose() => _folder.Dispose();

    /// <summary>
    /// Reads the manifest from the disk again at each call, so a test sees the state after its
    /// latest Pack. It needs a release in Remote.
    /// </summary>
    ArchiveManifest Manifest() => ArchiveManifest.Load(Remote)!;

    /// <summary>
    /// Paths are relative so that two output folders can be compared, and contents are hexadecimal
    /// strings because byte arrays in a dictionary would be compared by reference.
    /// </summary>
    static Dictionary<string, string> FilesOf(string folder) =>
        Directory.GetFiles(folder, "*", SearchOption.AllDirectories)
            .ToDictionary(path => Path.GetRelativePath(folder, path), path => Convert.ToHexString(File.ReadAllBytes(path)));

    /// <summary>Creates a script state that loads its files from a packed folder, as the program does.</summary>
    static Context Open(string folder) => new((string path, out string chunkName) =>
    {
        // The password depends on the file name without its folders: "ui/Box" is deciphered with
        // the password of "Box".
        chunkName = Path.GetFileName(path);
        string file = ContentFolders.PathIn(folder, "Scripts/" + path);
        if (!File.Exists(file)) return null;
        byte[] bytes = File.ReadAllBytes(file);
        // RC4 combines the bytes with a key stream by exclusive or, so the call that enciphers
        // also deciphers. It works in place.
        Norq.Utils.Encoding.Rc4.Encode(bytes, ArchiveManifest.GetPassword(chunkName));
        return bytes;
    });

    /// <summary>
    /// Runs the code as a chunk without arguments and returns its first result; further results are
    /// dropped. Popping the result leaves the stack as it was, so one context can serve several
    /// calls.
    /// </summary>
    static string? Eval(Context context, string code)
    {
        using LuaFunction chunk = context.Load(code, "test");
        chunk.Call(context.L, 0, 1);
        string? text = Stack.CheckStr(context.L, -1);
        Stack.Pop(context.L, 1);
        return text;
    }

    [Fact]
    public void The_demo_game_is_packed_completely_and_authored_groups_can_use_its_archers()
    {
        string source = Path.Combine(Repository.Folder, "content");
        // Write creates an empty file together with its folders and returns the full path, which
        // File.Copy then overwrites. Files of the demo game replace those of the constructor where
        // names coincide.
        foreach (string path in Directory.GetFiles(source, "*", SearchOption.AllDirectories))
            File.Copy(path, _folder.Write(Path.Combine("content", Path.GetRelativePath(source, path)), ""), overwrite: true);
        // The group refers to the demo game's bow by name, so packing must resolve a reference
        // from an authored file to an asset that the demo game supplies.
        _folder.Write("content/assets/map/Archers.json",
            """{ "Norq.ArcadeUnitGroupAuthoring": { "platoons": [{ "count": 9, "data": "@weapons/Bow" }] } }""");
        Packer.Pack(Content, Output);
        Assert.Empty(Verifier.Verify(Remote));
        Assert.Empty(Verifier.Verify(Path.Combine(Output, Packer.PACKAGE)));
        using Context context = Open(Remote);
        Assert.Equal("2FA6A0", Eval(context, "return loadblt('Tables.Paints')[1].color"));
    }

    [Fact]
    public void Unit_materials_have_default_values_that_a_custom_shader_lacks()
    {
        // This shader declares the instance property without giving a value, so the value checked
        // below has to come from the code that makes the materials.
        var shader = new Shader("Unit.glsl", "#shader Norq/Unit\n#instance vec4 _SampleParams");
        Material material = Norq.Pack.Tin.Army.Make(shader).Select(static made => made.asset).OfType<Material>().First();
        Assert.Equal(new Vector4(0, 0, 1, 0), material.GetVector("_SampleParams"));
    }

    /// <summary>In a closed mesh, the normals of all triangles, weighted by area, add up to zero.</summary>
    [Fact]
    public void Meshes_of_the_table_are_closed()
    {
        foreach ((string name, Mesh mesh) in TableMeshes.Make())
        {
            if (name is "Land" or "Tree" or "FarTree" or "Flag") continue; // open at the bottom, because they stand on something
            // Replaces each index by its position, so that three successive corners form one
            // triangle.
            Vector3[] vertices = mesh.vertices, corners = Array.ConvertAll(mesh.triangles, corner => vertices[corner]);
            Vector3 sum = default;
            // The cross product of two edges is perpendicular to the triangle and twice as long as
            // its area. On a unit cube, the top's two triangles add (0, 2, 0) and the bottom's add
            // (0, -2, 0), which cancel. A hole or a triangle with reversed winding leaves a
            // remainder.
            for (int i = 0; i < corners.Length; i += 3) sum += Vector3.Cross(corners[i + 1] - corners[i], corners[i + 2] - corners[i]);
            // The sum is compared with a small tolerance because of rounding. The name is the
            // message that tells which mesh failed.
            Assert.True(sum.magnitude < 1e-4f, name);
        }
    }

    [Fact]
    public void Another_game_may_use_the_demo_games_names_for_asset_folders()
    {
        foreach (string name in (string[])["map/Hill", "units/Hero", "weapons/Sword"]) _folder.Write($"content/assets/{name}.json", "{}");
        Packer.Pack(Content, Output);
        // The manifest has one item per asset folder, not per asset, and lists them in sorted
        // order.
        Assert.Equal(["Assets/map", "Assets/units", "Assets/weapons"], Manifest().items.Select(item => item.name).Where(name => name.StartsWith("Assets")));
    }

    /// <summary>The game asks for texts by a language code in lower case, such as "pt-br", however their author has written it.</summary>
    [Theory]
    [InlineData("pt-BR")]
    [InlineData("pt-br ")]
    [InlineData("\"pt-br \"")]
    public void A_language_code_may_have_capital_letters_and_a_trailing_space(string column)
    {
        // The code becomes part of the packed file's name, so all three spellings must end up as
        // "pt-br". In the quoted case the space is inside the quotes, so it has to be trimmed
        // after the quotes are gone.
        _folder.Write("content/texts/common.tsv", $"key\t{column}\nYES\tSim\n");
        Packer.Pack(Content, Output);
        Assert.Contains(Manifest().items, item => item.name == "common_text.pt-br.nqt.bytes");
    }

    [Theory]
    [InlineData("NO\tNo\t\nWAIT\tWait\t\nLINE\t\t\n", "common.tsv:3: \"cn\" has no text for \"NO\" and 1 more.")]
    [InlineData("NO\tNo\t不\nHALF\t50% off\t50%off\n", "common.tsv:4: only one of \"en\" and \"cn\" has a placeholder, such as %s or the %o in 50%off.")]
    public void A_translation_that_players_would_not_see_is_logged(string texts, string expected)
    {
        _folder.Write("content/texts/common.tsv", "key\ten\tcn\nCOST\t%d of %s\t%2$s %1$d\n" + texts);
        using var log = new LogLines();
        Packer.Pack(Content, Output);
        // Assert.Single also proves that nothing else in the file was logged, such as the COST
        // line.
        Assert.EndsWith(expected, Assert.Single(log, static line => line.Contains("common.tsv")));
    }

    [Fact]
    public void Packed_scripts_and_tables_can_be_loaded()
    {
        Packer.Pack(Content, Output);
        using Context context = Open(Remote);
        // Rows are found by their id, not by their position, hence t[300] for the second row. The
        // cell "0" is read back as "0.0" because the column's type is float.
        Assert.Equal("2|a\tb\n|1.25|中|0.0", Eval(context, """
            local t = loadblt('Tables.Rows')
            return table.concat({require('ui.Box'), t[7].name, t[7].share, t[300].name, t[300].share}, '|')
            """));
    }

    [Theory]
    [InlineData("\"Say \"\"Yes\"\", then go\"", "Say \"Yes\", then go")]
    [InlineData("\"\"\"Halt!\"\"\"", "\"Halt!\"")]
    [InlineData("\"Yes\" or \"No\"", "\"Yes\" or \"No\"")]
    public void Quotes_that_a_spreadsheet_puts_around_a_cell_are_removed(string cell, string text)
    {
        // The header cell is quoted too, so quotes must be removed before the name and type are
        // split. A cell loses its outer quotes if the quotes inside are doubled. The third cell
        // begins and ends with a quote, but has single quotes inside, so it is ordinary text and
        // stays whole.
        _folder.Write("content/scripts/Tables/Rows.tsv", $"id:int\t\"name:str\"\n7\t{cell}\n");
        Packer.Pack(Content, Output);
        using Context context = Open(Remote);
        Assert.Equal(text, Eval(context, "return loadblt('Tables.Rows')[7].name"));
    }

    /// <summary>Spreadsheets may add empty columns, and authors may add notes.</summary>
    [Theory]
    [InlineData("")]
    [InlineData("as many as there are dwarfs")]
    public void Columns_without_a_name_are_ignored(string cell)
    {
        // The header ends with a tab, which makes a third column without a name. Rows that consist
        // of tabs alone must be skipped before their id is read, because an empty cell is no
        // integer.
        _folder.Write("content/scripts/Tables/Rows.tsv", $"id:int\tname:str\t\n\t\t\n7\tseven\t{cell}\n\t\t\n\t\t\n");
        Packer.Pack(Content, Output);
        using Context context = Open(Remote);
        Assert.Equal("seven", Eval(context, "return loadblt('Tables.Rows')[7].name"));
    }

    [Fact]
    public void Only_changed_sources_give_a_new_release()
    {
        Packer.Pack(Content, Output);
        Dictionary<string, string> first = FilesOf(Output);
        Packer.Pack(Content, Output);
        // Packing unchanged sources must leave every byte as it was, including the version.
        Assert.Equal(first, FilesOf(Output));
        Packer.Pack(Content, _folder["elsewhere"]);
        // The same sources give the same bytes in another folder, so neither the folder's path nor
        // the time may get into the output.
        Assert.Equal(first, FilesOf(_folder["elsewhere"]));
        // The first release has the minor version 2, and the repeated pack hasn't raised it.
        Assert.Equal(2, Manifest().minorVersion);

        // A source folder that doesn't exist must fail before the existing output is touched.
        Assert.Throws<FileNotFoundException>(() => Packer.Pack(_folder["nowhere"], Output));
        Assert.Equal(first, FilesOf(Output));

        string config = File.ReadAllText(Path.Combine(Output, "package/config"));
        File.Delete(Path.Combine(Content, "scripts/ui/Box.lua"));
        // An update doesn't read the config, so this invalid text mustn't stop it. It is restored
        // afterwards because the full pack at the end of the test does read it.
        _folder.Write("content/package/config", "damaged, and an update takes none");
        Packer.Pack(Content, Output, update: true);
        _folder.Write("content/package/config", "{}");
        Assert.Equal(3, Manifest().minorVersion);
        // The update drops the deleted script from the release, while the installed package still
        // has it and keeps its config.
        Assert.False(File.Exists(ContentFolders.PathIn(Remote, "Scripts/ui/Box")));
        Assert.True(File.Exists(ContentFolders.PathIn(Path.Combine(Output, Packer.PACKAGE), "Scripts/ui/Box")));
        Assert.Equal(config, File.ReadAllText(Path.Combine(Output, "package/config")));

        // Different content must get different version codes, even in different output folders. Otherwise, two programs that share a folder
        // for extracted files could use each other's content.
        Packer.Pack(Content, _folder["another"]);
        Assert.NotEqual(config, File.ReadAllText(_folder["another/package/config"]));
    }

    /// <summary>Resources are installed with the program, and updates of the content don't include them.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Changed_resources_are_logged_because_installed_programs_never_get_them(bool update)
    {
        _folder.Write("content/resources/Note.txt", "old");
        Packer.Pack(Content, Output);
        // Capturing starts after the first pack, so the lines of that pack don't count.
        using var log = new LogLines();
        Packer.Pack(Content, Output, update);
        Assert.DoesNotContain(log, static line => line.Contains("resources"));
        _folder.Write("content/resources/Note.txt", "new");
        Packer.Pack(Content, Output, update);
        Assert.Contains(log, static line => line.Contains("resources has changed"));
    }

    /// <summary>
    /// An edit of a few digits can leave a file's length and Adler-32 checksum unchanged.
    /// The packer appends a hash to the file, so that devices notice the change.
    /// </summary>
    [Theory]
    [InlineData("assets/ui/Door.json", "{ \"at\": [557, 0, 0] }", "{ \"at\": [476, 0, 0] }")]
    [InlineData("texts/common.tsv", "key\ten\nPRICE\t557\n", "key\ten\nPRICE\t476\n")]
    [InlineData("scripts/Main.lua", "return 102", "return 340")]
    public void A_change_of_a_few_digits_gives_a_new_release(string file, string before, string after)
    {
        // In the first two cases the digits change by -1, +2 and -1. The plain sum of Adler-32
        // changes by -1 + 2 - 1 = 0, and the weighted sum by -n + 2(n - 1) - (n - 2) = 0. The
        // script's digits follow another pattern because scripts are stored enciphered: their bits
        // differ by 2, 4 and 2, which can become -2, +4 and -2 after the exclusive or.
        _folder.Write("content/" + file, before);
        Packer.Pack(Content, Output);
        _folder.Write("content/" + file, after);
        Packer.Pack(Content, Output);
        // The first release is 2, so 3 means that the edit was noticed.
        Assert.Equal(3, Manifest().minorVersion);
    }

    [Fact]
    public void The_manifest_lists_all_packed_files_except_itself()
    {
        // Swap files, backups, lock files and settings that editors leave beside the sources.
        // Packing must skip them; an ordinary file of an unknown type, such as notes.txt, is
        // refused instead.
        string[] editorFiles =
        [
            "scripts/.Main.lua.swp", "scripts/Main.lua~", "scripts/#Main.lua#", "scripts/.vscode/settings.json",
            "texts/.~lock.common.tsv#", "package/.config.swp",
        ];
        foreach (string file in editorFiles) _folder.Write("content/" + file, "");
        Packer.Pack(Content, Output);
        // Checked separately, because the manifest below describes Remote and not the package.
        Assert.False(File.Exists(Path.Combine(Output, "package/.config.swp")));
        ArchiveManifest manifest = Manifest();
        // Names are in ordinal order, with capitals before small letters. Other tests rely on this
        // when they take items[1] as Scripts/Main.
        Assert.Equal(
            ["ArchiveAddressableManifest", "Scripts/Main", "Scripts/Tables/Rows", "Scripts/ui/Box",
                "common_text.cn.nqt.bytes", "common_text.en.nqt.bytes", "common_text.nqi.bytes"],
            manifest.items.Select(item => item.name));
        ArchiveManifestItem main = manifest.items[1];
        byte[] stored = File.ReadAllBytes(ContentFolders.PathIn(Remote, "Scripts/Main"));
        // Size and checksum belong to the stored, enciphered bytes, not to the source text.
        Assert.Equal((stored.Length, Norq.Utils.Encoding.Alder32.Calculate(stored)), (main.size, main.checksum));
    }

    [Theory]
    [InlineData("scripts/Main.tsv", "id:int\n", "Scripts/Main")]
    [InlineData("scripts/Bad.tsv", "id:int\n-1\n", "Bad.tsv:2: ")]
    [InlineData("scripts/Bad.tsv", "id:int\tx:float\n1\t0.1234\n", "Bad.tsv:2: ")]
    [InlineData("scripts/Bad.tsv", "id:whole\n", "id:whole")]
    [InlineData("scripts/Bad.tsv", "id:str\na\na\n", "Bad.tsv:3: ")]
    [InlineData("scripts/Bad.tsv", "id:int\n1\n01\n", "Bad.tsv:3: ")]
    [InlineData("scripts/Bad.tsv", "id:int\tx:str\tx:int\n", "two columns \"x\"")]
    [InlineData("texts/common.tsv", "key\ten\nYES\n", "common.tsv:2: ")]
    [InlineData("scripts/notes.txt", "", "notes.txt")]
    [InlineData("package/config", "{\n \"a\": }", "package/config:2: '}' is an invalid start of a value.")]
    [InlineData("scripts/ui/Bad.lua", "local x = 1\nreturn (", "scripts/ui/Bad.lua:2: unexpected symbol near <eof>")]
    public void Invalid_sources_are_refused_and_named_in_the_error(string file, string text, string expected)
    {
        _folder.Write("content/" + file, text);
        Assert.Contains(expected, Assert.Throws<InvalidDataException>(() => Packer.Pack(Content, Output)).Message);
        // All sources are checked before the first file is written, so a refusal leaves no
        // half-finished output.
        Assert.False(Directory.Exists(Output));
    }

    /// <summary>The names in this test were computed to collide. Ordinary names are extremely unlikely to collide.</summary>
    [Fact]
    public void Two_names_with_the_same_hash_are_refused()
    {
        _folder.Write("content/scripts/炅駕暣墍噦鸫.lua", "");
        _folder.Write("content/scripts/綸鵧惨栀凵頋.lua", "");
        Assert.Contains("have the same hash", Assert.Throws<InvalidDataException>(() => Packer.Pack(Content, Output)).Message);
    }

    [Fact]
    public void Texts_in_another_encoding_are_refused()
    {
        // Latin-1 stores "ö" as the single byte F6, which can't occur in UTF-8.
        File.WriteAllBytes(Path.Combine(Content, "texts/common.tsv"), Encoding.Latin1.GetBytes("key\tde\nNICE\tSchön\n"));
        Assert.Contains("common.tsv isn't stored as UTF-8", Assert.Throws<InvalidDataException>(() => Packer.Pack(Content, Output)).Message);
        // UTF-16 is recognized by its byte order mark.
        File.WriteAllText(Path.Combine(Content, "texts/common.tsv"), "key\tde\nNICE\tSchön\n", Encoding.Unicode);
        Packer.Pack(Content, Output);

        // Unlike a text table, the config is refused in UTF-16 even with a byte order mark. With
        // the mark of UTF-8, which Encoding.UTF8 writes here, it is accepted.
        File.WriteAllText(Path.Combine(Content, "package/config"), "{}", Encoding.Unicode);
        Assert.Contains("config isn't stored as UTF-8", Assert.Throws<InvalidDataException>(() => Packer.Pack(Content, Output)).Message);
        File.WriteAllText(Path.Combine(Content, "package/config"), "{}", Encoding.UTF8);
        File.WriteAllText(Path.Combine(Content, "scripts/Main.lua"), "return 'Schön'", Encoding.UTF8); // with a byte order mark
        Packer.Pack(Content, Output);
    }

    /// <summary>Old scripts may have comments in another encoding.</summary>
    [Fact]
    public void A_script_in_another_encoding_is_logged_but_packed()
    {
        // The byte that isn't UTF-8 is in a comment, so the script still compiles and returns 5.
        File.WriteAllBytes(Path.Combine(Content, "scripts/Main.lua"), Encoding.Latin1.GetBytes("return 5 -- schön"));
        using var log = new LogLines();
        Packer.Pack(Content, Output);
        Assert.Contains(log, static line => line.Contains("Main.lua isn't stored as UTF-8"));
        using Context context = Open(Remote);
        Assert.Equal("5", Eval(context, "return tostring(require('Main'))"));
    }

    [Fact]
    public void Precompiled_scripts_can_be_packed()
    {
        using Context context = Open(Remote);
        // Lua itself writes the bytecode over the source. The double brackets keep backslashes in
        // a Windows path from being read as escapes. The context can be opened before anything is
        // packed, because it reads a file when a script asks for it.
        Eval(context, $"io.open([[{Content}/scripts/Main.lua]], 'wb'):write(string.dump(load('return 5'))):close()");
        using var log = new LogLines();
        Packer.Pack(Content, Output);
        // Bytecode isn't text, so it mustn't cause the warning about UTF-8.
        Assert.DoesNotContain(log, static line => line.Contains("Main.lua"));
        Assert.Equal("5", Eval(context, "return tostring(require('Main'))"));
    }

    [Theory]
    [InlineData("ArchiveManifest")]
    [InlineData("ArchiveAddressableManifest")]
    [InlineData("Scripts/Tables/Rows")]
    [InlineData("common_text.cn.nqt.bytes")]
    public void Verifying_a_release_names_damaged_files(string name)
    {
        Packer.Pack(Content, Output);
        Assert.Empty(Verifier.Verify(Remote));
        byte[] bytes = File.ReadAllBytes(ContentFolders.PathIn(Remote, name));
        // Flipping one bit keeps the length, so the damage can't be found by size alone.
        bytes[^1] ^= 1;
        File.WriteAllBytes(ContentFolders.PathIn(Remote, name), bytes);
        // One damaged file gives one message, even if it is the manifest on which the check of the
        // other files depends.
        Assert.StartsWith(name + ":", Assert.Single(Verifier.Verify(Remote)));
        File.Delete(ContentFolders.PathIn(Remote, name));
        Assert.StartsWith(name + ":", Assert.Single(Verifier.Verify(Remote)));
    }

    [Fact]
    public void Verifying_a_package_includes_the_files_that_a_release_lacks()
    {
        Packer.Pack(Path.Combine(Repository.Folder, "content"), Output);
        string package = Path.Combine(Output, Packer.PACKAGE);
        Assert.Empty(Verifier.Verify(package));
        foreach (string name in (string[])["config", "files", "check.bin", "resources"])
        {
            string path = Path.Combine(package, name);
            byte[] whole = File.ReadAllBytes(path);
            // A lone brace is damaged content for all four files, and deleting the file must be
            // reported under the same name.
            File.WriteAllText(path, "{");
            Assert.StartsWith(name + ":", Assert.Single(Verifier.Verify(package)));
            File.Delete(path);
            Assert.StartsWith(name + ":", Assert.Single(Verifier.Verify(package)));
            // Restoring the file lets the next pass expect a single message again.
            File.WriteAllBytes(path, whole);
        }
    }

    [Fact]
    public void Verifying_finds_a_script_that_does_not_compile()
    {
        Packer.Pack(Content, Output);
        byte[] text = "return ("u8.ToArray();
        // Enciphers the bytes in place, as a packed script is stored, so that Verifier can
        // decipher them and gets as far as compiling.
        Framework.CipherScript("Scripts/Main", text);
        File.WriteAllBytes(ContentFolders.PathIn(Remote, "Scripts/Main"), text);
        // Size and checksum are adjusted to the new bytes and the manifest is stored again under
        // its own password. Otherwise Verifier would report a damaged file instead of the syntax
        // error.
        ArchiveManifest manifest = Manifest();
        (manifest.items[1].size, manifest.items[1].checksum) = (text.Length, Norq.Utils.Encoding.Alder32.Calculate(text));
        string name = ArchiveManifest.ARCHIVE_MANIFEST_NAME;
        File.WriteAllBytes(ContentFolders.PathIn(Remote, name), ArchiveUtils.Serialize(manifest, ArchiveManifest.GetPassword(name)));
        Assert.StartsWith("Scripts/Main: [string", Assert.Single(Verifier.Verify(Remote)));
    }
}
