/*
 * Checks how texts, fonts and sprites follow the chosen language. Open builds a small archive on
 * disk from a bundle and text tables, opens it, and returns an initialised LocalizationSystem with
 * assets that the archive hands out. Tests that use it create a ContentFolders first and keep it
 * until they end, then set a locale, because texts aren't found before that. Results are read from
 * the system itself or from components in a scene. The last test does without this archive and
 * uses the game's own resources.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Reflection;
using Engine;
using Engine.UI;
using Norq.Archive;
using Norq.Localization;
using Norq.Tests.App;
using Text;
using Xunit;

namespace Norq.Tests.Content;

public class LocalizationTests
{
    /// <summary>
    /// A null format means that the text has no usable placeholder. Plain placeholders are numbered
    /// from 0 in the order they appear, while explicit positions count from 1, so %2$s becomes item
    /// 1. A position of two digits isn't recognised, a doubled percent sign isn't an escape, and
    /// next to a plain placeholder %1$s stays as it is.
    /// </summary>
    [Theory]
    [InlineData("%d of %s", "{0:d} of {1:s}")]
    [InlineData("%2$s %1$d", "{1:s} {0:d}")]
    [InlineData("%%d", "%{0:d}")]
    [InlineData("%10$s", null)]
    [InlineData("%d %1$s", "{0:d} %1$s")]
    [InlineData("100% {0}", null)]
    public void Placeholders_become_format_items(string text, string? format)
    {
        // Both methods must agree on whether there is a placeholder, and found must be null when
        // the conversion reports false.
        Assert.Equal(format is not null, LocalizationUtil.TryGetFormatFromPattern(text, out string? found));
        Assert.Equal(format, found);
        Assert.Equal(format is not null, LocalizationUtil.HasPattern(text));
    }

    /// <summary>
    /// Builds the binary form of a table: a 16-bit count, then the strings as BinaryWriter stores
    /// them, with the length in front. Table("Hello") therefore has 2 + 1 + 5 = 8 bytes. Keys and
    /// texts are in separate tables and belong together by position.
    /// </summary>
    static byte[] Table(params string[] texts)
    {
        var stream = new MemoryStream();
        var writer = new BinaryWriter(stream);
        writer.Write((ushort)texts.Length);
        foreach (string text in texts) writer.Write(text);
        return stream.ToArray();
    }

    /// <summary>Opens an archive with English and German texts, fonts and a sprite.</summary>
    static (LocalizationSystem system, FontAsset font, FontAsset own, FontAsset fallback, Material material) Open()
    {
        string folder = ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH;
        // The tests need this font file on the machine. One file serves for three assets, which
        // are told apart by their names.
        byte[] file = File.ReadAllBytes("/usr/share/fonts/truetype/noto/NotoSans-Bold.ttf");
        FontAsset font = FontAsset.FromFile(file), own = FontAsset.FromFile(file), fallback = FontAsset.FromFile(file);
        (font.name, own.name, fallback.name) = ("font", "own", "fallback");
        Material material = new(Shader.Find("Engine/Text")), ownMaterial = new(material);
        // The private field is set by reflection so that the font's own material is the one listed
        // in the localized materials below. If the field gets another name, GetField returns null
        // and this line throws.
        typeof(FontAsset).GetField("_material", BindingFlags.NonPublic | BindingFlags.Instance)!.SetValue(font, material);
        // The names in localizations are the aliases under which the archive offers the fonts of
        // each language, see the "English" and "German" entries below.
        var localized = new LocalizationData.Font { font = font, fallback = fallback, materials = [material], localizations = ["English", "German"] };
        var data = new LocalizationData { locales = ["en", "de"], fonts = [localized] };
        var sprites = new SpriteAsset { sprites = [Sprite.Create(new Texture2D(4, 4), new Rect(0, 0, 4, 4), Vector2.zero)] };

        BundleSet set = new();
        List<ArchiveAddressableManifestItem> addressables = [];
        // The hash must be made from the same name under which the bundle's bytes are written
        // below, or the addressables point to a bundle that isn't there.
        ulong bundle = ContentFolders.HashOf("texts");
        foreach ((string name, string alias, Engine.Object asset) in new (string, string, Engine.Object)[]
        {
            ("Localizations/Index", "", data), ("Atlas.asset", "", sprites),
            ("en", "English", new LocalizationFontData { font = own, materials = [ownMaterial] }),
            ("de", "German", new LocalizationFontData { font = own }),
            ("font", "", font), ("own", "", own), ("fallback", "", fallback), ("material", "", material), ("ownMaterial", "", ownMaterial),
        })
        {
            set.Add(bundle, name, asset);
            addressables.Add(new() { archive = bundle, address = name, addressable = name, aliase = alias });
        }
        // The index has the key GREET twice, once with spaces around it. The tests expect " Hello
        // " for LC_GREET and not "twice", so keys are trimmed, the first of two equal keys wins,
        // and the spaces of the text itself are kept.
        ArchiveManifestItem[] items =
        [
            ContentFolders.Write(folder, "texts", set.Write()[bundle].Bytes),
            ContentFolders.Write(folder, "common_text.nqi.bytes", Table(" GREET ", "GREET", "COUNT", "TROOP_7")),
            ContentFolders.Write(folder, "common_text.en.nqt.bytes", Table(" Hello ", "twice", "%d of %s", "Archers")),
            ContentFolders.Write(folder, "common_text.de.nqt.bytes", Table("Hallo", "doppelt", "%d von %s", "Bogen")),
        ];
        ArchiveSystem archive = ContentFolders.OpenArchive(addressables, items);
        var system = new LocalizationSystem();
        system.OnInitialize();
        // Tests compare with what the archive loads, so the assets are fetched by name instead of
        // returning the locals from above.
        FontAsset Font(string name) => archive.Get<FontAsset>(archive.Load(name))!;
        return (system, Font("font"), Font("own"), Font("fallback"), archive.Get<Material>(archive.Load("material"))!);
    }

    [Fact]
    public void Texts_come_from_the_patch_then_from_the_archive() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        (LocalizationSystem system, _, _, _, _) = Open();
        // Before a locale is set, the system reports "cn" and answers a request for a text with
        // "EMPTY".
        Assert.Equal(("cn", "EMPTY"), (system.GetLocale(), system.GetText("LC_GREET")));
        system.GenerateCsvPathTable("gone\u0002with the locale");
        system.SetLocale("EN");
        Assert.Equal(("en", " Hello ", false), (system.GetLocale(), system.GetText("LC_GREET"), system.Contains("gone")));
        // The patch has three entries. The later LC_GREET replaces the earlier one, its extra
        // field "three" is ignored, and B is skipped because it has no text. The result "two" also
        // hides " Hello " from the archive.
        system.GenerateCsvPathTable("LC_GREET\u0002one\u0001B\u0001LC_GREET\u0002two\u0002three");
        Assert.Equal(("two", false), (system.GetText("LC_GREET"), system.TryGetText("B", out _)));
        Assert.ThrowsAny<IOException>(() => system.SetLocale("fr"));
        // After the failed change neither the patched text nor the English one is left, so a
        // caller can't go on with the previous language.
        Assert.False(system.Contains("LC_GREET"));
    });

    [Fact]
    public void A_missing_text_and_a_damaged_table_are_reported_by_name() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        LocalizationSystem system = Open().system;
        system.SetLocale("en");
        // The log is captured after the locale is set, so it holds just the lines caused by the
        // missing text.
        using var log = new LogLines();
        SceneObject made = SceneObject.CreateTemplate("text", typeof(RectTransform));
        made.AddComponent<RichTextUI>();
        made.AddComponent<LocalizationText>().id = "LC_GREAT";
        // Three components and the direct call below ask for the same missing key, yet a single
        // line may be logged.
        for (int i = 0; i < 3; i++) Engine.Object.Instantiate(made);
        Assert.Equal("EMPTY", system.GetText("LC_GREAT"));
        Assert.Equal("[Localization] There is no text \"LC_GREAT\" in \"en\".", Assert.Single(log));

        // Five of the 8 bytes remain: the count 1, the length 5 and "He". The count promises a
        // text that can't be read completely, hence "only 0 texts". Setting "en" again must read
        // the file again, although it is the current locale.
        ContentFolders.Write(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, "common_text.en.nqt.bytes", Table("Hello")[..5]);
        string message = Assert.Throws<InvalidDataException>(() => system.SetLocale("en")).Message;
        Assert.Equal("common_text.en.nqt.bytes is damaged: only 0 texts can be read.", message);
    });

    [Fact]
    public void Fonts_are_replaced_by_those_of_the_language_and_restored_later() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        (LocalizationSystem system, FontAsset font, FontAsset own, FontAsset fallback, Material material) = Open();
        var panel = new SceneObject("panel", typeof(RectTransform));
        RichTextUI Add(Material? textMaterial)
        {
            var text = new SceneObject("text", typeof(RectTransform)).AddComponent<RichTextUI>();
            text.transform.SetParent(panel.transform);
            (text.font, text.sharedMaterial) = (font, textMaterial);
            // The texts are inactive, so the update of the panel must also reach children that
            // aren't shown.
            text.sceneObject.SetActive(false);
            return text;
        }
        // These are the three cases of a material: one that is listed for the font, a copy that
        // isn't listed, and none.
        RichTextUI known = Add(material), other = Add(new Material(material)), plain = Add(null);
        FontAsset signs = FontAsset.FromFile([]);
        own.AddFallback(fallback); // the font's author may have added it already
        own.AddFallback(signs);
        font.AddFallback(signs); // removed by SetLocale, because it would have priority over the common fallback
        system.SetLocale("en");
        Assert.Equal([fallback], font.fallbacks);
        // The common fallback is appended even though the font has it already, and the author's
        // own entries keep their places before it.
        Assert.Equal([fallback, signs, fallback], own.fallbacks);
        Assert.Single(SpriteAsset.standard.fallbacks);
        system.UpdateRichTextFont(panel);
        Assert.Equal((own, "ownMaterial"), (known.font, known.sharedMaterial!.name));
        Assert.Equal((own, "ownMaterial"), (plain.font, plain.sharedMaterial!.name));
        // There is no counterpart for an unlisted material, so this text keeps its authored font
        // as well.
        Assert.Equal(font, other.font);
        // The copy is made while its source shows the replaced font. It must still find its way
        // back to the authored font below.
        RichTextUI copy = Engine.Object.Instantiate(known, panel.transform)!, named = Add(known.sharedMaterial);
        named.font = own; // set explicitly by an author, such as for the name of the language itself
        system.SetLocale("de"); // German has this font, but no such material
        system.UpdateRichTextFont(panel);
        Assert.Equal((own, plain.standardMaterial), (plain.font, plain.sharedMaterial));
        system.Clear();
        // The two lists held four entries after English was set. Joined, they must be down to two,
        // so what SetLocale added doesn't pile up with each language.
        Assert.Equal([fallback, signs], font.fallbacks.Concat(own.fallbacks));
        Assert.Empty(SpriteAsset.standard.fallbacks);
        system.UpdateRichTextFont(panel); // restores the authored fonts, because the next language may have none
        Assert.Equal((font, material), (known.font, known.sharedMaterial));
        // The copy returns to the font that its source had before the replacement, while the font
        // that was set explicitly stays.
        Assert.Equal((font, own, font), (copy.font, named.font, plain.font));
    });

    [Fact]
    public void Components_show_the_text_of_their_key_and_fill_placeholders() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        Open().system.SetLocale("en");
        (LocalizationText, RichTextUI) Add(string id)
        {
            // The key is set on a template, so it is already there when the instance starts and
            // looks up its text.
            SceneObject made = SceneObject.CreateTemplate("text", typeof(RectTransform));
            made.AddComponent<RichTextUI>();
            made.AddComponent<LocalizationText>().id = id;
            SceneObject shown = Engine.Object.Instantiate(made)!;
            return (shown.GetComponent<LocalizationText>()!, shown.GetComponent<RichTextUI>()!);
        }
        (_, RichTextUI greeting) = Add("LC_GREET");
        Assert.Equal(" Hello ", greeting.text);
        (LocalizationText troop, RichTextUI troopName) = Add("LC_TROOP_%d");
        // The placeholder is in the key here, not in the text. Nothing is shown until Bind(7)
        // turns the key into LC_TROOP_7, and Bind returns the component so that calls can be
        // chained.
        Assert.Equal("", troopName.text);
        Assert.Same(troop, troop.Bind(7));
        Assert.Equal("Archers", troopName.text);
        (LocalizationText count, RichTextUI counted) = Add("LC_COUNT");
        // The text "%d of %s" stays hidden until its values are known. It needs two, so Format
        // with one value throws.
        Assert.Equal("", counted.text);
        Assert.Throws<FormatException>(() => count.Format(5));
        count.Format(5, "ten");
        Assert.Equal("5 of ten", counted.text);

        var row = new SceneObject("row", typeof(RectTransform));
        // The row is inactive while it gets its key and values, so the component must keep them
        // until it is activated. The key becomes LC_COUNT, and its text then takes 5 and "ten".
        row.SetActive(false);
        RichTextUI filled = row.AddComponent<RichTextUI>();
        LocalizationText label = row.AddComponent<LocalizationText>();
        label.id = "LC_%s";
        label.Bind("COUNT")!.Format(5, "ten");
        row.SetActive(true);
        Assert.Equal("5 of ten", filled.text);
    });

    [Fact]
    public void Images_show_the_sprite_of_the_language_when_they_are_enabled() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        LocalizationSystem system = Open().system;
        static Sprite Draw() => Sprite.Create(new Texture2D(4, 4), new Rect(0, 0, 4, 4), Vector2.zero);
        Sprite english = Draw(), german = Draw();
        Image title = new SceneObject("title", typeof(RectTransform)).AddComponent<Image>();
        LocalizationSprite localized = title.sceneObject.AddComponent<LocalizationSprite>();
        localized.items = [new() { Locale = "en", Sprite = english }, new() { Locale = "de", Sprite = german }];
        List<Sprite?> shown = [];
        foreach (string locale in (string[])["de", "en"])
        {
            system.SetLocale(locale);
            // The sprite is chosen when the component is enabled, so it is switched off and on
            // after the change of locale.
            localized.enabled = false;
            localized.enabled = true;
            shown.Add(title.sprite);
        }
        Assert.Equal([german, english], shown);
    });

    [Fact]
    public void The_start_screen_has_texts_in_all_languages_of_the_game() => TestEngine.Run(() =>
    {
        Game.OpenResources();
        var system = new LocalizationSystem();
        foreach (string locale in (string[])["en", "cn", "jp"])
        {
            system.SetImmutableLocale(locale);
            Assert.True(system.Contains("LC_WARNING"));
        }

        // A character that no font has is drawn as a box, not left out.
        var text = new SceneObject("text", typeof(RectTransform)).AddComponent<RichTextUI>();
        text.transform.SetParent(new SceneObject("canvas", typeof(Canvas)).transform, false);
        (text.text, text.fontSize) = ("\uE000", 40);
        // The text must have been laid out and drawn before its rectangle and the pixels can be
        // read.
        TestEngine.Frame();
        Assert.True(text.TryGetCharacterRect(0, out Rect rect));
        // The rectangle is relative to the text, which sits at the centre of the screen, so half
        // the screen size is added to get pixels.
        Vector2 centre = new Vector2(TestEngine.WIDTH, TestEngine.HEIGHT) / 2 + rect.center;
        // Scans one row of pixels through the middle of the character. The sides of a box cross
        // this row, while a character that was left out would leave it dark.
        Assert.Contains(Enumerable.Range((int)(centre.x - rect.width / 2), (int)rect.width),
            x => TestEngine.Pixel(x, (int)centre.y).r > 100);
    });
}
