/*
 * Checks the file format of the archive manifests from the bottom up: name hashes, variable-length
 * integers, LZF compression and whole files with or without a key. Most file tests save an object
 * with ArchiveUtils into a temporary folder, then load it or inspect the bytes and the folder.
 * Sample supplies manifests with awkward values, and Raw puts arbitrary bytes into an otherwise
 * valid file. Fixed byte strings pin the format itself, which a round trip alone could not do.
 */
using System;
using System.IO;
using System.Linq;
using System.Text;
using Norq.Archive;
using Xunit;

namespace Norq.Tests;

public sealed class ContainerTests : IDisposable
{
    /// <summary>
    /// xUnit creates a new instance of the class for each test case, so no case sees the files of
    /// another.
    /// </summary>
    readonly TempFolder _folder = new();
    static readonly byte[] s_key = ArchiveManifest.GetPasswordFromHashValue(ArchiveManifest.GetHashValue("ArchiveManifest"));

    public void Dispose() => _folder.Dispose();

    /// <summary>
    /// The values are chosen to strain the encoding: negative checksums and version, a non-ASCII
    /// letter, and names long enough to need a two-byte length. The uuid product wraps around but
    /// stays distinct, because the factor is odd. The shift is at most 30, so the memory size stays
    /// positive.
    /// </summary>
    static ArchiveManifest Sample(int count = 3) => new()
    {
        items = [.. Enumerable.Range(0, count).Select(n => new ArchiveManifestItem
        {
            uuid = (ulong)n * 0x9E3779B97F4A7C15, name = "中" + new string('a', n % 300), checksum = -n,
            dependencies = n, dependenciesLen = 1, size = n * 1000, estimateRuntimeMemSize = 1 << n % 31,
        })],
        dependencies = [.. Enumerable.Range(0, count)],
        version = -1,
        minorVersion = 7,
    };

    /// <summary>
    /// The two spellings of "Scripts/Setup" show that the hash depends on case.
    /// </summary>
    [Theory]
    [InlineData("a0", "089C1207B5454374")]
    [InlineData("Scripts/Setup", "59A35F071127CF39")]
    [InlineData("Scripts/setup", "99E377A09F127CD9")]
    [InlineData("ArchiveDatabase", "D959B9155E237DF8")]
    public void Names_are_hashed_to_file_names_and_keys(string name, string file)
    {
        ulong hash = ArchiveManifest.GetHashValue(name);
        Assert.Equal(file, ArchiveManifest.GetFileNameFromHashValue(hash));
        Assert.Equal(file, Convert.ToHexString(ArchiveManifest.GetPasswordFromHashValue(hash)));
        // A slash is added only if the remote address lacks one, and an empty address yields the
        // bare file name.
        Assert.Equal(["http://x/" + file, "http://x/" + file, file],
            from remote in (string[])["http://x", "http://x/", ""] select ArchiveManifest.GetRemotePathFromHashValue(remote, hash));
    }

    /// <summary>
    /// The lowest seven bits come first, and a set high bit announces another byte. For 300 that is
    /// 0x2C with the high bit, AC, followed by 300 / 128 = 2. A negative number is treated as 32
    /// unsigned bits and takes five bytes.
    /// </summary>
    [Theory]
    [InlineData(127, "7F")]
    [InlineData(128, "8001")]
    [InlineData(300, "AC02")]
    [InlineData(-1, "FFFFFFFF0F")]
    public void Integers_are_stored_with_seven_bits_per_byte(int value, string bytes)
    {
        var stream = new MemoryStream();
        // Called as a static method because BinaryWriter has a method of the same name, which
        // would win over an extension method.
        BinaryExtensions.Write7BitEncodedInt(new BinaryWriter(stream), value);
        Assert.Equal(bytes, Convert.ToHexString(stream.ToArray()));
        stream.Position = 0;
        Assert.Equal(value, BinaryExtensions.Read7BitEncodedInt(new BinaryReader(stream)));
    }

