using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A render texture that starts from a colour and is drawn anew each frame by a material of its own, when it has one.</summary>
[Stored]
public sealed partial class CustomRenderTexture : RenderTexture
{
    static readonly List<CustomRenderTexture> s_all = [];

    [Stored] Color _initializationColor = Color.white;

    public Material? material;

    public CustomRenderTexture() { }
    public CustomRenderTexture(int width, int height) : this(width, height, RenderTextureFormat.Default) { }
    public CustomRenderTexture(int width, int height, RenderTextureFormat format) : this(width, height, format, RenderTextureReadWrite.Default) { }
    public CustomRenderTexture(int width, int height, RenderTextureFormat format, RenderTextureReadWrite readWrite) : base(width, height, 0, format, readWrite) { }
    public CustomRenderTexture(int width, int height, DefaultFormat format) : this(width, height, RenderFormats.NumberOf(RenderFormats.Of(format))) { }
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
        s_all.Add(this);
        Initialize();
    }

    private protected override void FreeMemory()
    {
        s_all.Remove(this);
        base.FreeMemory();
    }

    internal static void UpdateAll()
    {
        // One that another reads for the first time joins the list meanwhile.
        for (int i = 0; i < s_all.Count; i++)
        {
            CustomRenderTexture texture = s_all[i];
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
