/*
 * Compares the render pipeline with bare OpenGL calls for the same 2,000 triangles, each in a mesh
 * of its own. Both benchmarks draw a whole frame with the same camera, so the frame's fixed costs
 * count on both sides. Pipeline lets the camera see all layers. DirectCalls hides all layers and
 * switches on a render feature, whose pass calls back into Call to draw from the ids and matrices
 * that SetUp collected.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using SDL;
using Silk.NET.OpenGL;

namespace Norq.Bench;

/// <summary>
/// Culling, sorting and drawing 2,000 renderers, compared with making the same OpenGL calls directly. Target: at most 1.1 times as long,
/// nothing allocated.
/// </summary>
public unsafe class SceneDraws
{
    const int COUNT = 2000, MATERIALS = 50;

    const string SHADER = """
        #shader Bench/Flat
        #pass Forward pixels off
        #property _Color color 1 1 1 1
        #include Common
        #ifdef VERTEX
        void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
        #else
        uniform vec4 _Color;
        out vec4 color;
        void main() { color = _Color; }
        #endif
        """;

    readonly Mesh[] _meshes = new Mesh[COUNT];
    readonly uint[] _arrays = new uint[COUNT];
    readonly Matrix4x4[] _matrices = new Matrix4x4[COUNT];
    Camera _camera = null!;
    uint _program;
    int _color, _matrix;
    GL _gl = null!;
    Calls _calls = null!;

    /// <summary>Makes the OpenGL calls of <see cref="DirectCalls"/> right before the camera would draw opaque objects.</summary>
    sealed class Calls(SceneDraws own) : RenderFeature
    {
        /// <summary>
        /// One pass object is kept and added again for each frame, so the baseline allocates none.
        /// </summary>
        readonly Pass _pass = new(own) { renderPassEvent = RenderEvents.BEFORE_OPAQUES };

        public override void AddPasses(RenderContext context) => context.AddPass(_pass);

        sealed class Pass(SceneDraws own) : RenderPass
        {
            public override void Execute(RenderContext context) => own.Call();
        }
    }

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        RenderPipeline.asset.msaaSampleCount = 1;
        _camera = new SceneObject("camera").AddComponent<Camera>();
        _camera.clearFlags = CameraClearFlags.SolidColor;
        _camera.transform.position = new Vector3(0, 0, -100);
        var shader = new Engine.Shader("bench", SHADER);
        var materials = new Material[MATERIALS];
        for (int i = 0; i < MATERIALS; i++) materials[i] = new Material(shader) { color = new Color(i / 50f, 0, 0) };
        for (int i = 0; i < COUNT; i++)
        {
            _meshes[i] = new Mesh();
            _meshes[i].SetVertices([new(0, 0, 0), new(0, 1, 0), new(1, 0, 0)]);
            _meshes[i].SetIndices([0, 1, 2]);
            var thing = new SceneObject("thing", typeof(MeshFilter), typeof(MeshRenderer));
            // The objects form a grid of 50 columns and 40 rows with varying depth. For example,
            // number 123 is at (-2, -18, 4).
            thing.transform.position = new Vector3(i % 50 - 25, i / 50 - 20, i % 7);
            thing.GetComponent<MeshFilter>()!.mesh = _meshes[i];
            // Neighbours get different materials (0, 7, 14 and so on), which leaves the pipeline
            // something to sort. As 7 and 50 share no factor, each material is used by 40 objects.
            thing.GetComponent<MeshRenderer>()!.sharedMaterial = materials[i * 7 % MATERIALS];
            _matrices[i] = thing.transform.localToWorldMatrix;
        }
        // A frame is drawn before the code below reads the ids of the meshes and the program on
        // the graphics device.
        Loop.Frame(0.01f);
        // The feature starts inactive and DirectCalls switches it off again after its frame.
        // Otherwise Pipeline would pay for the direct calls as well.
        RenderPipeline.Use(_calls = new Calls(this) { isActive = false });

        _gl = GL.GetApi(name => SDL3.SDL_GL_GetProcAddress(name));
        for (int i = 0; i < COUNT; i++) _arrays[i] = _meshes[i].gpu.id;
        // One program is enough for Call, because all materials share one shader and differ only
        // in color.
        GpuProgram program = materials[0].Program(0, PipelineKeyword.None)!.gpu!;
        (_program, _color, _matrix) = (program.id, program.Location("_Color"), program.Location("_ObjectToWorld"));
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void DirectCalls()
    {
        _calls.isActive = true;
        Draw(layers: 0);
        _calls.isActive = false;
    }

    [Benchmark]
    public void Pipeline() => Draw(layers: -1);

    void Draw(int layers)
    {
        _camera.cullingMask = layers;
        RenderPipeline.DrawFrame();
    }

    void Call()
    {
        // Triangles are dropped before they become pixels, so the time goes into the calls
        // themselves. This state belongs to the OpenGL context and must be reset after the loop,
        // or later draws would show nothing.
        _gl.Enable(EnableCap.RasterizerDiscard);
        _gl.UseProgram(_program);
        fixed (Matrix4x4* matrices = _matrices)
            for (int i = 0; i < COUNT; i++)
            {
                if (i % (COUNT / MATERIALS) == 0) _gl.Uniform4(_color, i, 0f, 0f, 1f); // as if sorted by material
                // The matrix isn't transposed, so Matrix4x4 must lie in memory column by column.
                // The array is pinned while OpenGL reads from the pointer.
                _gl.UniformMatrix4(_matrix, 1, false, (float*)(matrices + i));
                _gl.BindVertexArray(_arrays[i]);
                _gl.DrawElements(PrimitiveType.Triangles, 3, DrawElementsType.UnsignedShort, null);
            }
        _gl.Disable(EnableCap.RasterizerDiscard);
        // Otherwise the device would assume that its last vertex array and program are still bound.
        GraphicsDevice.Forget();
    }
}
