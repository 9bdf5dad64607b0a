using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A render texture that a material updates in each frame. It starts with a plain colour.</summary>
[Stored]
public sealed partial class CustomRenderTexture : RenderTexture
{
    /// <summary>Weak references, so that updating a texture doesn't keep it alive.</summary>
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

    /// <summary>Fills the texture with its initial colour.</summary>
    public void Initialize()
    {
        // The current target is restored afterwards, because this texture may be created in the middle of a draw that reads it.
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

    /// <summary>Removes this texture from the list, and also textures that were garbage-collected.</summary>
    void Delist() => s_all.RemoveAll(one => !one.TryGetTarget(out CustomRenderTexture? texture) || ReferenceEquals(texture, this));

    internal static void UpdateAll()
    {
        // Not a foreach loop, because drawing can create another custom texture, which is then added to the list.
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
