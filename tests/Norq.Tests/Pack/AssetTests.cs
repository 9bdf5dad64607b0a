/*
 * Checks the packer from end to end: small JSON, text, image, sound, video and shader sources go
 * in, and the tests look at the loaded bundles, at the log or at the exception's message. The
 * constructor fills a temporary content folder with a few recipes, a scene and some resources; a
 * test adds or overwrites files there and then calls Pack. Downloadable bundles end up in
 * output/remote and built-in resources in output/package. Tests that load assets run inside
 * TestEngine.Run, and those that use the scene's callbacks step it with TestEngine.Frame. Recipe,
 * Step and Cook are the stored types that the sources name by their full type names.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Text;
using Engine;
using Engine.U2D;
using Engine.Video;
using Norq.Archive;
using Norq.Localization;
using Norq.Pack;
using Norq.Tests.Content;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Pack;

[Stored]
public sealed partial class Recipe : DataAsset
{
    /// <summary>
    /// The value isn't 0, so that a source which writes 0 can be told from one which omits the
    /// field. Butter in bread.json writes "minutes": 0 and must be loaded with 0, not with 1.
    /// </summary>
    public float minutes = 1;
    public byte[] picture = [];
    public List<Recipe> sides = [];
    /// <summary>
    /// Shared fields let several places refer to one Step. In soup.json first.next is "$serve" and
    /// last is the object with that id, so after loading both must be the same instance, not two
    /// equal copies.
    /// </summary>
    [Shared] public Step? first, last;
    public GenericDictionary<string, int> prices = new();
}

[Stored]
public partial class Step
{
    public string text = "";
    [Shared] public Step? next;
}

/// <summary>Records when it is created, enabled, started and destroyed.</summary>
[Stored]
public sealed partial class Cook : Component
{
    /// <summary>
    /// The list is static, so all cooks write to it and it outlives a test. A test has to clear it
    /// just before the steps whose events it compares.
    /// </summary>
    public static readonly List<string> s_events = [];

    public Recipe? recipe;
    public Transform? oven;
    public Cook? helper;

    /// <summary>
    /// The helper's name is part of the entry to show that references are already set when OnCreate
    /// runs: Chef reports "Boy helps" before Boy itself has been created.
    /// </summary>
    protected override void OnCreate() => s_events.Add($"{name} created, {helper?.name ?? "nobody"} helps");
    protected override void OnEnable() => s_events.Add($"{name} enabled");
    protected override void OnStart() => s_events.Add($"{name} started");
    protected override void OnDestroy() => s_events.Add($"{name} destroyed");
}

public sealed class AssetTests : IDisposable
{
    /// <summary>
    /// xUnit makes a new AssetTests for each test case, also for each InlineData, so no case sees
    /// the files that another one wrote or packed.
    /// </summary>
    readonly TempFolder _folder = new();

    /// <summary>
    /// The content written here must be valid as a whole, since every call of Pack includes it. A
    /// fault in it would break even the tests that are about something else.
    /// </summary>
    public AssetTests()
    {
        _folder.Write("content/package/config", "{}");
        _folder.Write("content/package/check.bin", "0");
        // The source tries several things at once: a comment, a trailing comma, bytes taken from a
        // neighbouring file, an id used before its definition, and a recipe that lists itself
        // among its sides.
        _folder.Write("content/assets/food/soup.json", """
            {
              // an id may be used before the object that defines it
              "$type": "Norq.Tests.Pack.Recipe", "minutes": 12.5, "picture": { "$file": "soup.txt" }, "sides": ["@food/bread", "@food/soup"],
              "first": { "$type": "Norq.Tests.Pack.Step", "text": "boil", "next": "$serve" },
              "prices": { "list": [{ "Key": "cup", "Value": 2 }] },
              "last": { "$id": "serve", "$type": "Norq.Tests.Pack.Step", "text": "serve" },
            }
            """);
        _folder.Write("content/assets/food/soup.txt", "soup");
        // Butter is defined inside its parent and so has no file of its own. Its name comes from
        // the "name" entry, whereas soup and bread are named after their files.
        _folder.Write("content/assets/food/bread.json", """
            { "$type": "Norq.Tests.Pack.Recipe", "sides": [
              { "$type": "Norq.Tests.Pack.Recipe", "name": "butter", "minutes": 0 }] }
            """);
        // A reference with "#" is a path that starts at the scene's roots. After a colon it may
        // name a component: "#Room/Oven" gives the transform, and
        // "#Room/Oven/Boy:Norq.Tests.Pack.Cook" gives Boy's Cook. Chef, the first root, refers to
        // objects of the second root, which come later in the source.
        _folder.Write("content/assets/rooms/Kitchen.json", """
            { "roots": [
              { "name": "Chef", "at": [1, 2, 3],
                "Norq.Tests.Pack.Cook": { "recipe": "@food/soup", "oven": "#Room/Oven", "helper": "#Room/Oven/Boy:Norq.Tests.Pack.Cook" } },
              { "name": "Room", "layer": 4, "children": [
                { "name": "Oven", "angles": [0, 90, 0], "children": [ { "name": "Boy", "Norq.Tests.Pack.Cook": {} } ] } ] } ] }
            """);
        _folder.Write("content/resources/_Mask.json", """{ "children": [ { "name": "Inner", "active": false } ] }""");
        _folder.Write("content/resources/notes.txt", "words");
        // The columns are separated by tabs: the key, then one column for each language. Here "en"
        // is the only language, so one table is expected beside the index.
        _folder.Write("content/resources/_Fonts/start_text.tsv", "key\ten\nYES\tYes\n");
    }

    public void Dispose() => _folder.Dispose();

    /// <summary>Packs the content. Returns the folder of the release.</summary>
    string Pack()
    {
        // A test may call this more than once. The second call writes to the same output folder,
        // which lets a test pack a good file first and a damaged one afterwards.
        Packer.Pack(_folder["content"], _folder["output"]);
        return _folder["output/remote"];
    }

    [Fact]
    public void Components_of_a_packed_scene_receive_their_callbacks_in_order() => TestEngine.Run(() =>
    {
        string release = Pack();
        // The verifier returns a list of complaints, so an empty list means that the release is
        // intact. The test of damaged bundles shows the opposite case.
        Assert.Empty(Verifier.Verify(release));
        // Both bundles are loaded before the scene, because Chef in the rooms bundle refers to the
        // soup in the food bundle.
        Bundle food = Bundle.Load(ContentFolders.PathIn(release, "Assets/food"));
        Bundle rooms = Bundle.Load(ContentFolders.PathIn(release, "Assets/rooms"));
        Recipe soup = food.LoadAsset<Recipe>("food/soup")!;
        Assert.Equal((12.5f, "soup"), (soup.minutes, soup.name));
        Assert.Equal("soup"u8.ToArray(), soup.picture);
        Assert.Equal(2, soup.prices["cup"]);
        // Soup is its own second side. The reference has to lead back to the loaded asset instead
        // of being unfolded without end.
        Assert.Equal([food.LoadAsset<Recipe>("food/bread")!, soup], soup.sides);
        Assert.Equal(("butter", 0), (soup.sides[0].sides[0].name, soup.sides[0].sides[0].minutes));
        Assert.Equal("serve", soup.last!.text);
        Assert.Same(soup.last, soup.first!.next);

        Cook.s_events.Clear();
        SceneLoad load = Scene.LoadAsync("Kitchen", additive: true);
        while (!load.isDone) TestEngine.Frame();
        // The expected list also holds the OnStart entries, so one more frame runs after the load
        // is done and before the comparison.
        TestEngine.Frame();
        // The callbacks go through the scene in phases: all cooks are created, then all are
        // enabled, then all are started. Within a phase Chef comes first, as he is in the first
        // root and Boy is below the second.
        Assert.Equal(["Chef created, Boy helps", "Boy created, nobody helps", "Chef enabled", "Boy enabled", "Chef started", "Boy started"],
            Cook.s_events);

        SceneObject[] roots = Scene.Find("Kitchen").GetRootObjects();
        Cook chef = roots[0].GetComponent<Cook>()!;
        Assert.Equal((soup, new Vector3(1, 2, 3), 4), (chef.recipe, chef.transform.position, roots[1].layer));
        Assert.Same(roots[1].transform.Find("Oven"), chef.oven);
        // The oven's angles of [0, 90, 0] are a quarter turn about the y axis, which takes the
        // forward direction from (0, 0, 1) to (1, 0, 0).
        Assert.True(chef.oven!.forward == new Vector3(1, 0, 0));

        Cook.s_events.Clear();
        // The twin is a copy of Room, so it has a Boy of its own, who is created and enabled at
        // once. Chef moves from the scene into the twin and must be destroyed with it, while the
        // Boy of the scene must not appear in the list.
        SceneObject twin = Object.Instantiate(roots[1])!;
        chef.transform.SetParent(twin.transform);
        Object.Destroy(twin);
        // Destroy takes effect during the frame and not at the call. That is why the new Boy is
        // still started before he is destroyed.
        TestEngine.Frame();
        Assert.Equal(["Boy created, nobody helps", "Boy enabled", "Boy started", "Boy destroyed", "Chef destroyed"], Cook.s_events);
        // A scene that has been loaded doesn't depend on its bundle any longer, so it must stay
        // loaded after this.
        rooms.Unload();
        Assert.True(Scene.Find("Kitchen").isLoaded);
    });

    [Fact]
    public void Shaders_can_include_files_of_their_folder() => TestEngine.Run(() =>
    {
        // Crust calls baked(), which only Tones defines. SetPass can thus succeed only if the
        // include was resolved to the file in the same folder.
        _folder.Write("content/assets/food/Crust.glsl", """
            #shader Food/Crust
            #include Screen
            #include Tones
            #ifdef FRAGMENT
            out vec4 color;
            void main() { color = baked(); }
            #endif
            """);
        _folder.Write("content/assets/food/Tones.glsl", "vec4 baked() { return vec4(1, 0.5, 0, 1); }\n");
        Bundle food = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food"));
        Assert.True(new Material(food.LoadAsset<Shader>("food/Crust")).SetPass(0));
        // Tones has no #shader line. It is text for other shaders to include and doesn't become an
        // asset that can be loaded.
        Assert.Null(food.LoadAsset<Shader>("food/Tones"));

        _folder.Write("content/assets/food/Tones.glsl", "\n#property _Heat hot\n");
        Assert.Contains("food/Crust.glsl: Tones line 2: '#property _Heat hot' can't be read", Assert.Throws<InvalidDataException>(Pack).Message);
    });

    [Fact]
    public void A_sprite_without_a_rectangle_shows_the_whole_texture() => TestEngine.Run(() =>
    {
        // The image is 3 x 2 pixels with four bytes each, which makes the 24 bytes. The sprite
        // gives no "rect", so its rectangle must become (0, 0, 3, 2).
        File.WriteAllBytes(_folder["content/assets/food/plate.png"], ImageCodec.EncodePng(new byte[24], 3, 2));
        _folder.Write("content/assets/food/Dish.json", """{ "$type": "Engine.Sprite", "texture": "@food/plate" }""");
        Assert.Equal(new Rect(0, 0, 3, 2), Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food")).LoadAsset<Sprite>("food/Dish")!.textureRect);
    });

    [Fact]
    public void Sprites_of_an_atlas_are_found_by_name() => TestEngine.Run(() =>
    {
        File.WriteAllBytes(_folder["content/assets/food/plate.png"], ImageCodec.EncodePng(new byte[24], 3, 2));
        _folder.Write("content/assets/food/Dish.json", """{ "$type": "Engine.Sprite", "texture": "@food/plate" }""");
        // One sprite is a reference to an asset and the other is defined in place, and both must
        // be found. Dish is 3 wide, the full texture, and Rim is 1 wide because of its "rect". An
        // unknown name gives null.
        _folder.Write("content/assets/food/Icons.json", """
            { "$type": "Engine.U2D.SpriteAtlas", "sprites": [
              "@food/Dish", { "$type": "Engine.Sprite", "name": "Rim", "texture": "@food/plate", "rect": [0, 0, 1, 2] } ] }
            """);
        SpriteAtlas icons = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food")).LoadAsset<SpriteAtlas>("food/Icons")!;
        Assert.Equal((3f, 1f, null), (icons.GetSprite("Dish")!.rect.width, icons.GetSprite("Rim")!.rect.width, icons.GetSprite("Cup")));
    });

    [Fact]
    public void Missing_normals_of_a_mesh_are_calculated() => TestEngine.Run(() =>
    {
        // The corners go from (0, 0, 0) over (0, 1, 0) to (1, 0, 0). The cross product of the two
        // edges from the first corner is (0, 0, -1), so each normal must point back; the opposite
        // winding would give forward.
        _folder.Write("content/assets/food/Slice.json",
            """{ "$type": "Engine.Mesh", "vertices": [[0, 0, 0], [0, 1, 0], [1, 0, 0]], "indices": [0, 1, 2] }""");
        Mesh slice = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food")).LoadAsset<Mesh>("food/Slice")!;
        Assert.Equal([Vector3.back, Vector3.back, Vector3.back], slice.normals);
    });

    [Fact]
    public void Quads_of_a_mesh_are_split_into_triangles() => TestEngine.Run(() =>
    {
        // The first four indices are one quad and the last three are a separate triangle. The quad
        // 0, 1, 2, 3 becomes the triangles 0, 1, 2 and 0, 2, 3.
        _folder.Write("content/assets/food/Tray.json", """
            { "$type": "Engine.Mesh", "vertices": [[0, 0, 0], [0, 1, 0], [1, 1, 0], [1, 0, 0]], "indices": [0, 1, 2, 3, 0, 2, 3],
              "subMeshes": [{ "start": 0, "count": 4, "topology": "Quads" }, { "start": 4, "count": 3 }] }
            """);
        Mesh tray = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food")).LoadAsset<Mesh>("food/Tray")!;
        Assert.Equal([0, 1, 2, 0, 2, 3], tray.triangles);
        // The first part grows from four indices to six when it is split, so the source's start of
        // 4 no longer fits the second part. It must still yield its own three indices.
        Assert.Equal([0, 2, 3], tray.GetIndices(1).ToArray());
    });

    /// <summary>If a vertex's weights added up to less than 1, the missing weight would pull it towards the world's origin.</summary>
    [Fact]
    public void Bone_weights_of_each_vertex_are_normalized() => TestEngine.Run(() =>
    {
        // The first vertex has weights that add up to 0.99. The second names a bone but gives no
        // weight at all, so its sum is 0 and can't simply be scaled up to 1.
        _folder.Write("content/assets/food/Glove.json", """
            { "$type": "Engine.Mesh", "vertices": [[0, 0, 0], [0, 1, 0]], "indices": [],
              "boneWeights": [{ "bone1": 1, "bone2": 2, "weight0": 0.33, "weight1": 0.33, "weight2": 0.33 }, { "bone0": 2 }] }
            """);
        Mesh glove = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food")).LoadAsset<Mesh>("food/Glove")!;
        // Besides the packed weights, a second set is assigned by code: one vertex with a sum of
        // 0.99 and one with a sum of 0. Both sets go through the boneWeights property and are
        // checked as it returns them.
        foreach (BoneWeight[] weights in (BoneWeight[][])[glove.boneWeights, [new() { weight0 = 0.5f, weight3 = 0.49f }, default]])
        {
            glove.boneWeights = weights;
            Assert.All(glove.boneWeights, static one => Assert.Equal(1, one.weight0 + one.weight1 + one.weight2 + one.weight3, 1e-6f));
        }
    });

    /// <summary>The font must keep the zero-width joiner, although the "characters" of its JSON asset don't include it.</summary>
    [Fact]
    public void A_reduced_font_keeps_the_joiner_between_letters() => TestEngine.Run(() =>
    {
        // The range is in hexadecimal: U+0D80 to U+0DFF. The joiner, U+200D, is outside it, so a
        // font reduced to just this range would lack it.
        _folder.Write("content/assets/food/Sinhala.json", """
            { "$type": "Text.FontAsset", "file": { "$font": "fonts-noto-core/NotoSansSinhala-Regular.ttf", "characters": "D80-DFF" } }
            """);
        Bundle food = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food"));
        // Fonts use glyph 0 for characters that they don't have.
        Assert.NotEqual(0, food.LoadAsset<Text.FontAsset>("food/Sinhala")!.file.GlyphOf('\u200D'));
    });

    [Fact]
    public void Sound_files_become_audio_clips() => TestEngine.Run(() =>
    {
        // 3000 samples in two channels are 1500 per channel, which last 1.5 seconds at a rate of
        // 1000.
        File.WriteAllBytes(_folder["content/assets/food/gong.wav"], AudioCodec.EncodeWave(new short[3000], channels: 2, rate: 1000));
        Bundle food = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food"));
        Assert.Equal(1.5f, food.LoadAsset<AudioClip>("food/gong")!.length);
    });

    [Fact]
    public void Textures_that_only_sprites_use_do_not_repeat() => TestEngine.Run(() =>
    {
        byte[] image = ImageCodec.EncodePng(new byte[16], 2, 2);
        File.WriteAllBytes(_folder["content/assets/food/plate.png"], image);
        // The extension is in capitals on purpose: the packer must take tiles.PNG for an image
        // too.
        File.WriteAllBytes(_folder["content/assets/food/tiles.PNG"], image);
        // Plate is used by a sprite alone and gets Clamp. Tiles is used by a sprite too, but also
        // by a RawImage whose uvRect reaches to 8. Coordinates above 1 need Repeat, so a single
        // use of that kind decides for the whole texture.
        _folder.Write("content/assets/food/Menu.json", """
            { "Engine.UI.Image": { "sprite": { "$type": "Engine.Sprite", "texture": "@food/plate", "rect": [0, 0, 2, 2] } }, "children": [
              { "Engine.UI.Image": { "sprite": { "$type": "Engine.Sprite", "texture": "@food/tiles", "rect": [0, 0, 1, 1] } } },
              { "Engine.UI.RawImage": { "texture": "@food/tiles", "uvRect": [0, 0, 8, 8] } } ] }
            """);
        Bundle food = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food"));
        Assert.Equal((GpuWrap.Clamp, GpuWrap.Repeat),
            (food.LoadAsset<Texture2D>("food/plate")!.wrap, food.LoadAsset<Texture2D>("food/tiles")!.wrap));
    });

    /// <summary>
    /// Paint programs leave arbitrary colours in transparent pixels. These colours would be visible at the edges of scaled sprites.
    /// </summary>
    [Fact]
    public void Transparent_pixels_of_a_sprite_get_the_colours_next_to_them() => TestEngine.Run(() =>
    {
        // The transparent pixels are white, so that a colour which the packer has changed can be
        // told from one that it left alone.
        Color32 red = new(200, 0, 0, 255), clear = new(255, 255, 255, 0);
        var drawn = new Texture2D(5, 1);
        drawn.SetPixels<Color32>([red, clear, clear, clear, clear]);
        foreach (string name in (string[])["plate", "mask"]) File.WriteAllBytes(_folder[$"content/assets/food/{name}.png"], drawn.EncodePng());
        // Glow has black in its transparent pixels. With premultiplied blending a colour is added
        // even where alpha is 0, so any colour spread into them would be seen as a glow.
        drawn.SetPixels<Color32>([red, default, default, default, default]);
        File.WriteAllBytes(_folder["content/assets/food/glow.png"], drawn.EncodePng());
        _folder.Write("content/assets/food/Shine.glsl", "#shader Food/Shine\n#pass Forward blend premultiplied\n#include UnlitSurface");
        // Each use of plate blends by alpha, so its hidden colours may be replaced. Glow is drawn
        // with the premultiplied shader, and mask is also read as a maskTexture. Either use is
        // enough to keep a texture's pixels as they are.
        _folder.Write("content/assets/food/Dish.json", """
            { "Engine.UI.Image": { "sprite": { "$type": "Engine.Sprite", "texture": "@food/plate" } }, "children": [
              { "Engine.UI.RawImage": { "texture": "@food/plate" } },
              { "Engine.SpriteRenderer": { "sprite": { "$type": "Engine.Sprite", "texture": "@food/plate" },
                "materials": [{ "$type": "Engine.Material", "shaderName": "Engine/UnlitTransparent" }] } },
              { "Engine.SpriteRenderer": { "sprite": { "$type": "Engine.Sprite", "texture": "@food/glow" },
                "materials": [{ "$type": "Engine.Material", "shader": "@food/Shine" }] } },
              { "Engine.UI.Image": { "sprite": { "$type": "Engine.Sprite", "texture": "@food/mask" } },
                "Norq.UIUberEffectsModifier": { "useMask": true, "maskTexture": "@food/mask" } } ] }
            """);
        Bundle food = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food"));
        Color32 hidden = red with { a = 0 };
        // The red must reach all four transparent pixels, not just the nearest one, and their
        // alpha must stay 0.
        Assert.Equal([red, hidden, hidden, hidden, hidden], food.LoadAsset<Texture2D>("food/plate")!.GetPixels<Color32>().ToArray());
        // Pixel 1 is compared because it touches the red one and would be the first to change.
        foreach ((string name, Color32 kept) in (ReadOnlySpan<(string, Color32)>)[("mask", clear), ("glow", default)])
            Assert.Equal(kept, food.LoadAsset<Texture2D>("food/" + name)!.GetPixels<Color32>()[1]);
    });

    /// <summary>
    /// If a shader doesn't use alpha for transparency, the colours of pixels with an alpha of 0 are visible.
    /// The packer mustn't change them.
    /// </summary>
    [Theory]
    [InlineData("\"shaderName\": \"Engine/Unlit\"")]
    [InlineData("\"shaderName\": \"Engine/Lit\"")]
    [InlineData("\"shader\": \"@food/Glaze\"")]
    public void An_opaque_sprite_keeps_the_colours_of_transparent_pixels(string shader) => TestEngine.Run(() =>
    {
        // The colours of the pixels with an alpha of 0 differ from red and from each other, so the
        // comparison of the whole row notices any spreading.
        Color32[] painted = [new(200, 0, 0, 255), new(255, 255, 255, 0), new(255, 255, 255, 0), new(0, 200, 0, 0)];
        var drawn = new Texture2D(4, 1);
        drawn.SetPixels<Color32>(painted);
        File.WriteAllBytes(_folder["content/assets/food/cake.png"], drawn.EncodePng());
        // Unlike Shine in the test above, this pass has no blend setting, so the packer has to see
        // from the shader's source that it is opaque.
        _folder.Write("content/assets/food/Glaze.glsl", "#shader Food/Glaze\n#pass Forward\n#include LitSurface");
        _folder.Write("content/assets/food/Cake.json", $$"""
            { "Engine.SpriteRenderer": { "sprite": { "$type": "Engine.Sprite", "texture": "@food/cake" },
              "materials": [{ "$type": "Engine.Material", {{shader}} }] } }
            """);
        Bundle food = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food"));
        Assert.Equal(painted, food.LoadAsset<Texture2D>("food/cake")!.GetPixels<Color32>().ToArray());
    });

    /// <summary>Textures for cut-out or alpha-blended materials get clean edges, and normal maps aren't decoded as sRGB colours.</summary>
    [Fact]
    public void Textures_are_packed_for_the_way_their_materials_use_them() => TestEngine.Run(() =>
    {
        // The blend factors of the pass are taken from a property. Whether a texture needs clean
        // edges thus depends on the material's value and not on the shader alone.
        _folder.Write("content/assets/food/Crust.glsl", """
            #shader Food/Crust
            #property _Bumps texture bump
            #property _Source float 5
            #pass Forward source [_Source] target [_Source]
            #include Screen
            """);
        (string name, string look, string property)[] materials =
        [
            ("Salad", "\"shaderName\": \"Engine/Lit\", \"keywords\": [\"_HOLES_ON\"]", "_MainTex"),
            ("Smoke", "\"shaderName\": \"Engine/UnlitTransparent\"", "_MainTex"),
            ("Loaf", "\"shaderName\": \"Engine/Lit\"", "_MainTex"),
            ("Crumbs", "\"shader\": \"@food/Crust\"", "_Bumps"),
            ("Sparkle", "\"shader\": \"@food/Crust\"", "_MainTex"),
        ];
        // Each material gets a texture of its own, since a texture that two materials share would
        // have to suit both. All of them set _Source to 1; Crumbs and Sparkle thereby replace the
        // 5 that Crust declares.
        foreach ((string name, string look, string property) in materials)
        {
            File.WriteAllBytes(_folder[$"content/assets/food/{name}.png"], ImageCodec.EncodePng(new byte[4], 1, 1));
            _folder.Write($"content/assets/food/{name}Look.json", $$"""
                { "$type": "Engine.Material", {{look}}, "properties": [
                  { "name": "{{property}}", "kind": "Texture", "texture": "@food/{{name}}" }, { "name": "_Source", "value": [1, 0, 0, 0] }] }
                """);
        }
        Bundle food = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food"));
        (bool, GpuFormat) cutOut = (true, GpuFormat.SRGBA8), colors = (false, GpuFormat.SRGBA8), directions = (false, GpuFormat.RGBA8);
        // The results are in the order of the list above. Crumbs and Sparkle have the same shader,
        // but Crumbs puts its texture into the "bump" property and gets the format without sRGB.
        Assert.Equal([cutOut, cutOut, colors, directions, colors],
            materials.Select(one => food.LoadAsset<Texture2D>("food/" + one.name)!)
                .Select(static texture => (texture.isCutOut, texture.format)));
    });

    [Fact]
    public void Asset_names_may_contain_dots_and_special_characters() => TestEngine.Run(() =>
    {
        // Only the last extension is cut off, so the asset is called "#1 plate.big". The "#" is
        // part of the name here and doesn't start a path to an object.
        File.WriteAllBytes(_folder["content/assets/food/#1 plate.big.png"], ImageCodec.EncodePng(new byte[24], 3, 2));
        _folder.Write("content/assets/food/Dish.small.json", """{ "$type": "Engine.Sprite", "texture": "@food/#1 plate.big" }""");
        _folder.Write("content/assets/rooms/Kitchen.2.json", """{ "roots": [{ "name": "Sink" }] }""");
        string release = Pack();
        using var folders = new ContentFolders();
        foreach (string path in Directory.GetFiles(release))
            Files.CopyAtomically(path, Path.Combine(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, Path.GetFileName(path)));
        var archive = new ArchiveSystem();
        archive.OnInitialize();
        // The files of the release have to be copied before this point, and OnInitialize comes
        // before Initialize. The assets are then requested from the archive by name rather than
        // from a bundle.
        ArchiveSystemTests.Finish(archive.Initialize(ArchiveManifest.Load(release)!), archive);

        Sprite dish = archive.Get<Sprite>(archive.Load("food/Dish.small"))!;
        Assert.Equal(("Dish.small", "#1 plate.big"), (dish.name, dish.texture!.name));
        // The handle stands for the scene in both calls that follow: LoadSceneAsync loads it, and
        // GetSceneRoots finds its objects.
        Handle<Addressable> room = archive.Load("rooms/Kitchen.2");
        ArchiveSystemTests.Finish(archive.LoadSceneAsync(room, additive: true), archive);
        Assert.Equal("Sink", Assert.Single(archive.GetSceneRoots(room)!).name);
        Assert.Equal("Kitchen.2", Scene.Find("Kitchen.2").name);
    });

    /// <summary>
    /// By default the file contains the word "soup", which is no valid image, sound or video. An
    /// empty text replaces it in the cases where the message must speak of an empty file instead of
    /// a wrong format.
    /// </summary>
    [Theory]
    [InlineData("bad.png", "isn't a readable image")]
    [InlineData("bad.png", "empty", "")]
    [InlineData("bad.webm", "empty", "")]
    [InlineData("bad.ogg", "WAV or an Ogg")]
    [InlineData("bad.webm", "isn't a WebM")]
    public void An_unreadable_file_is_named_in_the_error(string file, string fault, string text = "soup")
    {
        _folder.Write("content/assets/food/" + file, text);
        Assert.Matches($"food/{file}: .*{fault}", Assert.Throws<InvalidDataException>(Pack).Message);
    }

    /// <summary>The start screen's video may be empty if the machine that packs it has no video encoder.</summary>
    [Fact]
    public void A_video_may_be_empty() => TestEngine.Run(() =>
    {
        _folder.Write("content/assets/food/Video.json", """{ "$type": "Engine.Video.VideoClip" }""");
        Assert.NotNull(Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/food")).LoadAsset<VideoClip>("food/Video"));
    });

    [Theory]
    [InlineData("V_VP9", "V_AV1", "its video codec V_AV1 isn't supported")]
    [InlineData("A_OPUS", "A_FLAC", "its sound codec A_FLAC isn't supported")]
    [InlineData("V_VP9", "V_VP8", "video frame is damaged")]
    public void A_video_that_the_game_cannot_play_is_named_in_the_error(string kind, string other, string fault)
    {
        // The codec's id is overwritten inside a working video. The ids have equal lengths, such
        // as V_VP9 and V_AV1, so the sizes stored in the WebM file remain right and only the codec
        // is wrong.
        byte[] video = File.ReadAllBytes(Path.Combine(Repository.Folder, "tests/Engine.Tests/Video/Vp9Opus.webm"));
        File.WriteAllBytes(_folder["content/assets/food/video.webm"], video);
        // The unchanged video must be accepted first. This shows that the later error comes from
        // the changed id.
        Pack();
        // If the id weren't in the file, IndexOf would return -1 and CopyTo would throw, so the
        // test can't go on with an unchanged video. With V_VP8 the codec's name is accepted, but
        // the frames are still VP9 data, and the error is about a frame.
        Encoding.ASCII.GetBytes(other).CopyTo(video, video.AsSpan().IndexOf(Encoding.ASCII.GetBytes(kind)));
        File.WriteAllBytes(_folder["content/assets/food/video.webm"], video);
        string message = Assert.Throws<InvalidDataException>(Pack).Message;
        Assert.Contains("food/video.webm: ", message);
        Assert.Contains(fault, message);
    }

    [Theory]
    [InlineData(""" "Engine.Material", "properties": [{ "kind": "Float" }] """)]
    [InlineData(""" "Engine.Material", "properties": [{ "name": "_Color", "value": [0, 1, 0, 1] }] """)]
    [InlineData(""" "Engine.Material", "properties": [{ "name": "_MainTex", "texture": { "$type": "Engine.RenderTexture" } }] """)]
    [InlineData(""" "Text.FontAsset", "file": { "$file": "soup.txt" } """)]
    public void An_unusable_asset_is_named_in_the_error(string source)
    {
        // The source starts with the value of "$type", so it completes this object. These faults
        // concern the finished asset and not a place in its JSON, so the message starts with the
        // asset's name, without an extension or a line.
        _folder.Write("content/assets/food/Bad.json", $$"""{ "$type": {{source}} }""");
        Assert.StartsWith("food/Bad: ", Assert.Throws<InvalidDataException>(Pack).Message);
    }

    [Fact]
    public void Properties_and_keywords_that_a_materials_shader_lacks_are_logged() => TestEngine.Run(() =>
    {
        _folder.Write("content/assets/food/Odd.json", """
            { "$type": "Engine.Material", "shaderName": "Engine/Lit", "keywords": ["_HOLES"], "properties": [{ "name": "_Colour", "kind": "Color" }] }
            """);
        // The log has to be opened before Pack to collect its lines. Pack must not throw here: a
        // name that the shader lacks is only reported, the property first and then the keyword.
        using var log = new LogLines();
        Pack();
        Assert.Contains("Odd: the shader Engine/Lit has no property _Colour (nearest: _Color", log[0]);
        Assert.Contains("Odd: the shader Engine/Lit has no keyword _HOLES (nearest: _HOLES_ON", log[1]);
    });

    /// <summary>
    /// Names are compared without their extensions, so soup.png and soup.json are both "food/soup".
    /// The new file contains just "{}", which isn't an image either, but the message must be about
    /// the clash and name both sources.
    /// </summary>
    [Theory]
    [InlineData("assets/food/soup.png", "assets/food/soup.json")]
    [InlineData("assets/table/shapes/Tree.json", "an asset that the packer makes")]
    [InlineData("resources/_Mask.png", "resources/_Mask.json")]
    public void Two_sources_with_the_same_name_are_both_named_in_the_error(string file, string other)
    {
        _folder.Write("content/" + file, "{}");
        string message = Assert.Throws<InvalidDataException>(Pack).Message;
        Assert.All([file, other], origin => Assert.Contains(origin, message));
    }

    [Fact]
    public void Two_scenes_with_the_same_name_are_refused()
    {
        // The folders annex and rooms differ, but scenes are loaded and found by their bare name,
        // as in Scene.LoadAsync("Kitchen"), so two of them would be ambiguous.
        _folder.Write("content/assets/annex/Kitchen.json", """{ "roots": [] }""");
        Assert.Contains("Kitchen\" is a scene Kitchen too", Assert.Throws<InvalidDataException>(Pack).Message);
    }

    [Theory]
    [InlineData("gong.wav")]
    [InlineData("gong.ogg")]
    public void A_truncated_sound_file_is_named_in_the_error(string file)
    {
        byte[] whole = file == "gong.wav"
            ? AudioCodec.EncodeWave(new short[3000], channels: 2, rate: 1000)
            : File.ReadAllBytes(Path.Combine(Repository.Folder, "tests/Engine.Tests/Sound/Tone.ogg"));
        File.WriteAllBytes(_folder["content/assets/food/" + file], whole);
        // As with the videos, the whole file is packed first to show that only the missing end
        // causes the error.
        Pack();
        // The last 100 bytes are dropped. The beginning stays intact, so the file is still
        // recognized as a sound and must be refused for its length.
        File.WriteAllBytes(_folder["content/assets/food/" + file], whole[..^100]);
        Assert.Contains($"food/{file}: it is incomplete.", Assert.Throws<InvalidDataException>(Pack).Message);
    }

    [Fact]
    public void An_image_too_large_for_any_graphics_card_is_named_in_the_error()
    {
        // The image has a single row and few bytes in all. It is refused for its width, not for
        // the amount of data.
        File.WriteAllBytes(_folder["content/assets/food/shelf.png"], ImageCodec.EncodePng(new byte[4 * 40000], 40000, 1));
        Assert.Contains("food/shelf.png: The image is 40000 x 1", Assert.Throws<InvalidDataException>(Pack).Message);
    }

    [Fact]
    public void Files_that_no_asset_uses_are_left_out_and_logged() => TestEngine.Run(() =>
    {
        _folder.Write("content/assets/food/gong.mp3", "");
        // Exactly one line may speak of a file that is left out. A second one would make
        // Assert.Single fail.
        using var log = new LogLines();
        Pack();
        // soup.txt isn't left out, because soup.json refers to it.
        Assert.Contains("food/gong.mp3 is left out", Assert.Single(log, static line => line.Contains("left out")));
    });

    [Fact]
    public void A_template_may_be_based_on_another_one() => TestEngine.Run(() =>
    {
        // The root has no name and takes that of its file. "#Hat" is a path that starts at the
        // template's own root, so each copy has to resolve it again.
        _folder.Write("content/assets/staff/Cook.json", """
            { "tag": "Staff", "Norq.Tests.Pack.Cook": { "recipe": "@food/soup", "oven": "#Hat" }, "children": [ { "name": "Hat" } ] }
            """);
        // Baker changes the name and the recipe, adds Apron and switches off the Hat that the
        // template brings. Entries for children are matched by name: a known name changes the
        // child, and a new one adds a child.
        _folder.Write("content/assets/staff/Team.json", """
            { "children": [ { "template": "@staff/Cook", "at": [1, 0, 0] },
                            { "template": "@staff/Cook", "name": "Baker", "Norq.Tests.Pack.Cook": { "recipe": "@food/bread" },
                              "children": [ { "name": "Apron" }, { "name": "Hat", "active": false } ] },
                            { "template": "@staff/Waiter" } ] }
            """);
        // Waiter is a template that only refers to another one. It takes the name of its own file,
        // not "Cook", and is used by Team although its file comes later in the alphabet.
        _folder.Write("content/assets/staff/Waiter.json", """{ "template": "@staff/Cook" }""");
        string release = Pack();
        Bundle food = Bundle.Load(ContentFolders.PathIn(release, "Assets/food"));
        Transform team = Bundle.Load(ContentFolders.PathIn(release, "Assets/staff")).LoadAsset<SceneObject>("staff/Team")!.transform;

        Cook[] cooks = [.. team.Cast<Transform>().Select(child => child.GetComponent<Cook>()!)];
        // The number at the end is the count of children. Baker has 2, Hat and Apron; a 3 would
        // mean that Hat was added again instead of changed.
        Assert.Equal(
            ["Cook Staff soup 1", "Baker Staff bread 2", "Waiter Staff soup 1"],
            cooks.Select(cook => $"{cook.name} {cook.tag} {cook.recipe!.name} {cook.transform.childCount}"));
        Assert.Equal([true, false, true], cooks.Select(cook => cook.transform.Find("Hat")!.sceneObject.activeSelf));
        // Each oven must be the Hat of the same cook. A reference that still led to the template's
        // Hat would fail here.
        Assert.All(cooks, cook => Assert.Same(cook.transform.Find("Hat"), cook.oven));
    });

    /// <summary>
    /// A colon also separates a path from a component's type. In the first case the text after it
    /// isn't a type, so all of "rig:Hat" is the name; in the second only the last colon separates.
    /// </summary>
    [Theory]
    [InlineData("#rig:Hat")]
    [InlineData("#rig:Hat:Engine.Transform")]
    public void Bones_may_have_colons_in_their_names(string bone) => TestEngine.Run(() =>
    {
        _folder.Write("content/assets/staff/Cook.json", $$"""
            { "Norq.Tests.Pack.Cook": { "oven": "{{bone}}" }, "children": [ { "name": "rig:Hat" } ] }
            """);
        SceneObject cook = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/staff")).LoadAsset<SceneObject>("staff/Cook")!;
        Assert.Equal("rig:Hat", cook.GetComponent<Cook>()!.oven!.name);
    });

    /// <summary>
    /// "at" and the transform's localPosition set the same value. The order of the components in
    /// the source must not matter, and an "at" must win over the localPosition of [9, 9, 9] that
    /// comes from the template.
    /// </summary>
    [Theory]
    [InlineData("""{ "Engine.Transform": { "localPosition": [1, 2, 3] }, "Engine.UI.Image": {} }""")]
    [InlineData("""{ "Engine.UI.Image": {}, "Engine.Transform": { "localPosition": [1, 2, 3] } }""")]
    [InlineData("""{ "template": "@staff/Far", "at": [1, 2, 3] }""")]
    public void A_position_may_be_written_as_a_field_of_the_transform(string source) => TestEngine.Run(() =>
    {
        _folder.Write("content/assets/staff/Far.json", """{ "Engine.Transform": { "localPosition": [9, 9, 9] } }""");
        _folder.Write("content/assets/staff/Sign.json", source);
        SceneObject sign = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/staff")).LoadAsset<SceneObject>("staff/Sign")!;
        Assert.Equal(new Vector3(1, 2, 3), Object.Instantiate(sign)!.transform.localPosition);
    });

    [Fact]
    public void Fields_that_a_source_omits_keep_their_values() => TestEngine.Run(() =>
    {
        _folder.Write("content/assets/staff/Camera.json", """
            { "Rig.VirtualCamera": { "lens": { "fieldOfView": 30 } }, "Engine.ParticleSystem": { "shape": { "radius": 3 } },
              "Engine.LineRenderer": { "widthAlong": { "afterEnd": "Loop" } } }
            """);
        // The lens and the shape are objects within components, and both sources give parts of
        // them. They must be merged field by field; replacing them as a whole would lose the
        // template's 30 and 3.
        _folder.Write("content/assets/staff/NearCamera.json", """
            { "template": "@staff/Camera", "Rig.VirtualCamera": { "lens": { "nearClipPlane": 2 } },
              "Engine.ParticleSystem": { "shape": { "angle": 5 } } }
            """);
        SceneObject camera = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/staff")).LoadAsset<SceneObject>("staff/NearCamera")!;
        Rig.Lens lens = camera.GetComponent<Rig.VirtualCamera>()!.lens;
        // 30 comes from the template and 2 from this source. Neither sets the far plane, so it
        // keeps the 5000 that the lens has from the start.
        Assert.Equal((30, 2, 5000), (lens.fieldOfView, lens.nearClipPlane, lens.farClipPlane));
        ParticleShape shape = camera.GetComponent<ParticleSystem>()!.shape;
        Assert.Equal((3, 5), (shape.radius, shape.angle));
        AnimationCurve width = camera.GetComponent<LineRenderer>()!.widthAlong;
        // The source sets only what happens after the curve's end. The curve must keep its initial
        // keys, which give 1 in the middle.
        Assert.Equal((CurveWrap.Loop, 1), (width.afterEnd, width.Evaluate(0.5f)));
    });

    [Fact]
    public void Templates_may_be_deeply_nested() => TestEngine.Run(() =>
    {
        // Each of the files Box0 to Box8 wraps its Inner in 40 levels of children, and Inner is
        // based on the next box. That adds up to 9 * 40 = 360 levels.
        string inner = string.Concat(Enumerable.Repeat("""{ "children": [""", 40)), end = string.Concat(Enumerable.Repeat("] }", 40));
        for (int i = 0; i < 9; i++)
            _folder.Write($"content/assets/staff/Box{i}.json", $$"""{{inner}}{ "name": "Inner", "template": "@staff/Box{{i + 1}}" }{{end}}""");
        // Box9 is empty and ends the chain. The deepest object still has the name Inner, because
        // Box8 sets it on top of the template.
        _folder.Write("content/assets/staff/Box9.json", "{}");
        Transform box = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/staff")).LoadAsset<SceneObject>("staff/Box0")!.transform;
        int depth = 0;
        for (; box.childCount > 0; box = box.GetChild(0)) depth++;
        Assert.Equal((360, "Inner"), (depth, box.name));
    });

    [Fact]
    public void Built_in_resources_are_loaded_by_path() => TestEngine.Run(() =>
    {
        Pack();
        // Resources must be opened from the packed file before anything is loaded by path.
        Resources.Open(_folder["output/package/resources"]);
        // Text is loaded with its extension, while the JSON asset "_Mask" below is loaded without
        // one.
        Assert.Equal("words", Resources.Load<TextAsset>("notes.txt")!.text);
        // The table start_text.tsv becomes an index for the keys and a file for each language.
        // Both are needed to rebuild the texts, where the key YES turns into "LC_YES".
        byte[] index = Resources.Load<TextAsset>("_Fonts/start_text.nqi")!.bytes;
        byte[] table = Resources.Load<TextAsset>("_Fonts/start_text.en.nqt")!.bytes;
        Assert.Equal("Yes", LocalizationUtil.GenerateLocalizationTable(index, table)["LC_YES"]);
        SceneObject mask = Object.Instantiate(Resources.Load<SceneObject>("_Mask"))!;
        Assert.Equal((true, false), (mask.activeInHierarchy, mask.transform.GetChild(0).sceneObject.activeSelf));
        // The path exists, but it holds a SceneObject. Asking for another type gives null and no
        // exception.
        Assert.Null(Resources.Load<TextAsset>("_Mask"));
    });

    [Fact]
    public void Children_with_the_same_name_are_overridden_in_their_order() => TestEngine.Run(() =>
    {
        _folder.Write("content/assets/staff/Table.json", """{ "children": [ { "name": "Leg" }, { "name": "Leg" }, { "name": "Leg" }, { "name": "Top" } ] }""");
        // The nth entry with a name changes the nth child with that name, so the legs get 1 and 2
        // and the third keeps 0. The template has only one Top: the second entry for it must not
        // add a fifth child.
        _folder.Write("content/assets/staff/Stool.json", """
            { "template": "@staff/Table", "children": [
              { "name": "Leg", "at": [1, 0, 0] }, { "name": "Leg", "at": [2, 0, 0] },
              { "name": "Top", "at": [3, 0, 0] }, { "name": "Top", "layer": 4 } ] }
            """);
        Transform stool = Bundle.Load(ContentFolders.PathIn(Pack(), "Assets/staff")).LoadAsset<SceneObject>("staff/Stool")!.transform;
        Assert.Equal([1, 2, 0, 3], stool.Cast<Transform>().Select(leg => leg.localPosition.x));
    });

    [Fact]
    public void Verifying_a_release_names_damaged_bundles()
    {
        string release = Pack();
        foreach (string path in (string[])[ContentFolders.PathIn(release, "Assets/food"), _folder["output/package/resources"]])
        {
            byte[] bytes = File.ReadAllBytes(path);
            // One flipped bit is enough. The kitchen's bundle is left intact, so each call must
            // report a single bundle, and the verifier returns the complaint instead of throwing.
            bytes[20] ^= 64;
            File.WriteAllBytes(path, bytes);
        }
        Assert.StartsWith("Assets/food:", Assert.Single(Verifier.Verify(release)));
        Assert.StartsWith("resources:", Assert.Single(Verifier.Verify(_folder["output/package"])));
    }

    /// <summary>
    /// Each source is wrong in one place. Where a name is misspelt, the message also offers the
    /// nearest names that exist, such as minutes for "minuts".
    /// </summary>
    [Theory]
    [InlineData("""{ "$type": "Norq.Tests.Pack.Rezept" }""", "there is no type \"Norq.Tests.Pack.Rezept\"")]
    [InlineData("""{ "$type": "Norq.Tests.Pack.Recipe", "minuts": 1 }""", "has no field \"minuts\" (nearest: minutes, ")]
    [InlineData("""{ "$type": "Norq.Tests.Pack.Recipe", "minutes": [] }""", "Norq.Tests.Pack.Recipe.minutes: a number is expected")]
    [InlineData("""{ "$type": "Norq.Tests.Pack.Recipe", "sides": ["@food/cake"] }""", "there is no asset \"@food/cake\"")]
    [InlineData("""{ "$type": "Norq.Tests.Pack.Recipe", "sides": ["@rooms/Kitchen"] }""", "a Recipe is expected, not a StoredScene")]
    [InlineData("""{ "$type": "Norq.Tests.Pack.Recipe", "first": "$end" }""", "no object has the $id \"end\"")]
    [InlineData("""{ "$type": "Text.FontAsset", "file": { "$font": "nowhere/NotoSans-Regular.ttf", "characters": "20" } }""", "package \"nowhere\"")]
    [InlineData("""{ "$type": "Text.FontAsset", "file": { "$font": "fonts-noto-core/NotoSans-Regular.ttf", "characters": "400-4FF,20-7F" } }""", "isn't a range of characters")]
    [InlineData("""{ "$type": "Text.FontAsset", "file": { "$font": "fonts-noto-core/NotoSans-Regular.ttf" } }""", "needs \"characters\"")]
    [InlineData("""{ "$type": "Engine.Mesh", "vertices": [[0, 0, 0]], "indices": [0, 0, 1] }""", "The mesh is damaged: an index without a vertex")]
    [InlineData("""{ "Engine.MeshFilter": { "mesh": { "$type": "Engine.Mesh", "indices": [0] } } }""", "The mesh is damaged: an index without a vertex")]
    [InlineData("""{ "template": null }""", "there is no JSON asset \"@\"")]
    [InlineData("""{ "Norq.Tests.Pack.Cook": { "oven": "#Oven" } }""", "there is nothing at \"#Oven\"")]
    [InlineData("""{ "Engine.Oven": {} }""", "there is no component \"Engine.Oven\"")]
    [InlineData("""{ "childrn": [] }""", "there is no component \"childrn\" (nearest: children, ")]
    [InlineData("""{ "children": [ { "template": "@food/bad" } ] }""", "bad contains itself")]
    [InlineData("""{ "layer": 32 }""", "from 0 to 31")]
    [InlineData("""{ "layer": "Defalt" }""", "there is no layer \"Defalt\" (nearest: Default, ")]
    [InlineData("""{ "Engine.UI.GridLayoutGroup": { "childAlignment": "Middle" } }""", "there is no TextAnchor \"Middle\" (nearest: Middle")]
    [InlineData("""{ "layer": """, "that should be closed")]
    public void A_faulty_source_is_named_in_the_error_with_its_line(string source, string fault)
    {
        // The comment moves the source to the second line, so the expected "bad.json:2" shows that
        // lines are counted through comments.
        _folder.Write("content/assets/food/bad.json", "// the fault is in the next line\n" + source);
        // Sources without any "$type" are objects that can serve as templates. A second file uses
        // such a source, and the error must still name bad.json and its line, not the file through
        // which the packer came to it.
        if (!source.Contains("$type")) _folder.Write("content/assets/food/a_dish.json", """{ "children": [ { "template": "@food/bad" } ] }""");
        InvalidDataException error = Assert.Throws<InvalidDataException>(Pack);
        Assert.Contains("food/bad.json:2: ", error.Message);
        Assert.Contains(fault, error.Message);
    }
}
