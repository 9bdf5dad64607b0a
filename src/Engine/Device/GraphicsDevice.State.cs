/*
 * Applies render settings to OpenGL by difference. SetState compares the wanted state with
 * s_state, the copy of what was last applied, and sends only the groups of settings that changed,
 * through helpers that translate the engine's enums into OpenGL's. Clear and Copy go through
 * SetState too, so s_state must stay in step with the context: a setting changed directly in
 * OpenGL would go unnoticed here.
 */
using System;
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine;

public static unsafe partial class GraphicsDevice
{
    /// <summary>
    /// Starts as default(GpuState), so a setting that equals its default isn't sent until it has
    /// differed once.
    /// </summary>
    static GpuState s_state;

    /// <summary>Sets the state for the next draw calls. Calls OpenGL only if the state differs from the current one.</summary>
    public static void SetState(in GpuState state)
    {
        if (Same(state, s_state)) return;
        GpuState old = s_state;
        s_state = state;
        if (state.blend != old.blend) SetBlend(state.blend, old.blend);
        if (state.stencil != old.stencil) SetStencil(state.stencil, old.stencil);
        if (state.depthTest != old.depthTest || state.writesDepth != old.writesDepth) SetDepth(state);
        if (state.cull != old.cull)
        {
            Switch(EnableCap.CullFace, state.cull != GpuCull.None);
            if (state.cull != GpuCull.None) gl.CullFace(state.cull == GpuCull.Back ? TriangleFace.Back : TriangleFace.Front);
        }
        // A mirroring transform reverses the winding of triangles, so the front face changes from
        // clockwise to counterclockwise and culling still removes the intended side.
        if (state.isMirrored != old.isMirrored) gl.FrontFace(state.isMirrored ? FrontFaceDirection.Ccw : FrontFaceDirection.CW);
        // A set bit blocks writing: 1 red, 2 green, 4 blue, 8 alpha. So 0 writes all channels and
        // 8 leaves the target's alpha unchanged.
        if (state.lockedChannels != old.lockedChannels)
            gl.ColorMask((state.lockedChannels & 1) == 0, (state.lockedChannels & 2) == 0,
                (state.lockedChannels & 4) == 0, (state.lockedChannels & 8) == 0);
        if (state.skipsPixels != old.skipsPixels) Switch(EnableCap.RasterizerDiscard, state.skipsPixels);
        if (state.depthBias != old.depthBias || state.slopeBias != old.slopeBias)
        {
            // One non-zero bias is enough to need the offset. PolygonOffset takes the slope factor
            // first, then the constant bias.
            Switch(EnableCap.PolygonOffsetFill, state.depthBias != 0 || state.slopeBias != 0);
            gl.PolygonOffset(state.slopeBias, state.depthBias);
        }
        if (!state.scissor.Equals(old.scissor))
        {
            RectInt s = state.scissor;
            // A rectangle of 0 x 0 means no limit. One of 0 x 5 still enables the test and lets no
            // pixel through.
            Switch(EnableCap.ScissorTest, s.width != 0 || s.height != 0);
            gl.Scissor(s.x, s.y, (uint)s.width, (uint)s.height);
        }
    }

    /// <summary>
    /// Compares raw bytes, so GpuState must not contain references. If only padding bytes differ,
    /// the result is false, which costs just the comparisons of the fields in SetState.
    /// </summary>
    static bool Same(in GpuState a, in GpuState b)
        => MemoryMarshal.AsBytes(new ReadOnlySpan<GpuState>(in a)).SequenceEqual(MemoryMarshal.AsBytes(new ReadOnlySpan<GpuState>(in b)));

    /// <summary>
    /// Going from one blend to another sends only functions and equations; going to default only
    /// disables blending. The old functions then stay in OpenGL, but leaving default sends them all
    /// again.
    /// </summary>
    static void SetBlend(GpuBlend blend, GpuBlend old)
    {
        if ((blend == default) != (old == default)) Switch(EnableCap.Blend, blend != default);
        if (blend == default) return;
        gl.BlendFuncSeparate(Factor(blend.source), Factor(blend.target), Factor(blend.sourceAlpha), Factor(blend.targetAlpha));
        gl.BlendEquationSeparate(Operation(blend.operation), Operation(blend.alphaOperation));
    }

