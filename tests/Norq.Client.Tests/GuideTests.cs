using System.IO;
using System.Text.RegularExpressions;
using Engine;
using Norq.Archive;
using Norq.Pack;
using Xunit;

namespace Norq.Client.Tests;

/// <summary>Packs and plays the first example of the guide, with the files from the guide's own text.</summary>
public class GuideTests
{
    static string Source(string name) => Path.Combine(Repository.Folder, "content", name);

    [Fact]
    public void The_hero_of_the_guides_first_example_walks_to_the_clicked_position()
    {
        using var folder = new TempFolder();
        folder.Write("package/config", "{}");
        folder.Write("texts/common.tsv", File.ReadAllText(Source("texts/common.tsv")));
        folder.Write("assets/Localizations/Index.json", File.ReadAllText(Source("assets/Localizations/Index.json")));
        File.WriteAllBytes(folder.Write("assets/house/Hero.png", ""), new Texture2D(120, 240).EncodePng());

        // In the guide, a line that begins with a file name introduces the content of this file. For Setup.lua, the guide only contains the
        // line that has to be changed.
        foreach (Match file in Regex.Matches(File.ReadAllText(Source("README.md")), @"(?m)^`([\w/]+\.\w+)`.*:\n\n((?: {4}.*\n|\n(?= {4}))+)"))
        {
            (string name, string text) = (file.Groups[1].Value, Regex.Replace(file.Groups[2].Value, "(?m)^ {4}", ""));
            if (name == "scripts/Setup.lua") text = Regex.Replace(File.ReadAllText(Source(name)), "(?m)^local SCENE, GAME = .*\n", text);
            folder.Write(name, text);
        }

        using var device = new Device();
        Packer.Pack(folder.Path, device[""], update: true);
        device.Balance.MinorVersion = () => ArchiveManifest.Load(device[Packer.REMOTE])!.minorVersion;

        device.Run(() =>
        {
            Device.Until(() => SceneObject.Find("Hero") is not null && Device.Screen == null);
            Transform hero = SceneObject.Find("Hero")!.transform;
            Vector3 goal = SceneObject.Find("Eye")!.GetComponent<Camera>()!.ScreenToWorldPoint(new(Window.width * 0.8f, Window.height * 0.3f, 10));
            TestInput.Click(Window.width * 0.8f, Window.height * 0.3f);
            TestEngine.Frame(0.5f);
            Assert.InRange(hero.position.x, 0.5f, goal.x - 0.5f);
            for (int i = 0; i < 20; i++) TestEngine.Frame(0.5f);
            Assert.Equal(0, (goal - hero.position).magnitude, 0.01f);
        });
    }
}
