using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// A buffer of vectors that shaders read by index, as a samplerBuffer. All shaders read the instance that was created last.
/// </summary>
public sealed class GpuTexels : GpuResource
{
    public GpuTexels(string name, GpuBuffer buffer) : base(name)
    {
        Own(GraphicsDevice.gl.GenTexture());
        GraphicsDevice.Activate(GraphicsDevice.TEXELS_UNIT);
        GraphicsDevice.gl.BindTexture(TextureTarget.TextureBuffer, id);
        GraphicsDevice.gl.TexBuffer(TextureTarget.TextureBuffer, SizedInternalFormat.Rgba32f, buffer.id);
    }

    protected override void Free() => GraphicsDevice.gl.DeleteTexture(id);
}
