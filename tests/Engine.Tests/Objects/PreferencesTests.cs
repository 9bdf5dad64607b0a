using System.IO;
using Xunit;

namespace Engine.Tests;

public class PreferencesTests
{
    [Fact]
    public void Values_outlive_the_program_and_a_damaged_file_is_set_aside()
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
        Preferences.SetInt("!n", 1); // never saved

        Preferences.Open(path);
        Assert.Equal((0, float.PositiveInfinity, int.MinValue), (Preferences.GetInt("key"), Preferences.GetFloat("key"), Preferences.GetInt("!n")));
        Assert.Equal(("line\n\"ü\"", "none", ""), (Preferences.GetString("text"), Preferences.GetString("gone", "none"), Preferences.GetString("key")));

        File.WriteAllText(path, "{\"numbers\": {");
        using (LogLines log = new())
        {
            Preferences.Open(path);
            Assert.Contains("can't be read", Assert.Single(log));
        }
        Assert.Equal(5, Preferences.GetInt("!n", 5));
        Preferences.Open(null);
        Assert.Equal("{\"numbers\": {", File.ReadAllText(path + ".damaged"));
    }
}