    static void SetStencil(GpuStencil stencil, GpuStencil old)
    {
        if ((stencil == default) != (old == default)) Switch(EnableCap.StencilTest, stencil != default);
        if (stencil == default) return;
        gl.StencilFunc((StencilFunction)Compare(stencil.test), stencil.reference, stencil.readMask);
        // This mask also limits stencil clears, and it stays in force when the test is switched
        // off later.
        gl.StencilMask(stencil.writeMask);
        gl.StencilOp(Operation(stencil.fail), Operation(stencil.depthFail), Operation(stencil.pass));
    }

    /// <summary>
    /// Needs both depth fields, because together they decide whether the test is on: Always without
    /// writing disables it, while Less without writing tests against depth and leaves it unchanged.
    /// </summary>
    static void SetDepth(in GpuState state)
    {
        // OpenGL writes no depth while the depth test is disabled, so a state that only writes depth enables the test with Always.
        Switch(EnableCap.DepthTest, state.depthTest != GpuCompare.Always || state.writesDepth);
        gl.DepthFunc((DepthFunction)Compare(state.depthTest));
        // The mask applies to depth clears too, which is why Clear sets a state with writesDepth.
        gl.DepthMask(state.writesDepth);
    }

    static void Switch(EnableCap what, bool on)
    {
        if (on) gl.Enable(what);
        else gl.Disable(what);
    }

    /// <summary>
    /// Returns the general GLEnum, because the depth and stencil functions have separate enum types
    /// with the same values; callers cast it.
    /// </summary>
    static GLEnum Compare(GpuCompare test) => test switch
    {
        GpuCompare.Never => GLEnum.Never,
        GpuCompare.Less => GLEnum.Less,
        GpuCompare.LessEqual => GLEnum.Lequal,
        GpuCompare.Equal => GLEnum.Equal,
        GpuCompare.NotEqual => GLEnum.Notequal,
        GpuCompare.GreaterEqual => GLEnum.Gequal,
        GpuCompare.Greater => GLEnum.Greater,
        _ => GLEnum.Always,
    };

    static BlendingFactor Factor(GpuBlendFactor factor) => factor switch
    {
        GpuBlendFactor.One => BlendingFactor.One,
        GpuBlendFactor.SourceColor => BlendingFactor.SrcColor,
        GpuBlendFactor.OneMinusSourceColor => BlendingFactor.OneMinusSrcColor,
        GpuBlendFactor.TargetColor => BlendingFactor.DstColor,
        GpuBlendFactor.OneMinusTargetColor => BlendingFactor.OneMinusDstColor,
        GpuBlendFactor.SourceAlpha => BlendingFactor.SrcAlpha,
        GpuBlendFactor.OneMinusSourceAlpha => BlendingFactor.OneMinusSrcAlpha,
        GpuBlendFactor.TargetAlpha => BlendingFactor.DstAlpha,
        GpuBlendFactor.OneMinusTargetAlpha => BlendingFactor.OneMinusDstAlpha,
        GpuBlendFactor.SourceAlphaSaturated => BlendingFactor.SrcAlphaSaturate,
        _ => BlendingFactor.Zero,
    };

    /// <summary>
    /// Subtract is source minus target, ReverseSubtract is target minus source. Min and Max ignore
    /// the blend factors.
    /// </summary>
    static BlendEquationModeEXT Operation(GpuBlendOperation operation) => operation switch
    {
        GpuBlendOperation.Subtract => BlendEquationModeEXT.FuncSubtract,
        GpuBlendOperation.ReverseSubtract => BlendEquationModeEXT.FuncReverseSubtract,
        GpuBlendOperation.Min => BlendEquationModeEXT.Min,
        GpuBlendOperation.Max => BlendEquationModeEXT.Max,
        _ => BlendEquationModeEXT.FuncAdd,
    };

    /// <summary>
    /// Increase and Decrease stop at the ends of the range, the Wrap forms continue at the other
    /// end: with 8 bits, 255 becomes 255 or 0.
    /// </summary>
    static StencilOp Operation(GpuStencilOperation operation) => operation switch
    {
        GpuStencilOperation.Zero => StencilOp.Zero,
        GpuStencilOperation.Replace => StencilOp.Replace,
        GpuStencilOperation.Increase => StencilOp.Incr,
        GpuStencilOperation.Decrease => StencilOp.Decr,
        GpuStencilOperation.IncreaseWrap => StencilOp.IncrWrap,
        GpuStencilOperation.DecreaseWrap => StencilOp.DecrWrap,
        GpuStencilOperation.Invert => StencilOp.Invert,
        _ => StencilOp.Keep,
    };
}
