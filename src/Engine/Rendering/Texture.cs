using System;

namespace Engine;

/// <summary>An image that shaders read.</summary>
[Stored]
public abstract partial class Texture : GpuAsset
{
    [Stored] GpuFilter _filter = GpuFilter.Linear;
    [Stored] GpuWrap _wrap = GpuWrap.Repeat;
    [Stored] float _anisotropy = 1;

    public abstract int width { get; set; }
    public abstract int height { get; set; }

    public GpuFilter filter
    {
        get => _filter;
        set
        {
            _filter = value;
            OnSamplingChanged();
        }
    }

    public GpuWrap wrap
    {
        get => _wrap;
        set
        {
            _wrap = value;
            OnSamplingChanged();
        }
    }

    /// <summary>Maximum number of samples along the slope of a slanted surface (anisotropic filtering).</summary>
    public float anisotropy
    {
        get => _anisotropy;
        set
        {
            _anisotropy = value;
            OnSamplingChanged();
        }
    }

    /// <summary>The texture on the graphics card. Reading this property creates or updates it.</summary>
    public abstract GpuTexture gpu { get; }

    /// <summary>
    /// The texture on the graphics card. If it can't be created, logs the error and returns a white texture, so that drawing can continue.
    /// </summary>
    internal GpuTexture drawn
    {
        get
        {
            if (hasFailed) return Texture2D.white.gpu;
            try
            {
                return gpu;
            }
            catch (Exception error)
            {
                hasFailed = true;
                Report(error);
                return Texture2D.white.gpu;
            }
        }
    }

    /// <summary>Whether the texture is drawn as plain white, because it couldn't be created on the graphics card.</summary>
    internal bool hasFailed { get; private protected set; }

    /// <summary>The last frame in which this was the texture of an active video player; null if there was none.</summary>
    internal int? lastVideoFrame { get; set; }

    private protected GpuSampling sampling => new(_filter, _wrap, _wrap, _anisotropy);

    private protected abstract void OnSamplingChanged();
}
