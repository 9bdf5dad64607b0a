using System;

namespace Engine;

/// <summary>Settings of one quality level. To change them while the game runs, copy the level and change the copy.</summary>
[Stored]
public sealed partial class PipelineAsset : DataAsset
{
    [Stored] float _renderScale = 1, _shadowDistance = 50;
    [Stored] int _msaaSampleCount = 4, _shadowResolution = 1024;

    /// <summary>
    /// Size of the image that a camera draws for the screen, relative to the screen.
    /// Has no effect on base cameras that start with a copy of what earlier cameras have drawn.
    /// </summary>
    public float renderScale { get => _renderScale; set => _renderScale = Math.Clamp(value, 0.1f, 2); }
    /// <summary>Samples per pixel: 1, 2, 4 or 8.</summary>
    public int msaaSampleCount { get => _msaaSampleCount; set => _msaaSampleCount = value >= 8 ? 8 : value >= 4 ? 4 : value >= 2 ? 2 : 1; }
    /// <summary>Distance up to which shadows are at full strength; beyond it they fade out. 0 for no shadows.</summary>
    public float shadowDistance { get => _shadowDistance; set => _shadowDistance = Math.Max(value, 0); }
    public int shadowResolution { get => _shadowResolution; set => _shadowResolution = Math.Clamp(value, 64, 4096); }
    /// <summary>
    /// Whether cameras copy their depths or colours for later passes and shaders. Each camera can override this.
    /// If a camera sees decals, it always copies its depths.
    /// </summary>
    public bool supportsCameraDepthTexture, supportsCameraOpaqueTexture;
}