    /// <summary>
    /// The names of 20000 items alone take about three megabytes, so the large case covers far more
    /// than a small buffer.
    /// </summary>
    [Theory]
    [InlineData(false, 3)]
    [InlineData(true, 3)]
    [InlineData(true, 20000)]
    public void A_saved_manifest_is_read_back_unchanged(bool keyed, int count)
    {
        ArchiveManifest manifest = Sample(count);
        byte[]? key = keyed ? s_key : null;
        // The folder "new" does not exist yet, so Save has to create it.
        Assert.True(ArchiveUtils.Save(manifest, _folder["new/file"], key));
        ArchiveManifest read = ArchiveUtils.Load<ArchiveManifest>(_folder["new/file"], key)!;
        Assert.Equal(manifest.items, read.items);
        Assert.Equal(manifest.dependencies, read.dependencies);
        Assert.Equal((-1, 7), (read.version, read.minorVersion));
        Assert.True(read.TryGetIndex(manifest.items[2].uuid, out int index) && index == 2);
        // Finding only this file also shows that saving leaves no temporary file behind.
        Assert.Equal(["file"], Directory.GetFiles(_folder["new"]).Select(Path.GetFileName));
    }

    /// <summary>
    /// The file is much smaller than its uncompressed content. So this also tests whether the reader allocates a large enough buffer.
    /// </summary>
    [Fact]
    public void A_file_of_another_writer_can_be_read()
    {
        byte[] bytes = Convert.FromHexString("092E2BFDD4EF5AA2440DFF2E488F");
        ArchiveManifest manifest = ArchiveUtils.Deserialize<ArchiveManifest>(bytes, s_key)!;
        Assert.Equal((0, 1, 7), (manifest.items.Length, manifest.version, manifest.minorVersion));
        Assert.Equal(new int[64], manifest.dependencies);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Damaged_files_return_null_and_log_an_error(bool keyed)
    {
        byte[]? key = keyed ? s_key : null;
        ArchiveUtils.Save(Sample(), _folder["file"], key);
        byte[] intact = File.ReadAllBytes(_folder["file"]);
        using var log = new LogLines();
        // Tries one flipped bit in each byte and each shorter length, starting with an empty file.
        for (int n = 0; n < intact.Length; n++)
        {
            byte[] flipped = [.. intact];
            flipped[n] ^= 0x10;
            foreach (byte[] damaged in (byte[][])[flipped, intact[..n]])
            {
                // Each attempt must log exactly one entry, so the previous one has to go first.
                log.Clear();
                Assert.Null(ArchiveUtils.Deserialize<ArchiveManifest>(damaged, key));
                string line = Assert.Single(log);
                Assert.StartsWith("[ArchiveManifest] Failed to deserialize ArchiveManifest.\n", line);
                // With a key the damage may surface at another stage, so the exact reason is only
                // checked without one.
                if (!keyed) Assert.Contains("file corrupted.", line);
            }
        }
    }

    [Fact]
    public void Impossible_counts_allocate_no_memory()
    {
        // The file claims to contain 2^31 - 1 items, and its checksum is right.
        Assert.True(ArchiveUtils.Save(new Raw { bytes = [0xFF, 0xFF, 0xFF, 0xFF, 0x07, 0, 0] }, _folder["file"], null));
        // Taken after saving, so that only loading is measured, and per thread, so that tests
        // running in parallel do not disturb the result. The limit is one mebibyte, far less than
        // an array for the claimed count would need.
        long before = GC.GetAllocatedBytesForCurrentThread();
        Assert.Null(ArchiveUtils.Load<ArchiveManifest>(_folder["file"], null));
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1 << 20);
    }

    [Fact]
    public void Data_that_could_not_be_read_again_is_not_saved()
    {
        File.WriteAllText(_folder["file"], "old");
        // Nine mebibytes are refused. Save must notice this before it replaces the existing file,
        // whose old text has to survive with no temporary file beside it.
        Assert.False(ArchiveUtils.Save(new Raw { bytes = new byte[9 << 20] }, _folder["file"], s_key));
        Assert.Equal("old", File.ReadAllText(_folder["file"]));
        Assert.Single(Directory.GetFiles(_folder.Path));
    }

