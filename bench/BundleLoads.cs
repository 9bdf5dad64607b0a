/*
 * Measures two costs of bundles: building many objects from bytes in memory, and finding many
 * assets by name in a bundle loaded from a file. Both setups create templates, add them to a
 * BundleSet under the number 1 and take the bytes written for that number. The benchmarks only
 * read this prepared data, and the cleanups reset the loop's state.
 */
using System.IO;
using System.Text.Json;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// Building a bundle of about 2,000 objects from its bytes, compared with .NET's serializer reading plain records with the same values.
/// </summary>
public class BundleLoads
{
    const int COUNT = 2000;

    public sealed record TransformRecord(float[] at, float[] turn, float[] size, bool enabled);
    public sealed record Piece(string name, int layer, string tag, bool active, int flags, TransformRecord place, int[] children);

    byte[] _bundle = [], _records = [];

    [GlobalSetup]
    public void Store()
    {
        SceneObject root = SceneObject.CreateTemplate("root");
        var pieces = new Piece[COUNT];
        for (int i = 0; i < COUNT; i++)
        {
            SceneObject piece = SceneObject.CreateTemplate($"piece {i}");
            // Only the root is added to the set below, so a piece gets into the bundle by being
            // its child.
            piece.transform.SetParent(root.transform, false);
            piece.transform.localPosition = new Vector3(i * 0.37f, 1, 2);
            // Repeats the values of the template by hand. A change to the pieces above must be
            // made here too, or the two benchmarks no longer read the same data.
            pieces[i] = new(piece.name, 0, piece.tag, true, 0, new TransformRecord([i * 0.37f, 1, 2], [0, 0, 0, 1], [1, 1, 1], true), []);
        }
        BundleSet set = new();
        set.Add(1, "root", root);
        _bundle = set.Write()[1].Bytes;
        _records = JsonSerializer.SerializeToUtf8Bytes(pieces);
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Reset();

    [Benchmark(Baseline = true)]
    public Piece[]? Records() => JsonSerializer.Deserialize<Piece[]>(_records);

    [Benchmark]
    public void Build() => Bundle.Check("bench", _bundle);
}

/// <summary>
/// Loading a bundle and getting all its 4,000 templates by name, compared with only loading it. Target: at most 1.5 times as long.
/// </summary>
public class BundleAssets
{
    const int COUNT = 4000;

    /// <summary>
    /// GetTempFileName also creates the file, so CleanUp has a file to delete in any case.
    /// </summary>
    readonly string _path = Path.GetTempFileName();

    [GlobalSetup]
    public void Store()
    {
        BundleSet set = new();
        for (int i = 0; i < COUNT; i++) set.Add(1, NameOf(i), SceneObject.CreateTemplate(NameOf(i)));
        File.WriteAllBytes(_path, set.Write()[1].Bytes);
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        File.Delete(_path);
        Loop.Reset();
    }

    /// <summary>
    /// Unloads within the measured time, as LoadAndGetAll does, so that the two differ only by the
    /// loop over the names.
    /// </summary>
    [Benchmark(Baseline = true)]
    public void Load() => Bundle.Load(_path).Unload();

    [Benchmark]
    public void LoadAndGetAll()
    {
        Bundle bundle = Bundle.Load(_path);
        for (int i = 0; i < COUNT; i++) bundle.LoadAsset<SceneObject>(NameOf(i));
        bundle.Unload();
    }

    /// <summary>
    /// Shared by Store and the lookups so that the names match. The lookups also pay for formatting
    /// these strings.
    /// </summary>
    static string NameOf(int i) => $"thing {i}";
}
