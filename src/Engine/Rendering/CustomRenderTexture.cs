using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A render texture that starts from a colour and is drawn anew each frame by a material of its own, when it has one.</summary>
[Stored]
public sealed partial class CustomRenderTexture : RenderTexture
{
    /// <summary>One that nobody knows any more isn't kept alive by being drawn.</summary>
    static readonly List<WeakReference<CustomRenderTexture>> s_all = [];

    [Stored] Color _initializationColor = Color.white;

    public Material? material;

    public CustomRenderTexture() { }
    public CustomRenderTexture(int width, int height) : this(width, height, RenderTextureFormat.Default) { }
    public CustomRenderTexture(int width, int height, RenderTextureFormat format)
        : this(width, height, format, RenderTextureReadWrite.Default) { }
    public CustomRenderTexture(int width, int height, RenderTextureFormat format, RenderTextureReadWrite readWrite)
        : base(width, height, 0, format, readWrite) { }
    public CustomRenderTexture(int width, int height, DefaultFormat format)
        : this(width, height, RenderFormats.NumberOf(RenderFormats.Of(format))) { }
    public CustomRenderTexture(int width, int height, GraphicsFormat format) : base(width, height, 0, format) { }

    public Color initializationColor
    {
        get => _initializationColor;
        set => _initializationColor = value;
    }

    /// <summary>Back to the first colour.</summary>
    public void Initialize()
    {
        // A draw that reads the texture for the first time may be under way.
        GpuTarget before = GraphicsDevice.target;
        GraphicsDevice.SetTarget(target);
        GraphicsDevice.Clear(LinearLight.From(_initializationColor));
        GraphicsDevice.SetTarget(before);
    }

    protected override void OnCreated()
    {
        Delist();
        s_all.Add(new WeakReference<CustomRenderTexture>(this));
        Initialize();
    }

    private protected override void OnFreed()
    {
        Delist();
        base.OnFreed();
    }

    /// <summary>And those that are gone.</summary>
    void Delist() => s_all.RemoveAll(one => !one.TryGetTarget(out CustomRenderTexture? texture) || ReferenceEquals(texture, this));

    internal static void UpdateAll()
    {
        // One that another reads for the first time joins the list meanwhile.
        for (int i = 0; i < s_all.Count; i++)
        {
            if (!s_all[i].TryGetTarget(out CustomRenderTexture? texture)) continue;
            try
            {
                if (texture.material is { } material && material != null) Graphics.Blit(null, texture, material);
            }
            catch (Exception error)
            {
                texture.Report(error);
            }
        }
    }
}
