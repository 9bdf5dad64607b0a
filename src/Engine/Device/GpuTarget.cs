/*
 * Groups existing textures into an OpenGL framebuffer for drawing or for reading pixels back. The
 * constructor does the work: it attaches one level and layer of each texture, selects the colour
 * outputs and lets the driver check the combination. Disposal deletes only the framebuffer, so the
 * textures must outlive the target's use.
 */
using System;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// Textures to draw into: colour textures, a depth texture, or both. All should have the same size and sample count.
/// The target doesn't own them.
/// </summary>
public sealed unsafe class GpuTarget : GpuResource
{
    public readonly GpuTexture[] colors;
    public readonly GpuTexture? depth;

    public int width { get; }
    public int height { get; }
    public int samples { get; }
    internal readonly bool isLinearLight;

    public GpuTarget(string name, GpuTexture[] colors, GpuTexture? depth, int level = 0, int layer = 0) : base(name)
    {
        GpuTexture first = colors.Length > 0 ? colors[0] : depth ?? throw new ArgumentException($"Target '{name}' has no texture");
        this.colors = colors;
        this.depth = depth;
        // The first colour texture, or else the depth texture, sets the size. At level 3, 300 x
        // 200 becomes 37 x 25; a side never falls below 1.
        width = Math.Max(first.width >> level, 1);
        height = Math.Max(first.height >> level, 1);
        samples = first.samples;
        GL gl = GraphicsDevice.gl;
        Own(gl.GenFramebuffer());
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, id);
        // Without colour textures the list is a single None, so a target with only depth writes no
        // colour.
        Span<GLEnum> drawn = stackalloc GLEnum[Math.Max(colors.Length, 1)];
        drawn[0] = GLEnum.None;
        for (int i = 0; i < colors.Length; i++)
        {
            drawn[i] = GLEnum.ColorAttachment0 + i;
            isLinearLight |= colors[i].format == GpuFormat.SRGBA8;
            Attach(FramebufferAttachment.ColorAttachment0 + i, colors[i], level, layer);
        }
        if (depth != null)
        {
            FramebufferAttachment point = depth.format == GpuFormat.Depth24Stencil8
                ? FramebufferAttachment.DepthStencilAttachment
                : FramebufferAttachment.DepthAttachment;
            Attach(point, depth, level, layer);
        }
        fixed (GLEnum* p = drawn)
            gl.DrawBuffers((uint)drawn.Length, p);
        gl.ReadBuffer(colors.Length > 0 ? ReadBufferMode.ColorAttachment0 : ReadBufferMode.None);
        // The check applies to the bound framebuffer, so it has to come before RebindTarget.
        GLEnum status = gl.CheckFramebufferStatus(FramebufferTarget.Framebuffer);
        GraphicsDevice.RebindTarget();
        if (status == GLEnum.FramebufferComplete) return;
        // A throwing constructor gives the caller no object to dispose, so the framebuffer is
        // released here.
        Dispose();
        throw new ArgumentException($"The textures of target '{name}' can't be combined ({status})");
    }

    static void Attach(FramebufferAttachment point, GpuTexture texture, int level, int layer)
    {
        // A plain texture has 0 layers, and the layer argument is then ignored.
        if (texture.layers > 0) GraphicsDevice.gl.FramebufferTextureLayer(FramebufferTarget.Framebuffer, point, texture.id, level, layer);
        else GraphicsDevice.gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, point, texture.target, texture.id, level);
    }

    protected override void Free()
    {
        GraphicsDevice.Forget(this);
        GraphicsDevice.gl.DeleteFramebuffer(id);
    }
}
