using System;
using System.Collections.Generic;

namespace Engine.Video;

/// <summary>
/// Where a video is shown: behind or in front of a camera's scene, in a texture, on the surface of a renderer,
/// or only in <see cref="VideoPlayer.texture"/>.
/// </summary>
public enum VideoTarget { FarPlane, NearPlane, Texture, Surface, Nowhere }

/// <summary>How a video fits into a target with another aspect ratio.</summary>
public enum VideoFit { None, Height, Width, Inside, Outside, Stretch }

public enum VideoLayout3D { None, SideBySide, OverUnder }

public sealed partial class VideoPlayer
{
    static readonly int s_area = ShaderProperties.IdOf("_Area"), s_alpha = ShaderProperties.IdOf("_Alpha"),
        s_mainTexture = ShaderProperties.IdOf("_MainTex");
    static readonly PlaneFeature s_feature = new();
    static Material? s_material;

    public VideoTarget renderMode = VideoTarget.Texture;
    public VideoFit aspectRatio = VideoFit.Inside;
    [Stored] Camera? _targetCamera;
    /// <summary>Opacity of a video that is shown behind or in front of a camera's scene.</summary>
    public float targetCameraAlpha = 1;
    /// <summary>How the video stores separate images for both eyes. Not used, because cameras render only one image.</summary>
    public VideoLayout3D targetCamera3DLayout;
    [Stored] RenderTexture? _targetTexture;
    [Stored] Renderer? _targetMaterialRenderer;
    /// <summary>Name of the shader property in which the renderer gets the video's texture; null or empty for the main texture.</summary>
    public string? targetMaterialProperty;

    VideoTexture? _texture;
    bool _isWritten;

    public Camera? targetCamera { get => _targetCamera == null ? null : _targetCamera; set => _targetCamera = value; }
    public RenderTexture? targetTexture { get => _targetTexture == null ? null : _targetTexture; set => _targetTexture = value; }
    public Renderer? targetMaterialRenderer
    {
        get => _targetMaterialRenderer == null ? null : _targetMaterialRenderer;
        set => _targetMaterialRenderer = value;
    }

    /// <summary>Contains the current video frame; null if there is none.</summary>
    public Texture? texture => !_isShown ? null : _isWritten ? targetTexture : _texture;

    protected override void OnEnable()
    {
        ClearOldFrame();
        base.OnEnable();
    }

    protected override void OnDestroy()
    {
        if (_texture is not null) DestroyNow(_texture);
    }

    /// <summary>The texture in which the last frame stays visible after the video has stopped; null if there is none.</summary>
    Texture? screen => renderMode switch { VideoTarget.Texture => targetTexture, VideoTarget.Surface => _texture, _ => null };

    /// <summary>
    /// Clears the last frame of an earlier video from the target.
    /// If the next video follows directly, the frame stays, to avoid a gap between the videos.
    /// </summary>
    void ClearOldFrame()
    {
        if (!(screen?.lastVideoFrame < Time.frameCount - 1)) return;
        if (screen is RenderTexture target)
        {
            Graphics.SetTarget(target);
            Graphics.Clear(Color.clear);
        }
        else
        {
            DestroyNow(_texture);
            _texture = null;
        }
    }

    void Show(ReadOnlySpan<Color32> pixels)
    {
        int width = _decoder!.file.video.width, height = _decoder.file.video.height;
        // If possible, writes the pixels directly to the target texture, which is faster than drawing them.
        _isWritten = renderMode == VideoTarget.Texture && targetTexture is { } direct && direct.TryWrite(pixels, width, height);
        if (_isWritten) return;
        if (_texture is null || _texture.width != width || _texture.height != height)
        {
            if (_texture is not null) DestroyNow(_texture);
            _texture = new VideoTexture(width, height) { name = name };
        }
        _texture.Write(pixels);
        if (renderMode == VideoTarget.Texture && targetTexture is { } target)
        {
            Graphics.SetTarget(target);
            Graphics.Clear(Color.clear);
            Draw(target, target.width, target.height, 1);
        }
        else if (renderMode == VideoTarget.Surface && targetMaterialRenderer is { } renderer)
        {
            int property = string.IsNullOrEmpty(targetMaterialProperty) ? s_mainTexture : ShaderProperties.IdOf(targetMaterialProperty);
            renderer.SetProperty(property, _texture);
        }
        else if (renderMode <= VideoTarget.NearPlane) JoinPlanes();
    }