    [Fact]
    public void Assets_are_found_by_name_and_alias()
    {
        // Two items share the addressable name "b", and the later one wins. The alias "c"
        // therefore leads through "b" to address "d", although the alias belongs to the item with
        // address "a".
        var manifest = new ArchiveAddressableManifest
        {
            items =
            [
                new() { archive = ArchiveManifest.GetHashValue("ui.box"), address = "Assets/Box", addressable = "Box", aliase = "" },
                new() { archive = 1, address = "a", addressable = "b", aliase = "c" },
                new() { archive = 2, address = "d", addressable = "b", aliase = "" },
            ],
        };
        Assert.True(ArchiveUtils.Save(manifest, _folder["file"], null));
        // Without a key the file begins with the plain content: the item count, the eight bytes of
        // the hash, then each string after its length, which is 10, 3 and 0 here.
        Assert.StartsWith("03" + "30978ADFD84CEB86" + "0A4173736574732F426F78" + "03426F78" + "00",
            Convert.ToHexString(File.ReadAllBytes(_folder["file"])));
        manifest = ArchiveUtils.Load<ArchiveAddressableManifest>(_folder["file"], null)!;
        Assert.True(manifest.TryGetName("c", out string? name)
            && manifest.TryGetItem(name, out ArchiveAddressableManifestItem item) && item.address == "d");
        // An empty alias is not registered as a name, although two items have one.
        Assert.False(manifest.TryGetName("", out _) || manifest.TryGetItem("x", out _));
    }

    [Fact]
    public void Compression_is_deterministic_and_lossless()
    {
        // The fixed seed repeats the same data in each run, so a failure can be reproduced.
        var random = new Random(1);
        // Sizes grow by about half each time, as in 1, 2, 4, 7, 11, 17, which covers tiny inputs
        // as well as large ones.
        for (int count = 1; count < 100_000; count = count * 3 / 2 + 1)
        {
            // Few different bytes give many long back references, many different bytes give runs of literals.
            var bytes = new byte[count];
            for (int n = 0; n < count; n++)
                bytes[n] = (byte)random.Next(n % 7000 < 3000 ? 2 : 200);
            // Adds one long run of zeros. For the smallest sizes the range is empty, and it never
            // exceeds the array, since a third and a quarter are less than the whole.
            bytes.AsSpan(count / 3, count / 4).Clear();
            byte[] packed = Lzf.Compress(bytes);
            Assert.Equal(packed, Lzf.Compress(bytes));
            var unpacked = new byte[count];
            Assert.Equal(count, Lzf.Decompress(packed, unpacked));
            Assert.Equal(bytes, unpacked);
        }
    }

    [Fact]
    public void Blocks_compressed_by_liblzf_can_be_read()
    {
        byte[] block = Convert.FromHexString("0E546865206B6565706572206F662074200D046C6967687460130073E0020FA01C602A01722E");
        var text = new byte[54];
        Assert.Equal(54, Lzf.Decompress(block, text));
        Assert.Equal("The keeper of the light keeps the light of the keeper.", Encoding.UTF8.GetString(text));

        // With one byte too little room the result is 0, not the length of a partial text.
        Assert.Equal(0, Lzf.Decompress(block, new byte[53]));
        // A block cut between two instructions is a valid shorter block, so a smaller length is
        // allowed as well as 0.
        for (int end = 1; end < block.Length; end++) Assert.InRange(Lzf.Decompress(block.AsSpan(0, end), text), 0, 53);
        // The first two bytes write a single literal. The next two ask for a copy from two bytes
        // back, where only one byte has been written.
        Assert.Equal(0, Lzf.Decompress([0, 65, 32, 1], text)); // refers to a byte before the start
    }

    /// <summary>
    /// Lets Save wrap arbitrary bytes with a correct checksum, so that a test reaches the checks
    /// behind it. It is only ever written; the content is read back as an ArchiveManifest.
    /// </summary>
    sealed class Raw : ArchiveUtils.ISerializable
    {
        public byte[] bytes = [];
        public void Serialize(BinaryWriter writer) => writer.Write(bytes);
        public void Deserialize(BinaryReader reader) => throw new NotSupportedException();
    }
}
