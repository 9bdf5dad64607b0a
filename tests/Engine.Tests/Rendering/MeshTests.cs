/*
 * Checks that a mesh keeps its vertices, index lists and derived data consistent while they
 * change, and that meshes and materials survive being written to a bundle and loaded again. Most
 * tests start from TwoParts, a quad and a line that share a vertex. Tests that build a QuadMesh or
 * store assets run inside TestEngine.Run; the others call the mesh directly. Written and
 * SourceReader cover the way in which tools get a material, from JSON instead of from a shader.
 */
using System;
using System.IO;
using System.Text.Json;
using Xunit;

namespace Engine.Tests;

public class MeshTests
{
    /// <summary>
    /// Vertices 0 to 3 are the corners of a 2 by 2 quad in submesh 0; vertex 4, at x = 5, is the
    /// far end of the line in submesh 1. The submesh count is raised first because submesh 1 is
    /// filled before submesh 0.
    /// </summary>
    static Mesh TwoParts()
    {
        var mesh = new Mesh { name = "two" };
        mesh.SetVertices([new(0, 0, 0), new(0, 2, 0), new(2, 2, 0), new(2, 0, 0), new(5, 0, 0)]);
        mesh.SetCoordinates(0, (ReadOnlySpan<Vector2>)[new(0, 0), new(0, 1), new(1, 1), new(1, 0), new(2, 0)]);
        mesh.subMeshCount = 2;
        mesh.SetIndices([3, 4], MeshTopology.Lines, 1);
        mesh.SetIndices([0, 1, 2, 3], MeshTopology.Quads);
        return mesh;
    }

    [Fact]
    public void Submeshes_keep_their_indices_when_others_change()
    {
        Mesh mesh = TwoParts();
        Assert.Equal([0, 1, 2, 0, 2, 3], mesh.triangles);
        mesh.triangles = [0, 1, 2];
        Assert.Equal([3, 4], mesh.GetIndices(1).ToArray());
        mesh.subMeshCount = 1;
        // Shrinking to one submesh drops the line, so growing again must give an empty submesh 1
        // and not the old indices 3 and 4.
        mesh.subMeshCount = 2;
        Assert.Equal([], mesh.GetIndices(1).ToArray());
        Assert.Equal([0, 1, 2], mesh.triangles);
        // Five vertices make 4 the highest valid index, so 5 is the first one to be refused.
        Assert.Contains("no index 5", Assert.Throws<ArgumentException>(() => mesh.triangles = [0, 1, 5]).Message);
        Assert.Contains("not 2", Assert.Throws<ArgumentException>(() => mesh.SetNormals([Vector3.up, Vector3.up])).Message);
        // A different number of vertices makes the old indices and coordinates meaningless, so
        // both must be gone afterwards.
        mesh.SetVertices([Vector3.zero]);
        Assert.Equal((0, 0), (mesh.triangles.Length, mesh.uv.Length));
    }

    [Fact]
    public void Bounds_normals_and_tangents_are_calculated_from_the_vertices()
    {
        Mesh mesh = TwoParts();
        Assert.Equal(new Bounds(new Vector3(2.5f, 1, 0), new Vector3(5, 2, 0)), mesh.bounds);
        mesh.RecalculateNormals();
        mesh.RecalculateTangents();
        // The first triangle has the edges (0, 2, 0) and (2, 2, 0). Their cross product is (0, 0,
        // -4), which points back.
        Assert.Equal(Vector3.back, mesh.normals[0]);
        Assert.Equal(new Vector4(1, 0, 0, -1), mesh.tangents[1]);
        Vector2[] coordinates = mesh.uv;
        foreach (int count in (int[])[5, 0]) // the same coordinates for all vertices, or none at all
        {
            mesh.SetCoordinates(0, new Vector2[count]);
            mesh.RecalculateTangents();
            // Without a direction in which u grows, the tangent falls back to the x axis with w =
            // 1. The real coordinates give w = -1, so the two cases can be told apart.
            Assert.Equal(new Vector4(1, 0, 0, 1), mesh.tangents[1]);
        }
        mesh.uv = coordinates;
        mesh.SetNormals([]); // tangents can be calculated without normals
        mesh.RecalculateTangents();
        Assert.Equal(new Vector4(1, 0, 0, -1), mesh.tangents[1]);

        // Normals are also right in very small triangles, like those of a coat button in a model whose unit is the metre.
        mesh.SetVertices(Array.ConvertAll(mesh.vertices, static vertex => vertex * 0.001f));
        // The edges are now 0.002 long and their cross product has a length of only 4e-6, which a
        // fixed lower limit for lengths could mistake for zero.
        mesh.RecalculateNormals();
        Assert.Equal(Vector3.back, mesh.normals[0]);

        // A leaf whose back uses the same vertices as its front: the normals cancel out, so that it is lit evenly.
        mesh.SetVertices([Vector3.zero, new(0.01f, 0.1f, 0.02f), new(0.1f, 0, 0.01f), new(0.13f, 0.11f, 0.05f)]);
        // The last two triangles are the first two in reverse. Adding and subtracting such uneven
        // normals can leave a rounding error, which must not be scaled up to a normal of length
        // one.
        mesh.triangles = [0, 1, 2, 2, 1, 3, 3, 1, 2, 2, 1, 0];
        mesh.RecalculateNormals();
        Assert.All(mesh.normals, static normal => Assert.Equal(Vector3.zero, normal));
    }

