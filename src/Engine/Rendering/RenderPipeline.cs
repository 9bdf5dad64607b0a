using System;

namespace Engine;

/// <summary>Draws the cameras of a frame.</summary>
public static partial class RenderPipeline
{
    /// <summary>How well it draws.</summary>
    public static PipelineAsset asset { get; set; } = new();

    internal static void Draw(Camera camera) { }

    internal static void Reset()
    {
        Shader.ResetGlobals();
        GpuAsset.ReleaseAll();
        asset = new PipelineAsset();
    }
}
