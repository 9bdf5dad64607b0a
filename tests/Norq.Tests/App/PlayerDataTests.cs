/*
 * Checks that PlayerData saves, loads and deletes texts as encrypted files, and that version texts
 * become numbers. PathOf repeats the naming rule of the store, the MD5 of the key inside the
 * folder UserData, so that tests can inspect or plant files without going through PlayerData.
 */
using System;
using System.IO;
using Norq.Archive;
using Norq.Utils;
using Norq.Utils.Encoding;
using Xunit;

namespace Norq.Tests;

public sealed class PlayerDataTests : IDisposable
{
    static string PathOf(string key) => Path.Combine(ArchiveManifest.PERSISTENT_DATA_PATH, "UserData", MD5.Calculate(key));

    /// <summary>
    /// The expected bytes are constants, so the device ID must be the same in each test.
    /// </summary>
    public PlayerDataTests() => Platform.BlackboardSet("hook_udid", "dev1");
    public void Dispose() => Platform.BlackboardSet("hook_udid", null);

    [Fact]
    public void Values_are_stored_encrypted_for_the_device()
    {
        PlayerData.Save("!SNS", "hello");
        Assert.Equal("B8A14D7907A4E26E8B916D87994931E2", Path.GetFileName(PathOf("!SNS")));
        // Five characters become five bytes, so nothing such as a header or padding is added.
        Assert.Equal("349B201CB9", Convert.ToHexString(File.ReadAllBytes(PathOf("!SNS"))));
        Assert.Equal("hello", PlayerData.Load("!SNS", "{}"));
        PlayerData.Save("!SNS", "");
        Assert.Equal("", PlayerData.Load("!SNS", "{}"));
        PlayerData.Delete("!SNS");
        Assert.Equal("{}", PlayerData.Load("!SNS", "{}"));
        Assert.Null(PlayerData.Load("never saved", null));
    }

    [Fact]
    public void Values_of_an_earlier_run_can_be_read_and_deleted()
    {
        Directory.CreateDirectory(Path.GetDirectoryName(PathOf("a"))!);
        File.WriteAllBytes(PathOf("a"), Convert.FromHexString("349B201CB9"));
        // "a" and "A" hash to different file names, so deleting one key must leave the other.
        File.WriteAllBytes(PathOf("A"), Convert.FromHexString("349B201CB9"));
        Assert.Equal("hello", PlayerData.Load("a", null));
        PlayerData.Delete("A");
        Assert.False(File.Exists(PathOf("A")));
        Assert.True(File.Exists(PathOf("a")));
    }

    /// <summary>
    /// Each further part multiplies the number so far by 100 and is added: 1.20.300 gives (1 * 100
    /// + 20) * 100 + 300 = 12300. A part above 99 therefore carries into the one before it.
    /// </summary>
    [Theory]
    [InlineData("1.2.3", 10203)]
    [InlineData("1.20.300", 12300)]
    [InlineData("10.11.12", 101112)]
    [InlineData("1.2.3.4", 1020304)]
    [InlineData("7", 7)]
    public void Versions_are_parsed_to_comparable_numbers(string text, int version) => Assert.Equal(version, Envs.ParseBundleVersion(text));

    [Theory]
    [InlineData("1..2")]
    [InlineData("")]
    [InlineData("1.-2")]
    public void Malformed_versions_are_refused(string text) => Assert.Throws<FormatException>(() => Envs.ParseBundleVersion(text));
}
