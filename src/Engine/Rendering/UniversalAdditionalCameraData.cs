using System.Collections.Generic;

namespace Engine.Rendering.Universal;

/// <summary>A base camera draws an image. Overlay cameras draw on top of the base camera in whose stack they are.</summary>
public enum CameraRenderType { Base, Overlay }

/// <summary>Render pipeline settings of the camera on the same object.</summary>
[Stored]
public sealed partial class UniversalAdditionalCameraData : Behaviour
{
    enum Copying { Off, On, AsPipeline }

    [Stored] CameraRenderType _renderType;
    [Stored] List<Camera> _cameras = [];
    [Stored] bool _clearDepth = true, _renderShadows = true, _renderPostProcessing;
    [Stored] Copying _depthTexture = Copying.AsPipeline, _colorTexture = Copying.AsPipeline;

    /// <summary>
    /// The overlay cameras that are drawn on top of this camera, in drawing order; null if this is an overlay camera.
    /// To change the stack, change this list.
    /// </summary>
    public List<Camera>? cameraStack => _renderType == CameraRenderType.Base ? _cameras : null;

    /// <summary>Whether an overlay camera first clears the depth buffer, to draw on top of everything that previous cameras drew.</summary>
    public bool clearDepth => _clearDepth;

    public CameraRenderType renderType { get => _renderType; set => _renderType = value; }
    public bool renderPostProcessing { get => _renderPostProcessing; set => _renderPostProcessing = value; }
    public bool renderShadows { get => _renderShadows; set => _renderShadows = value; }

    /// <summary>
    /// Whether the camera copies its colours for later passes and shaders, after it has drawn the opaque objects and the sky.
    /// Follows the pipeline's settings until it is set.
    /// </summary>
    public bool requiresColorTexture
    {
        get => _colorTexture == Copying.AsPipeline ? RenderPipeline.asset.supportsCameraOpaqueTexture : _colorTexture == Copying.On;
        set => _colorTexture = value ? Copying.On : Copying.Off;
    }

    public bool requiresDepthTexture
    {
        get => _depthTexture == Copying.AsPipeline ? RenderPipeline.asset.supportsCameraDepthTexture : _depthTexture == Copying.On;
        set => _depthTexture = value ? Copying.On : Copying.Off;
    }

    /// <summary>
    /// Resets <see cref="requiresColorTexture"/> and <see cref="requiresDepthTexture"/>, so that they follow the pipeline's settings again.
    /// </summary>
    public void CopyAsPipeline() => _colorTexture = _depthTexture = Copying.AsPipeline;

    public void SetClearDepth(bool value) => _clearDepth = value;
}
