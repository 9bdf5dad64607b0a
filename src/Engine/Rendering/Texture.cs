using System;

namespace Engine;

/// <summary>A picture that shaders read.</summary>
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

    /// <summary>How many pixels along the slope a slanted surface may mix.</summary>
    public float anisotropy
    {
        get => _anisotropy;
        set
        {
            _anisotropy = value;
            OnSamplingChanged();
        }
    }

    /// <summary>What shaders get; it is made or brought up to date when somebody asks.</summary>
    public abstract GpuTexture gpu { get; }

    /// <summary>
    /// For draws. One that can't come to the graphics card is white, so that the others are still drawn; that is told once.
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

    /// <summary>Until it is changed.</summary>
    internal bool hasFailed { get; private protected set; }

    /// <summary>The last frame in which a film's player was on that draws here; null for none.</summary>
    internal int? filmFrame { get; set; }

    private protected GpuSampling sampling => new(_filter, _wrap, _wrap, _anisotropy);

    private protected abstract void OnSamplingChanged();
}
