/*
 * Checks the helper functions in LuaExtensions for layers, raycasts, lines, materials, footprint
 * meshes, text positions and cached web images. The first test calls them from Lua through LOCALS,
 * in a scene with an object called thing and one called line. The others call the C# methods
 * directly, since they compare meshes, textures and exceptions.
 */
using System;
using System.IO;
using Engine;
using Norq.Archive;
using Text;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Tests functions that the game offers to scripts in addition to the engine's.</summary>
public class ExtensionsApiTests
{
    /// <summary>
    /// Looks up thing and line by name and indexes what it finds, so the test must build both
    /// objects before it runs these lines.
    /// </summary>
    const string LOCALS = """
        local N, V3, X, Find = Norq, Engine.Vector3, Norq.LuaExtensions, Engine.SceneObject.Find
        local thing, line = Find('thing'), Find('line'):GetComponent(Engine.LineRenderer)
        local filter, renderer = thing:GetComponent('MeshFilter'), thing:GetComponent(Engine.Renderer)
        """;

    /// <summary>
    /// Layer 5 gives the child camera the culling mask 1 &lt;&lt; 5 = 32. Rendering layer 33 gives
    /// 2, because a 32-bit shift uses only the low five bits of its count, here 1. The raycast from
    /// (0, 9, 0) meets the top of the box at y 0.5 even with (1, 0, 0) as its second argument.
    /// Inserting a point moves the others up: 1, 2, 3 becomes 7, 1, 2, 3. Materials add up to 3
    /// with the outline and the flash, and removing both leaves the first one.
    /// </summary>
    [Theory]
    [InlineData("X.GetLayer('no such layer'), E(X.SetCullingMask, nil, true), E(X.SetCullingMask, nil)",
        "-1 | bad argument #2 to 'LuaExtensions::SetCullingMask' (String or Int32 expected, got true) | "
        + "failed to match arguments of method LuaExtensions::SetCullingMask")]
    [InlineData("""
        X.SetCullingMask(thing.transform, 'Terrain')
        local named = thing.layer
        X.SetCullingMask(thing.transform, 5)
        X.SetRenderingLayer(thing.transform, 33)
        return named, thing.layer, thing.transform:GetChild(0):GetComponent(Engine.Camera).cullingMask,
            renderer.renderingLayerMask, E(X.SetCullingMask, thing.transform, 'nowhere') ~= false
        """, "8 | 5 | 32 | 2 | true")]
    [InlineData("""
        return X.Raycast(V3(0, 9, 0), V3(1, 0, 0)).point.y,
            X.Raycast(V3(0, 9, 0), V3(1, 0, 0)).collider ~= nil, X.Raycast(V3(90, 9, 0), V3(0, -1, 0)).collider
        """, "0.5 | true | nil")]
    [InlineData("""
        X.InsertAtFirstToLineRender(line, V3(7, 0, 0))
        return line.positionCount, line:GetPosition(0).x, line:GetPosition(1).x, line:GetPosition(3).x
        """, "4 | 7.0 | 1.0 | 3.0")]
    [InlineData("""
        X.ModifySharedMaterials(renderer, line.sharedMaterial, true)
        local more = renderer.sharedMaterials.Count
        X.ModifySharedMaterials(renderer, line.sharedMaterial, false)
        return more, renderer.sharedMaterials.Count
        """, "2 | 1")]
    [InlineData("""
        local outline, flash = line.sharedMaterial, line.material
        X.ModifyMaterials(renderer, outline, true)
        X.ModifyMaterials(renderer, flash, true)
        local more = renderer.sharedMaterials.Count
        X.ModifyMaterials(renderer, outline, false)
        X.ModifyMaterials(renderer, flash, false)
        return more, renderer.sharedMaterials.Count
        """, "3 | 1")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        var thing = new SceneObject("thing", typeof(MeshFilter), typeof(MeshRenderer), typeof(BoxCollider));
        thing.GetComponent<MeshRenderer>()!.sharedMaterial = new Material();
        // As a child of thing, the camera lets a case see that SetCullingMask also reaches cameras
        // below the given transform.
        new SceneObject("eye", typeof(Camera)).transform.SetParent(thing.transform);
        LineRenderer line = new SceneObject("line").AddComponent<LineRenderer>();
        line.sharedMaterial = new Material();
        line.positionCount = 3;
        line.SetPositions([new Vector3(1, 0, 0), new Vector3(2, 0, 0), new Vector3(3, 0, 0)]);
        Assert.Equal(results, ScriptLines.Values(LOCALS, script));
    });

    [Fact]
    public void The_cells_of_a_footprint_are_drawn_as_a_small_mesh() => TestEngine.Run(static () =>
    {
        MeshFilter filter = new SceneObject("cells").AddComponent<MeshFilter>();
        LuaExtensions.SetRectangleMesh(filter, 1);
        Assert.Equal(24, filter.mesh!.vertexCount);
        Assert.Equal(0.32f, filter.mesh.bounds.size.x, 1e-4f);
        // The opacity differs between the corners of a cell, from faint at vertex 0 to strong at
        // vertex 2.
        Assert.True(filter.mesh.colors32[0].a < 60 && filter.mesh.colors32[2].a > 180);
        LuaExtensions.SetRectangleLineMesh(filter, 4);
        Assert.Equal((12, new Vector3(-0.25f, -0.49f, 0)), (filter.mesh.vertexCount, filter.mesh.vertices[0]));
        // The mesh still holds the 12 vertices of size 4 here, so a count of 0 shows that these
        // sizes clear the old lines and do not just return early.
        foreach (int size in (int[])[1, 0, -3])
        {
            LuaExtensions.SetRectangleLineMesh(filter, size);
            Assert.Equal(0, filter.mesh.vertexCount);
        }
        // A size whose vertex count could not be represented must raise an exception, not wrap
        // round to a small mesh.
        Assert.Throws<ArgumentOutOfRangeException>(() => LuaExtensions.SetRectangleMesh(filter, int.MaxValue));
    });

    /// <summary>If each change created a new mesh, memory would fill up until unused assets are unloaded.</summary>
    [Fact]
    public void A_footprint_reuses_its_mesh_until_a_copy_shares_it() => TestEngine.Run(static () =>
    {
        Mesh asset = new();
        MeshFilter filter = new SceneObject("cells").AddComponent<MeshFilter>();
        filter.mesh = asset;
        // Returns the mesh that the filter holds after the call, so that the test can tell a
        // reused mesh from a new one.
        Mesh Fill(MeshFilter target, int size)
        {
            LuaExtensions.SetRectangleMesh(target, size);
            return target.mesh!;
        }
        // The first fill must not write into a mesh that was assigned from outside, as other
        // objects may use that asset. From then on the filter has a mesh of its own and refills
        // it.
        Mesh own = Fill(filter, 1);
        Assert.NotSame(asset, own);
        Assert.Same(own, Fill(filter, 2));

        // Both copies start out sharing own with the original filter, so from here on no filter
        // may write into it.
        MeshFilter copy = Object.Instantiate(filter)!, other = Object.Instantiate(filter)!;
        Assert.NotSame(own, Fill(copy, 1));
        // Even the filter that first made the mesh has to take a new one, since other still shows
        // the old one.
        Assert.NotSame(own, Fill(filter, 3));
        Assert.Same(own, other.mesh);
        // The counts belong to sizes 1, 2 and 3 in this order. That own still has the 54 vertices
        // of size 2 shows that neither later fill wrote into it.
        Assert.Equal((24, 54, 150), (copy.mesh!.vertexCount, own.vertexCount, filter.mesh!.vertexCount));
    });

    [Fact]
    public void The_last_character_of_a_text_has_a_world_position() => TestEngine.Run(static () =>
    {
        RichTextUI text = new SceneObject("text").AddComponent<RichTextUI>();
        // A text without a font or characters has no last character, and the result is the zero
        // vector, not an error.
        Assert.Equal(Vector3.zero, LuaExtensions.GetLastTextCharacterWorldPos(text));
        // The font is read from an absolute path, so the test fails on a machine where it is not
        // installed there.
        text.font = FontAsset.FromFile(File.ReadAllBytes("/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf"));
        text.text = "mm";
        Vector3 two = LuaExtensions.GetLastTextCharacterWorldPos(text);
        text.text = "mmmm";
        text.transform.position = new Vector3(0, 0, 5);
        Vector3 four = LuaExtensions.GetLastTextCharacterWorldPos(text);
        // Four letters end further right than two, and z follows the transform that was moved to
        // 5, so the position is in world space.
        Assert.True(four.x > two.x && four.z == 5, $"{two} {four}");
    });

    [Fact]
    public void Downloaded_images_are_cached_and_never_replace_the_games_files() => TestEngine.Run(static () =>
    {
        using var folders = new Content.ContentFolders();
        // The archive system has to be initialised inside the content folders before images are
        // read or written.
        new ArchiveSystem().OnInitialize();
        const string address = "https://example.org/a.png";
        Assert.Null(LuaExtensions.ReadWebTextureFromLocal(address));
        LuaExtensions.WriteWebTextureToLocal(address, new Texture2D(6, 4));
        // A missing image turns into (0, 0), so the comparison fails with a readable message and
        // not with a null reference.
        Assert.Equal((6, 4), LuaExtensions.ReadWebTextureFromLocal(address) is { } kept ? (kept.width, kept.height) : default);
        // Puts a file that is no image where the cache looks for the address "text"; reading it
        // must give null, not throw.
        File.WriteAllText(ArchiveManifest.GetExternPathFromHashValue(ArchiveManifest.GetHashValue("text")), "no picture");
        Assert.Null(LuaExtensions.ReadWebTextureFromLocal("text"));
        var texture = new Texture2D(1, 1);
        // An address equal to the manifest's name is refused, so a download cannot overwrite the
        // manifest.
        Assert.Throws<ArgumentException>(() => LuaExtensions.WriteWebTextureToLocal(ArchiveManifest.ARCHIVE_MANIFEST_NAME, texture));
    });
}
