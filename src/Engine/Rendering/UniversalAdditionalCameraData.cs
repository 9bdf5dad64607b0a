using System.Collections.Generic;

namespace Engine.Rendering.Universal;

/// <summary>A base camera makes a picture; overlay cameras draw on top of the one in whose stack they are.</summary>
public enum CameraRenderType { Base, Overlay }

/// <summary>What the pipeline asks of the camera beside it.</summary>
[Stored]
public sealed partial class UniversalAdditionalCameraData : Behaviour
{
    enum Copying { Off, On, AsPipeline }

    [Stored] CameraRenderType _renderType;
    [Stored] List<Camera> _cameras = [];
    [Stored] bool _clearDepth = true, _renderShadows = true, _renderPostProcessing;
    [Stored] Copying _depthTexture = Copying.AsPipeline, _colorTexture = Copying.AsPipeline;

    /// <summary>The overlay cameras drawn after this one, in order: the live list. An overlay camera has none.</summary>
    public List<Camera>? cameraStack => _renderType == CameraRenderType.Base ? _cameras : null;

    /// <summary>Whether an overlay camera draws in front of all that is there already.</summary>
    public bool clearDepth => _clearDepth;

    public CameraRenderType renderType { get => _renderType; set => _renderType = value; }
    public bool renderPostProcessing { get => _renderPostProcessing; set => _renderPostProcessing = value; }
    public bool renderShadows { get => _renderShadows; set => _renderShadows = value; }

    /// <summary>
    /// Whether passes and shaders can read what the camera has drawn, once its opaque things stand.
    /// As the pipeline says until it is set.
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

    /// <summary>Leaves both copies to the pipeline, also when that changes.</summary>
    public void CopyAsPipeline() => _colorTexture = _depthTexture = Copying.AsPipeline;

    public void SetClearDepth(bool value) => _clearDepth = value;
}
