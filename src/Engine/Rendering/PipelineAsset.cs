using System;

namespace Engine;

/// <summary>One level of quality. A level can be copied and the copy changed while the game runs.</summary>
[Stored]
public sealed partial class PipelineAsset : DataAsset
{
    [Stored] float _renderScale = 1, _shadowDistance = 50;
    [Stored] int _msaaSampleCount = 4, _shadowResolution = 1024;

    /// <summary>The picture's size over the screen's.</summary>
    public float renderScale { get => _renderScale; set => _renderScale = Math.Clamp(value, 0.1f, 2); }
    /// <summary>1, 2, 4 or 8 samples a pixel.</summary>
    public int msaaSampleCount { get => _msaaSampleCount; set => _msaaSampleCount = value >= 8 ? 8 : value >= 4 ? 4 : value >= 2 ? 2 : 1; }
    /// <summary>Farther things have no shadows; 0 is none at all.</summary>
    public float shadowDistance { get => _shadowDistance; set => _shadowDistance = Math.Max(value, 0); }
    public int shadowResolution { get => _shadowResolution; set => _shadowResolution = Math.Clamp(value, 64, 4096); }
    /// <summary>Whether cameras that don't say otherwise copy their depth, or their colours, for later passes and shaders.</summary>
    public bool supportsCameraDepthTexture, supportsCameraOpaqueTexture;
}
