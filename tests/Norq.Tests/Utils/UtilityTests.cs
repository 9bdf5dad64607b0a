/*
 * Tests three helpers from Norq.Utils: unpacking archives, typed dictionary lookups and reflection
 * by name. The archive test works on real zip files in a temporary folder that is deleted at its
 * end. The other two need only an in-memory dictionary and a small private class.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.IO.Compression;
using Norq.Utils;
using Xunit;

namespace Norq.Tests;

public class UtilityTests
{
    static void Zip(string path, string entry)
    {
        using ZipArchive archive = ZipFile.Open(path, ZipArchiveMode.Create);
        // Declared after the archive, so it is disposed first: the entry is complete before the
        // archive writes its directory.
        using var writer = new StreamWriter(archive.CreateEntry(entry).Open());
        writer.Write("new");
    }

    [Fact]
    public void Archives_are_only_unpacked_into_their_folder()
    {
        using var folder = new TempFolder();
        Zip(folder["good.zip"], "sub/a");
        // From "out", this entry's path leads to "outside" in the temporary folder itself, which
        // is where the last assertion looks.
        Zip(folder["bad.zip"], "../outside");
        // The existing file makes the first unpacking fail and shows that the second one replaces
        // it.
        folder.Write("out/sub/a", "old");
        Assert.ThrowsAny<IOException>(() => Zipper.UnzipFile(folder["good.zip"], folder["out"], overwrite: false));
        Zipper.UnzipFile(folder["good.zip"], folder["out"], overwrite: true);
        Assert.Equal("new", File.ReadAllText(folder["out/sub/a"]));
        Assert.ThrowsAny<IOException>(() => Zipper.UnzipFile(folder["bad.zip"], folder["out"], overwrite: true));
        Assert.False(File.Exists(folder["outside"]));
    }

    [Fact]
    public void Values_of_any_type_are_converted_to_the_requested_type()
    {
        var json = new Dictionary<string, object?> { ["number"] = 5L, ["text"] = "1.5", ["none"] = null };
        Assert.Equal(5, json.GetIfAvailable<int>("number"));
        Assert.Equal("5", json.GetIfAvailable<string>("number"));
        // DayOfWeek counts from Sunday as 0, so 5 is Friday.
        Assert.Equal(DayOfWeek.Friday, json.GetIfAvailable<DayOfWeek>("number"));
        Assert.Equal(1.5f, json.GetIfAvailable<float>("text"));
        Assert.Equal(0, json.GetIfAvailable<int>("none"));
        Assert.Null(json.GetIfAvailable<string>("missing"));
        // "1.5" is not cut down to 1; as an int it is a format error.
        Assert.Throws<FormatException>(() => json.GetIfAvailable<int>("text"));
    }

    sealed class Closed
    {
        readonly int _depth = 1;
        public int Depth => _depth;
    }

    [Fact]
    public void Types_and_their_private_members_are_found_by_name()
    {
        var closed = new Closed();
        ReflectionUtils.SetField(typeof(Closed), closed, "_depth", 7);
        // Closed has no such field, so this passes only if a missing field is ignored without an
        // exception.
        ReflectionUtils.SetField(typeof(Closed), closed, "_width", 8);
        Assert.Equal(7, closed.Depth);
        Assert.Equal(false, ReflectionUtils.CallStatic(ReflectionUtils.GetType("Norq.Platform")!, "VersionHaveFeature", "cloud"));
        Assert.Null(ReflectionUtils.CallStatic(typeof(Closed), "Open"));
        Assert.Null(ReflectionUtils.GetType("Norq.Nothing"));
    }
}
