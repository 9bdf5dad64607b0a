using System;
using System.Text.Unicode;
using Silk.NET.OpenGL;

namespace Engine;

public enum GpuTopology : byte { Points, Lines, LineStrip, Triangles, TriangleStrip }

/// <summary>A thin layer over OpenGL 4.1 that skips many redundant calls. Clip depth is -1 to 1, and front faces are clockwise.</summary>
public static unsafe partial class GraphicsDevice
{
    const int UNITS = 16, WORK_UNIT = UNITS;
    /// <summary>Texture unit of the current <see cref="GpuTexels"/>. Nothing else is bound to it.</summary>
    internal const int TEXELS_UNIT = UNITS + 1;

    internal static GL gl = null!;

    static GpuTarget? s_target;
    static GpuProgram? s_program;
    static GpuVertices? s_vertices;
    static GpuVertices? s_nothing;
    static readonly GpuTexture?[] s_textures = new GpuTexture?[UNITS];
    static int s_activeUnit;
    static bool s_hasScopes;

    public static int maxTextureSize { get; private set; }
    public static int maxSamples { get; private set; }
    public static float maxAnisotropy { get; private set; }
    /// <summary>Offsets of bound uniform blocks must be multiples of this.</summary>
    public static int blockAlignment { get; private set; }

    public static GpuTarget target => s_target ?? screen;

    /// <summary>Sets the textures that the next draw calls draw into, with a viewport of their whole size.</summary>
    public static void SetTarget(GpuTarget target)
    {
        if (s_target != target)
        {
            gl.BindFramebuffer(FramebufferTarget.Framebuffer, target.id);
            if (s_target == null || s_target.isLinearLight != target.isLinearLight) Switch(EnableCap.FramebufferSrgb, target.isLinearLight);
            s_target = target;
        }
        SetViewport(new RectInt(0, 0, target.width, target.height));
    }

    /// <summary>Sets the area of the target that clip space is mapped to.</summary>
    public static void SetViewport(RectInt area) => gl.Viewport(area.x, area.y, (uint)area.width, (uint)area.height);

    /// <summary>
    /// Clears the target, or only the part within the scissor rectangle. Buffers for which no value is given stay unchanged.
    /// </summary>
    public static void Clear(Color? color, float? depth = null, int? stencil = null, RectInt scissor = default)
    {
        SetState(new GpuState { writesDepth = true, stencil = new GpuStencil(GpuCompare.Always, 0), scissor = scissor });
        if (color is { } c)
            for (int i = 0; i < s_target!.colors.Length; i++)
                gl.ClearBuffer(BufferKind.Color, i, (float*)&c);
        if (s_target!.depth == null) return;
        if (depth is { } d) gl.ClearBuffer(BufferKind.Depth, 0, &d);
        if (stencil is { } s && s_target.depth.format == GpuFormat.Depth24Stencil8) gl.ClearBuffer(BufferKind.Stencil, 0, &s);
    }

    public static void Use(GpuProgram program)
    {
        if (s_program == program) return;
        gl.UseProgram(program.id);
        s_program = program;
    }

    /// <summary>Sets a uniform of the program in use.</summary>
    public static void SetUniform(int location, int value) => gl.Uniform1(location, value);
    public static void SetUniform(int location, float value) => gl.Uniform1(location, value);
    public static void SetUniform(int location, Vector2 value) => gl.Uniform2(location, 1, (float*)&value);
    public static void SetUniform(int location, Vector3 value) => gl.Uniform3(location, 1, (float*)&value);
    public static void SetUniform(int location, Vector4 value) => gl.Uniform4(location, 1, (float*)&value);
    public static void SetUniform(int location, Color value) => gl.Uniform4(location, 1, (float*)&value);
    public static void SetUniform(int location, in Matrix4x4 value) => SetUniforms(location, new ReadOnlySpan<Matrix4x4>(in value));

    public static void SetUniforms(int location, ReadOnlySpan<float> values)
    {
        fixed (float* p = values) gl.Uniform1(location, (uint)values.Length, p);
    }

    public static void SetUniforms(int location, ReadOnlySpan<Vector4> values)
    {
        fixed (Vector4* p = values) gl.Uniform4(location, (uint)values.Length, (float*)p);
    }

    public static void SetUniforms(int location, ReadOnlySpan<Matrix4x4> values)
    {
        fixed (Matrix4x4* p = values) gl.UniformMatrix4(location, (uint)values.Length, false, (float*)p);
    }

    /// <summary>Binds a part of a buffer to a uniform block, for all programs.</summary>
    public static void SetBlock(int slot, GpuBuffer buffer, int offset, int size)
        => gl.BindBufferRange(BufferTargetARB.UniformBuffer, (uint)slot, buffer.id, offset, (nuint)size);