    void Draw(RenderTexture target, int width, int height, float alpha)
    {
        Material material = s_material ??= StandardMaterials.Make("Engine/Film");
        (float x, float y) = Fit((float)_texture!.width / width, (float)_texture.height / height);
        material.SetVector(s_area, new Vector4(1 / x, 1 / y, 0.5f - 0.5f / x, 0.5f - 0.5f / y));
        material.SetFloat(s_alpha, alpha);
        Graphics.Blit(_texture, target, material);
    }

    /// <summary>Converts the video's unscaled size to the size in which it is drawn, both as fractions of the target's size.</summary>
    (float x, float y) Fit(float x, float y) => aspectRatio switch
    {
        VideoFit.None => (x, y),
        VideoFit.Height => (x / y, 1),
        VideoFit.Width => (1, y / x),
        VideoFit.Inside => x > y ? (1, y / x) : (x / y, 1),
        VideoFit.Outside => x > y ? (x / y, 1) : (1, y / x),
        _ => (1, 1),
    };

    /// <summary>
    /// Video players that show their video behind or in front of a camera's scene, or did so before their target was changed.
    /// </summary>
    static readonly List<VideoPlayer> s_onPlanes = [];

    readonly PlanePass _plane;

    public VideoPlayer() => _plane = new PlanePass(this);

    void JoinPlanes()
    {
        if (!s_onPlanes.Contains(this)) s_onPlanes.Add(this);
        if (!RenderPipeline.features.Contains(s_feature)) RenderPipeline.features.Add(s_feature);
    }

    /// <summary>Draws the videos that are shown behind or in front of a camera's scene.</summary>
    sealed class PlaneFeature : RenderFeature
    {
        public override void AddPasses(RenderContext context)
        {
            foreach (VideoPlayer player in s_onPlanes)
            {
                if (player.renderMode > VideoTarget.NearPlane || !ReferenceEquals(player._targetCamera, context.camera)) continue;
                player._plane.renderPassEvent = player.renderMode == VideoTarget.FarPlane
                    ? RenderEvents.BEFORE_OPAQUES
                    : RenderEvents.AFTER_TRANSPARENTS;
                context.AddPass(player._plane);
            }
        }
    }

    sealed class PlanePass(VideoPlayer player) : RenderPass
    {
        public override void Execute(RenderContext context) =>
            player.Draw(context.cameraTarget, context.cameraTarget.width, context.cameraTarget.height, player.targetCameraAlpha);
    }
}

/// <summary>Holds the current frame of a video on the graphics card.</summary>
sealed class VideoTexture : Texture
{
    readonly int _width, _height;
    GpuTexture? _gpu;

    public VideoTexture(int width, int height)
    {
        (_width, _height) = (width, height);
        wrap = GpuWrap.Clamp;
    }

    public override int width { get => _width; set => throw new NotSupportedException("The size of a video can't be changed"); }
    public override int height { get => _height; set => throw new NotSupportedException("The size of a video can't be changed"); }

    public override GpuTexture gpu
    {
        get
        {
            CheckAlive();
            return _gpu ??= Track(new GpuTexture(name, GpuFormat.SRGBA8, _width, _height) { sampling = sampling });
        }
    }

    public void Write(ReadOnlySpan<Color32> pixels) => gpu.Write(pixels);

    private protected override void OnFreed() => _gpu = null;

    private protected override void OnSamplingChanged()
    {
        if (_gpu is not null) _gpu.sampling = sampling;
    }
}
