using System;

namespace Engine;

/// <summary>One pass of a shader: its name, which is also defined as a macro in the code, and its render state.</summary>
public sealed class ShaderPass
{
    /// <summary>
    /// Names of passes that cameras skip. Shadow passes draw the shadow map; depth passes aren't drawn by the engine.
    /// </summary>
    public const string SHADOW = "ShadowCaster", DEPTH = "DepthOnly";

    /// <summary>A part of the render state whose value is a property of the material, as in "cull [_Cull]".</summary>
    internal readonly record struct Choice(string part, int property);

    public string name { get; }
    internal GpuState state = GpuState.OPAQUE;
    internal Choice[] choices = [];
    internal int levelOfDetail;
    /// <summary>
    /// If not 0, this pass is a substitute for passes with this level of detail. It is drawn while <see cref="Shader.maximumLOD"/>
    /// excludes those passes.
    /// </summary>
    internal int below;
    internal bool isDrawnByCameras => name != SHADOW && name != DEPTH;

    internal ShaderPass(string name) => this.name = name;

    internal GpuState StateFor(Material material)
    {
        GpuState result = state;
        foreach (Choice choice in choices) Set(ref result, choice.part, material.GetInt(choice.property));
        // These factors just replace the target's colour, which is faster with blending turned off.
        if (result.blend is { source: GpuBlendFactor.One, target: GpuBlendFactor.Zero }) result.blend = GpuBlend.OFF;
        if (result.stencil != default) result.stencil = result.stencil with { readMask = 255, writeMask = 255 };
        return result;
    }

    /// <summary>Sets a part of the state from words of the "#pass" line. Returns false if the part or the value is unknown.</summary>
    internal static bool Set(ref GpuState state, string part, string value)
    {
        switch (part)
        {
            case "cull" when Enum.TryParse(value, true, out GpuCull cull): state.cull = cull; return true;
            case "depth" when Enum.TryParse(value, true, out GpuCompare test): state.depthTest = test; return true;
            case "write" when value is "on" or "off": state.writesDepth = value == "on"; return true;
            case "colour" when value is "on" or "off": state.lockedChannels = value == "on" ? (byte)0 : (byte)15; return true;
            case "pixels" when value is "on" or "off": state.skipsPixels = value == "off"; return true;
            case "bias" when int.TryParse(value, out int bias): state.depthBias = state.slopeBias = bias; return true;
            case "blend":
                GpuBlend? blend = value switch
                {
                    "off" => GpuBlend.OFF, "alpha" => GpuBlend.ALPHA, "premultiplied" => GpuBlend.PREMULTIPLIED,
                    "add" => GpuBlend.ADD, "multiply" => GpuBlend.MULTIPLY,
                    "subtract" => GpuBlend.ADD with { source = GpuBlendFactor.One, operation = GpuBlendOperation.ReverseSubtract },
                    "inverse" => new GpuBlend(
                        GpuBlendFactor.Zero, GpuBlendFactor.OneMinusSourceColor, GpuBlendFactor.Zero, GpuBlendFactor.One),
                    "max" => new GpuBlend(GpuBlendFactor.One, GpuBlendFactor.One, GpuBlendFactor.One, GpuBlendFactor.One,
                        GpuBlendOperation.Max, GpuBlendOperation.Max),
                    _ => null,
                };
                state.blend = blend ?? state.blend;
                return blend != null;
            case "stencil" when Enum.TryParse(value, true, out GpuCompare stencil):
                state.stencil = state.stencil with { test = stencil };
                return true;
            case "reference" when byte.TryParse(value, out byte reference):
                state.stencil = state.stencil with { reference = reference };
                return true;
            case "pass" when Enum.TryParse(value, true, out GpuStencilOperation pass):
                state.stencil = state.stencil with { pass = pass };
                return true;
            default: return false;
        }
    }

    /// <summary>
    /// Sets a part of the render state from a number in a material.
    /// For the meaning of the numbers, see <see cref="Compare"/>, <see cref="Factor"/> and <see cref="GpuStencilOperation"/>.
    /// </summary>
    static void Set(ref GpuState state, string part, int value)
    {
        switch (part)
        {
            case "cull": state.cull = value switch { 1 => GpuCull.Front, 2 => GpuCull.Back, _ => GpuCull.None }; break;
            case "depth": state.depthTest = Compare(value); break;
            case "write": state.writesDepth = value != 0; break;
            case "source": state.blend = Completed(state.blend) with { source = Factor(value) }; break;
            case "target":
                state.blend = Completed(state.blend) with { target = Factor(value) };
                if (state.blend.target == GpuBlendFactor.One) // additive: keeps the target's alpha, like GpuBlend.ADD
                    state.blend = state.blend with { sourceAlpha = GpuBlendFactor.Zero, targetAlpha = GpuBlendFactor.One };
                break;
            case "stencil": state.stencil = state.stencil with { test = Compare(value) }; break;
            case "reference": state.stencil = state.stencil with { reference = (byte)value }; break;
            case "pass":
                var operation = (GpuStencilOperation)Math.Clamp(value, 0, (int)GpuStencilOperation.Invert);
                state.stencil = state.stencil with { pass = operation };
                break;
        }
    }

    static GpuBlend Completed(GpuBlend blend) => blend == GpuBlend.OFF ? GpuBlend.ALPHA : blend;

    static GpuCompare Compare(int value) => value switch
    {
        1 => GpuCompare.Never, 2 => GpuCompare.Less, 3 => GpuCompare.Equal, 4 => GpuCompare.LessEqual,
        5 => GpuCompare.Greater, 6 => GpuCompare.NotEqual, 7 => GpuCompare.GreaterEqual,
        _ => GpuCompare.Always,
    };

    static GpuBlendFactor Factor(int value) => value switch
    {
        1 => GpuBlendFactor.One, 2 => GpuBlendFactor.TargetColor, 3 => GpuBlendFactor.SourceColor, 4 => GpuBlendFactor.OneMinusTargetColor,
        5 => GpuBlendFactor.SourceAlpha, 6 => GpuBlendFactor.OneMinusSourceColor, 7 => GpuBlendFactor.TargetAlpha,
        8 => GpuBlendFactor.OneMinusTargetAlpha, 9 => GpuBlendFactor.SourceAlphaSaturated, 10 => GpuBlendFactor.OneMinusSourceAlpha,
        _ => GpuBlendFactor.Zero,
    };
}