    public static void SetTexture(int unit, GpuTexture texture)
    {
        if ((uint)unit >= UNITS || s_textures[unit] == texture) return;
        Activate(unit);
        gl.BindTexture(texture.target, texture.id);
        s_textures[unit] = texture;
    }

    /// <summary>Draws a range of the indices, or a range of the vertices if there are no indices.</summary>
    public static void Draw(GpuVertices vertices, GpuTopology topology, int first, int count, int instances = 1, int baseVertex = 0)
    {
        UseVertices(vertices);
        PrimitiveType type = topology switch
        {
            GpuTopology.Triangles => PrimitiveType.Triangles,
            GpuTopology.TriangleStrip => PrimitiveType.TriangleStrip,
            GpuTopology.Lines => PrimitiveType.Lines,
            GpuTopology.LineStrip => PrimitiveType.LineStrip,
            _ => PrimitiveType.Points,
        };
        if (vertices.indexSize == 0)
        {
            if (instances == 1) gl.DrawArrays(type, first, (uint)count);
            else gl.DrawArraysInstanced(type, first, (uint)count, (uint)instances);
            return;
        }
        void* offset = (void*)(first * vertices.indexSize);
        if (instances == 1 && baseVertex == 0) gl.DrawElements(type, (uint)count, vertices.indexType, offset);
        else gl.DrawElementsInstancedBaseVertex(type, (uint)count, vertices.indexType, offset, (uint)instances, baseVertex);
    }

    /// <summary>Draws one triangle that covers the target. The vertex shader calculates its vertices from gl_VertexID.</summary>
    public static void DrawScreen() => Draw(s_nothing!, GpuTopology.Triangles, 0, 3);

    /// <summary>Copies a target to another one. Can resolve multisampling or scale the content, but not both at once.</summary>
    public static void Copy(GpuTarget from, GpuTarget to, bool color = true, bool depth = false)
    {
        if (s_state.scissor.width != 0) SetState(default);
        gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, from.id);
        gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, to.id);
        bool stretched = from.width != to.width || from.height != to.height;
        ClearBufferMask parts = (color ? ClearBufferMask.ColorBufferBit : 0) | (depth ? ClearBufferMask.DepthBufferBit : 0);
        BlitFramebufferFilter filter = stretched && !depth ? BlitFramebufferFilter.Linear : BlitFramebufferFilter.Nearest;
        gl.BlitFramebuffer(0, 0, from.width, from.height, 0, 0, to.width, to.height, parts, filter);
        RebindTarget();
    }

    /// <summary>Names all draw calls until the matching <see cref="EndScope"/>, for graphics debuggers.</summary>
    public static void BeginScope(string name)
    {
        if (!s_hasScopes) return;
        byte* text = stackalloc byte[64];
        Utf8.FromUtf16(name, new Span<byte>(text, 64), out _, out int length);
        gl.PushDebugGroup(DebugSource.DebugSourceApplication, 0, (uint)length, text);
    }

    public static void EndScope()
    {
        if (s_hasScopes) gl.PopDebugGroup();
    }

    internal static void UseVertices(GpuVertices vertices)
    {
        if (s_vertices == vertices) return;
        gl.BindVertexArray(vertices.id);
        s_vertices = vertices;
    }

    /// <summary>Binds the current target again, after another framebuffer was bound.</summary>
    internal static void RebindTarget() => gl.BindFramebuffer(FramebufferTarget.Framebuffer, s_target?.id ?? 0);

    /// <summary>Binds a texture so that it can be changed. Uses a texture unit that no draw call uses.</summary>
    internal static void BindForChanges(GpuTexture texture)
    {
        Activate(WORK_UNIT);
        gl.BindTexture(texture.target, texture.id);
    }

    internal static void Activate(int unit)
    {
        if (s_activeUnit == unit) return;
        gl.ActiveTexture(TextureUnit.Texture0 + unit);
        s_activeUnit = unit;
    }

    // OpenGL can give the id of a deleted object to a new one, so a deleted object must no longer count as bound.
    internal static void Forget(GpuVertices vertices) { if (s_vertices == vertices) s_vertices = null; }
    internal static void Forget(GpuProgram program) { if (s_program == program) s_program = null; }
    internal static void Forget(GpuTexture texture)
    {
        for (int i = 0; i < UNITS; i++)
            if (s_textures[i] == texture) s_textures[i] = null;
    }
    /// <summary>
    /// Must be called after other code has used OpenGL directly, because this class then no longer knows which program and vertices are
    /// bound.
    /// </summary>
    internal static void Forget()
    {
        s_vertices = null;
        s_program = null;
    }
    internal static void Forget(GpuTarget target) { if (s_target == target) s_target = null; }
}
