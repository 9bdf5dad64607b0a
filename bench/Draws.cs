/*
 * Both benchmarks draw the same two triangles in turn with one shader, once through GraphicsDevice
 * and once through a separate GL binding on the same context. Rasterization is switched off in
 * both, so the time is that of the calls and not of filling pixels. SetUp creates the objects
 * through the engine and reads their OpenGL names for the direct calls.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using SDL;
using Silk.NET.OpenGL;

namespace Norq.Bench;

/// <summary>
/// Making 2,000 draw calls through the graphics device, compared with calling OpenGL directly. Target: at most 1.3 times as long, nothing
/// allocated.
/// </summary>
public unsafe class Draws
{
    const int COUNT = 2000;

    const string SHADER = """
        #ifdef VERTEX
        layout(location = 0) in vec3 position;
        uniform vec4 offset;
        void main() { gl_Position = vec4(position * offset.w + offset.xyz, 1); }
        #else
        out vec4 colour;
        void main() { colour = vec4(1); }
        #endif
        """;

    readonly GpuVertices[] _vertices = new GpuVertices[2];
    readonly uint[] _arrays = new uint[2];
    GpuProgram _program = null!;
    int _offset;
    GL _gl = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _program = new GpuShader("draws", SHADER).Variant();
        _offset = _program.Location("offset");
        GpuBuffer vertices = GpuBuffer.Of<Vector3>("vertices", [new(0, 0, 0), new(0, 1, 0), new(1, 0, 0)]);
        GpuBuffer indices = GpuBuffer.Of<ushort>("indices", [0, 1, 2]);
        // A vertex is three floats, which makes the stride 12 bytes.
        var layout = new GpuLayout(12, false, new GpuAttribute(0, GpuAttributeType.Float3, 0));
        _gl = GL.GetApi(name => SDL3.SDL_GL_GetProcAddress(name));
        for (int i = 0; i < 2; i++)
        {
            _vertices[i] = new GpuVertices("triangle", indices);
            _vertices[i].Connect(layout, vertices);
            // Asks OpenGL for the array that is bound now, so this relies on Connect leaving its
            // vertex array bound.
            _arrays[i] = (uint)_gl.GetInteger(GetPName.VertexArrayBinding);
        }
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void DirectCalls()
    {
        _gl.Enable(EnableCap.RasterizerDiscard);
        // Must come before Uniform4, which writes to the program in use.
        _gl.UseProgram(_program.id);
        for (int i = 0; i < COUNT; i++)
        {
            _gl.Uniform4(_offset, i, 0f, 0f, 1f);
            // The lowest bit of i alternates between the arrays, so each draw has to switch and no
            // bind can be skipped as a repetition.
            _gl.BindVertexArray(_arrays[i & 1]);
            _gl.DrawElements(PrimitiveType.Triangles, 3, DrawElementsType.UnsignedShort, null);
        }
        // These calls bypass GraphicsDevice, so the state is put back here. Array 1 is also the
        // one that Device binds last, as 1999 & 1 = 1.
        _gl.Disable(EnableCap.RasterizerDiscard);
        _gl.BindVertexArray(_arrays[1]);
    }

    [Benchmark]
    public void Device()
    {
        var state = new GpuState { skipsPixels = true };
        for (int i = 0; i < COUNT; i++)
        {
            // State and program are set again for each draw, unlike in DirectCalls, so the cost of
            // repeating the same values is part of the result.
            GraphicsDevice.SetState(state);
            GraphicsDevice.Use(_program);
            GraphicsDevice.SetUniform(_offset, new Vector4(i, 0, 0, 1));
            GraphicsDevice.Draw(_vertices[i & 1], GpuTopology.Triangles, 0, 3);
        }
        GraphicsDevice.SetState(default);
    }
}
