/*
 * Compares the cost of a frame with 1,000 skinned meshes to one with 1,000 plain meshes. SetUp
 * puts a plain and a skinned object at each position, on separate layers. Each benchmark shows the
 * camera only one layer and draws a frame, so camera, light and material are the same for both.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// Drawing 1,000 skinned meshes, compared with drawing meshes without bones. Target: at most twice as long with one bone per mesh, nothing
/// allocated.
/// </summary>
public class SkinnedDraws
{
    /// <summary>
    /// PLAIN and SKINNED are layer numbers, which Draw turns into masks: 1 &lt;&lt; 1 = 2 and 1
    /// &lt;&lt; 2 = 4.
    /// </summary>
    const int COUNT = 1000, PLAIN = 1, SKINNED = 2;

    Camera _camera = null!;

    [Params(1, 30)] public int Bones;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        RenderPipeline.asset.msaaSampleCount = 1;
        RenderPipeline.asset.shadowDistance = 200;
        new SceneObject("sun").AddComponent<Light>();
        _camera = new SceneObject("camera").AddComponent<Camera>()!;
        _camera.transform.position = new Vector3(0, 0, -100);
        var mesh = new Mesh();
        // More vertices than the triangle needs, so that each bone has one.
        var vertices = new Vector3[30];
        (vertices[1], vertices[2]) = (new Vector3(0, 0.1f, 0), new Vector3(0.1f, 0, 0));
        mesh.SetVertices(vertices);
        mesh.SetIndices([0, 1, 2]);
        // The weights go to a copy, so the plain renderers keep a mesh without bones.
        var skin = (Mesh)Object.Instantiate(mesh)!;
        var weights = new BoneWeight[vertices.Length];
        // With one bone, all vertices follow bone 0. With 30, vertex i follows bone i, though the
        // triangle uses only the first three.
        for (int i = 0; i < weights.Length; i++) weights[i] = new BoneWeight { bone0 = (byte)(i % Bones), weight0 = 1 };
        skin.SetBoneWeights(weights);
        var material = new Material(Engine.Shader.Find("Engine/Lit"));
        for (int i = 0; i < COUNT; i++)
        {
            var plain = new SceneObject("plain", typeof(MeshFilter), typeof(MeshRenderer)) { layer = PLAIN };
            plain.GetComponent<MeshFilter>()!.mesh = mesh;
            plain.GetComponent<MeshRenderer>()!.sharedMaterial = material;
            var skinned = new SceneObject("skinned") { layer = SKINNED };
            plain.transform.position = skinned.transform.position = new Vector3(i % 50 - 25, i / 50 - 10, 0);
            SkinnedMeshRenderer renderer = skinned.AddComponent<SkinnedMeshRenderer>()!;
            (renderer.sharedMesh, renderer.sharedMaterial, renderer.bones) = (skin, material, new Transform[Bones]);
            for (int k = 0; k < Bones; k++)
            {
                renderer.bones[k] = new SceneObject("bone").transform;
                // Passing false keeps the bone's local position, so it moves to its parent instead
                // of staying where it was made.
                renderer.bones[k]!.SetParent(skinned.transform, false);
            }
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void Plain() => Draw(PLAIN);

    [Benchmark]
    public void Skinned() => Draw(SKINNED);

    void Draw(int layer)
    {
        _camera.cullingMask = 1 << layer;
        RenderPipeline.DrawFrame();
        // Waits until the graphics device has finished, so that its work counts too and doesn't
        // run on into the next call.
        GraphicsDevice.gl.Finish();
    }
}