    [Fact]
    public void Rebuilding_a_quad_mesh_leaves_nothing_of_the_old_quads() => TestEngine.Run(() =>
    {
        var quads = new QuadMesh("ground", facesUp: true);
        Mesh Make(int count)
        {
            quads.Begin();
            // The quads lie side by side along x at the height count, so the largest corner is
            // (count, count, 1): the rectangle's y becomes z.
            for (int i = 0; i < count; i++) quads.AddFlat(new Rect(i, 0, 1, 1), count);
            return quads.End()!;
        }
        foreach (int count in (ReadOnlySpan<int>)[3, 200, 1, 7])
        {
            Mesh mesh = Make(count);
            Assert.Equal((count * 4, count * 6), (mesh.vertexCount, mesh.triangles.Length));
            Assert.Equal((new Vector3(count, count, 1), Vector3.up), (mesh.bounds.max, mesh.normals[^1]));
        }
        // Both sizes have been built before the measurement, so rebuilding them must reuse the
        // existing memory.
        Make(200);
        Assert.Equal(0, Memory.Garbage(() =>
        {
            Make(1);
            Make(200);
        }));
    });

    [Fact]
    public void Meshes_and_materials_are_stored_and_loaded_and_damaged_ones_refused() => TestEngine.Run(() =>
    {
        Mesh mesh = TwoParts();
        mesh.SetBoneWeights([new() { bone0 = 1, weight0 = 0.5f }, default, default, default, new() { bone3 = 9, weight3 = 1 }]);
        var material = new Material(Shader.Find("Engine/Lit")) { color = Color.red, mainTexture = new Texture2D(2, 2) };
        using TempFolder folder = new();
        // Sends an asset through a real file. All bundles of the set go to the same path, so this
        // relies on one asset giving one bundle.
        Bundle Store(string name, Object asset)
        {
            var set = new BundleSet();
            set.Add((ulong)name.Length, name, asset);
            foreach (StoredBundle bundle in set.Write().Values) File.WriteAllBytes(folder[name], bundle.Bytes);
            return Bundle.Load(folder[name]);
        }

        Mesh read = Store("mesh", mesh).LoadAsset<Mesh>("mesh")!;
        // Tuples would compare the arrays by reference, so Same compares their elements.
        Assert.Equal((mesh.vertices, mesh.triangles, mesh.bounds), (read.vertices, read.triangles, read.bounds), Same);
        Assert.Equal(((byte)9, 1f), (read.boneWeights[4].bone3, read.boneWeights[4].weight3));
        Assert.Equal(MeshTopology.Lines, read.GetSubMesh(1).topology);
        Material look = Store("material", material).LoadAsset<Material>("material")!;
        Assert.Equal((material.shader, Color.red, 2), (look.shader, look.color, look.mainTexture!.width));

        // Tools read materials from source files, change them and store them. Both the file's values and the changes are kept.
        Material written = Written();
        written.mainTexture = material.mainTexture;
        look = Store("written", written).LoadAsset<Material>("written")!;
        Assert.Equal((Color.red, 2), (look.color, look.mainTexture!.width));
        // Copying from an empty material must also remove the values that came from JSON, or red
        // would be stored again.
        written.CopyPropertiesFromMaterial(new Material());
        Assert.Equal(default, Store("empty", written).LoadAsset<Material>("empty")!.color);
        Assert.Equal(Color.red, new Material(Written()).color);

        var bad = new Mesh();
        bad.SetVertices([Vector3.zero, Vector3.up, Vector3.right]);
        bad.SetIndices([0, 1, 2]);
        // SetIndices checks indices against the vertices, so the damage is done by writing the
        // field directly. With a vertexCount of 2, the index 2 is out of range.
        TypeTable.Get(typeof(Mesh)).FindField("vertexCount")!.SetNumber(bad, 0, 2);
        Assert.Contains("an index", Assert.ThrowsAny<Exception>(() => Store("bad", bad)).ToString());
    });

    static Material Written()
    {
        var json = new Utf8JsonReader("""{ "properties": [{ "name": "_Color", "kind": "Color", "value": [1, 0, 0, 1] }] }"""u8);
        // A new reader stands before the first token; this moves it to the opening brace, where
        // reading the object starts.
        json.Read();
        var written = new Material();
        TypeTable.Get(typeof(Material)).Read(written, ref json, new SourceReader());
        return written;
    }

    /// <summary>
    /// The JSON has neither references nor blobs, so asking for a blob throws, and a field that the
    /// type table doesn't know fails the test.
    /// </summary>
    sealed class SourceReader : StoredReader
    {
        public override object? ReadReference(ref Utf8JsonReader json, Type type) => null;
        public override ReadOnlySpan<byte> ReadBlob(ref Utf8JsonReader json, int stride) => throw new NotSupportedException();
        public override void UnknownField(StoredType type, string name) => Assert.Fail(name);
    }

    static bool Same((Vector3[] vertices, int[] indices, Bounds bounds) a, (Vector3[] vertices, int[] indices, Bounds bounds) b) =>
        a.vertices.AsSpan().SequenceEqual(b.vertices) && a.indices.AsSpan().SequenceEqual(b.indices) && a.bounds == b.bounds;
}
