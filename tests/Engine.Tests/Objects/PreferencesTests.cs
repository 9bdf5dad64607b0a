using System.Diagnostics;
using System.IO;
using Xunit;

namespace Engine.Tests;

public class PreferencesTests
{
    [Fact]
    public void Values_are_saved_and_a_damaged_file_is_renamed()
    {
        using TempFolder folder = new();
        string path = folder["new/preferences.json"];
        Preferences.Open(path);
        Preferences.SetInt("key", 7);
        Preferences.SetFloat("key", float.PositiveInfinity);
        Preferences.SetInt("!n", int.MinValue);
        Preferences.SetString("text", "line\n\"ü\"");
        Preferences.SetString("gone", "x");
        Preferences.DeleteKey("gone");
        Preferences.Save();
        Preferences.SetInt("!n", 1); // lost, because it is never saved

        Preferences.Open(path);
        Assert.Equal((0, int.MinValue), (Preferences.GetInt("key"), Preferences.GetInt("!n")));
        Assert.Equal(float.PositiveInfinity, Preferences.GetFloat("key"));
        Assert.Equal(("line\n\"ü\"", ""), (Preferences.GetString("text"), Preferences.GetString("key")));
        Assert.Equal("none", Preferences.GetString("gone", "none"));

        // Another instance of the program writes the file in the meantime.
        File.WriteAllText(path, """{"numbers": {"volume": 0.5, "key": 2}, "integers": {"!n": 3}, "texts": {"text": "theirs"}}""");
        Preferences.SetString("key", "ours");
        // The key already has this value in this instance of the program. So nothing changes, and saving keeps the other instance's value.
        Preferences.SetInt("!n", int.MinValue);
        Preferences.DeleteKey("text");
        Preferences.Save();
        Preferences.Open(path);
        Assert.Equal((0.5f, 3), (Preferences.GetFloat("volume"), Preferences.GetInt("!n")));
        Assert.Equal(("ours", 0, "none"), (Preferences.GetString("key"), Preferences.GetFloat("key"), Preferences.GetString("text", "none")));

        File.WriteAllText(path, "{\"texts\": {\"text\": null}}");
        Preferences.Open(path);
        Assert.Equal("none", Preferences.GetString("text", "none"));
        foreach (string damaged in (string[])["{\"numbers\": null}", "[]", "{\"numbers\": {"])
        {
            File.WriteAllText(path, damaged);
            using LogLines log = new();
            Preferences.Open(path);
            Assert.Contains("can't be read", Assert.Single(log));
            Assert.Equal((5, 0), (Preferences.GetInt("!n", 5), Preferences.GetFloat("key")));
        }
        Assert.Equal("{\"numbers\": {", File.ReadAllText(path + ".damaged"));

        File.WriteAllText(path, "{");
        File.Delete(path + ".damaged");
        Directory.CreateDirectory(path + ".damaged"); // so the damaged file can't be renamed
        using (LogLines log = new())
        {
            Preferences.Open(path);
            Assert.Contains("can't be read", Assert.Single(log));
        }
        File.Delete(path);

        Directory.CreateDirectory(path); // a directory in place of the file, so nothing can be written
        File.Delete(path + ".lock");
        // The lock file can't be opened either, as on a disk that has become read-only.
        File.CreateSymbolicLink(path + ".lock", path + ".lock");
        Preferences.SetInt("!n", 8);
        using (LogLines log = new())
        {
            long start = Stopwatch.GetTimestamp();
            Preferences.Save();
            Assert.InRange(Stopwatch.GetElapsedTime(start).TotalSeconds, 0, 0.9); // without waiting for another instance of the program
            Assert.Contains("can't be written", Assert.Single(log));
        }
        Directory.Delete(path);
        Preferences.Save();
        Preferences.Open(path);
        Assert.Equal(8, Preferences.GetInt("!n"));
        Preferences.Open(null);
    }
}
