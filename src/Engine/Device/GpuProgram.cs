using System.Collections.Generic;
using Silk.NET.OpenGL;

namespace Engine;

public enum GpuUniformKind : byte { Float, Vector2, Vector3, Vector4, Matrix, Int, Texture, Other }

/// <summary>A uniform of a program.</summary>
/// <param name="length">Number of elements of an array; otherwise 1.</param>
/// <param name="unit">The texture unit of a texture, or the first one of an array of textures; -1 for other uniforms.</param>
public readonly record struct GpuUniform(string name, GpuUniformKind kind, int location, int length, int unit);

/// <summary>A compiled variant of a shader, with the locations of its uniforms.</summary>
public sealed class GpuProgram : GpuResource
{
    static readonly Dictionary<string, int> s_blockSlots = [];

    readonly Dictionary<string, int> _locations = [];
    readonly Dictionary<string, int> _units = [];

    /// <summary>
    /// The program's active uniforms. Doesn't include buffer textures (see <see cref="GpuTexels"/>) or the members of uniform blocks.
    /// </summary>
    public GpuUniform[] uniforms { get; }

    internal GpuProgram(string name, uint program) : base(name)
    {
        Own(program);
        GL gl = GraphicsDevice.gl;
        GraphicsDevice.Use(this);
        int units = 0;
        var found = new List<GpuUniform>();
        for (uint i = 0, count = (uint)gl.GetProgram(id, ProgramPropertyARB.ActiveUniforms); i < count; i++)
        {
            string uniform = gl.GetActiveUniform(id, i, out int length, out UniformType type);
            int location = gl.GetUniformLocation(id, uniform);
            if (location < 0) continue;
            if (type == UniformType.SamplerBuffer)
            {
                gl.Uniform1(location, GraphicsDevice.TEXELS_UNIT);
                continue;
            }
            uniform = uniform.Replace("[0]", "");
            _locations.Add(uniform, location);
            found.Add(new GpuUniform(uniform, KindOf(type), location, length, IsTexture(type) ? units : -1));
            if (!IsTexture(type)) continue;
            _units.Add(uniform, units);
            for (int k = 0; k < length; k++) gl.Uniform1(location + k, units++);
        }
        uniforms = [.. found];
        for (uint i = 0, count = (uint)gl.GetProgram(id, ProgramPropertyARB.ActiveUniformBlocks); i < count; i++)
        {
            gl.GetActiveUniformBlockName(id, i, 256, out _, out string block);
            gl.UniformBlockBinding(id, i, (uint)BlockSlot(block));
        }
    }

    /// <summary>
    /// Returns the location of a uniform; -1 if the variant doesn't use it. Setting the value of location -1 has no effect.
    /// </summary>
    public int Location(string uniform) => _locations.GetValueOrDefault(uniform, -1);

    /// <summary>Returns the first texture unit of a sampler; -1 if the variant doesn't use it.</summary>
    public int TextureUnit(string sampler) => _units.GetValueOrDefault(sampler, -1);

    /// <summary>Returns a uniform block's slot. It is the same in all programs, so that the block is bound only once for all.</summary>
    public static int BlockSlot(string block)
    {
        if (!s_blockSlots.TryGetValue(block, out int slot))
            s_blockSlots.Add(block, slot = s_blockSlots.Count);
        return slot;
    }

    protected override void Free()
    {
        GraphicsDevice.Forget(this);
        GraphicsDevice.gl.DeleteProgram(id);
    }

    static GpuUniformKind KindOf(UniformType type) => type switch
    {
        UniformType.Float => GpuUniformKind.Float,
        UniformType.FloatVec2 => GpuUniformKind.Vector2,
        UniformType.FloatVec3 => GpuUniformKind.Vector3,
        UniformType.FloatVec4 => GpuUniformKind.Vector4,
        UniformType.FloatMat4 => GpuUniformKind.Matrix,
        UniformType.Int or UniformType.Bool => GpuUniformKind.Int,
        _ => IsTexture(type) ? GpuUniformKind.Texture : GpuUniformKind.Other,
    };

    static bool IsTexture(UniformType type) => type
        is UniformType.Sampler2D or UniformType.Sampler2DArray or UniformType.Sampler2DMultisample
        or UniformType.Sampler2DShadow or UniformType.Sampler2DArrayShadow;
}
