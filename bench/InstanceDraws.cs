/*
 * Measures two ways of submitting 10,000 cubes: Arrays makes a call for each slice of its
 * matrices, tints and fades, while Records passes one array of packed vectors in a single call.
 * Setup starts the engine off screen and creates the material that both share. Both benchmarks end
 * by clearing the draw requests, so that one invocation doesn't leave its requests to the next.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// The CPU time for drawing 10,000 instances of a mesh with one call, compared with a call for every 1,023 instances. Target: at most 0.2
/// times as long, nothing allocated.
/// </summary>
public class InstanceDraws
{
    const int COUNT = 10_000, STRIDE = 5;

    const string SHADER = """
        #shader Bench/Instances
        #pass Forward
        #instance vec4 _Tint
        #instance float _Fade
        #include Common
        """;

    readonly Matrix4x4[] _matrices = new Matrix4x4[COUNT];
    /// <summary>
    /// Each instance takes STRIDE consecutive vectors in _records, 50,000 in all.
    /// </summary>
    readonly Vector4[] _tints = new Vector4[COUNT], _records = new Vector4[COUNT * STRIDE];
    readonly float[] _fades = new float[COUNT];
    readonly PropertyBlock _block = new();
    Material _material = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _material = new Material(new Shader("bench", SHADER));
        Array.Fill(_matrices, Matrix4x4.identity);
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void Arrays()
    {
        for (int first = 0; first < COUNT; first += Graphics.MAX_INSTANCES)
        {
            // The last slice is shorter: at 1,023 instances per call, nine full slices cover 9,207
            // and the tenth has the remaining 793.
            int count = Math.Min(Graphics.MAX_INSTANCES, COUNT - first);
            _block.Clear();
            _block.SetVectorArray("_Tint", _tints.AsSpan(first, count));
            _block.SetFloatArray("_Fade", _fades.AsSpan(first, count));
            Graphics.DrawMeshes(StandardMeshes.cube, 0, _material, _matrices.AsSpan(first, count), _block);
        }
        DrawRequests.Clear();
    }

    [Benchmark]
    public void Records()
    {
        Graphics.DrawMeshes(StandardMeshes.cube, 0, _material, _records, new Bounds(Vector3.zero, Vector3.one));
        DrawRequests.Clear();
    }
}
