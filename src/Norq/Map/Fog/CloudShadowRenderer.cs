using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Casts drifting shadows of clouds on the map, by drawing them into the cookie of the light on its object.</summary>
[Stored, Requires(typeof(Light))]
public sealed partial class CloudShadowRenderer : Engine.Behaviour
{
    const string SHADER = "Shaders/CloudShadow";

    static readonly int s_texture = Shader.PropertyToID("_MaskTex"), s_tiling = Shader.PropertyToID("_MaskTex_ST");
    static readonly int s_params = Shader.PropertyToID("_MaskParams"), s_opacity = Shader.PropertyToID("_MaskOpacity");

    /// <summary>Opacity factor that the map sets for all renderers.</summary>
    public static float GlobalOpacity = 1;

    static CloudShadowRenderer? s_instance;

    /// <summary>The renderer that was enabled last; null if it was disabled again.</summary>
    public static CloudShadowRenderer? Instance => s_instance == null ? null : s_instance;

    public CloudShadow? shadow;
    /// <summary>Side length of the area that the texture covers before it repeats, in world units.</summary>
    public float size = 100;
    /// <summary>Side length of the texture, from 2 to 1024 texels.</summary>
    public int resolution = 512;
    public float opacity = 1;
    /// <summary>Added to the values of each layer.</summary>
    public float coverage, softness;
    /// <summary>Factor for the speed of each layer, and degrees that are added to its direction.</summary>
    public float speed = 1, direction;
    /// <summary>
    /// Degrees above the horizon at which the sun begins to cast the shadows, and further degrees until they are complete.
    /// </summary>
    public float horizonAngleThreshold = 10, horizonAngleFade = 10;

    readonly List<Material> _materials = [];
    Light? _lit;
    /// <summary>The shadow texture, and a temporary one for adding a layer to it. They are swapped after each layer.</summary>
    RenderTexture? _renderTexture1, _renderTexture2;

    /// <summary>Whether shadows can be visible when the sun is high enough.</summary>
    public bool IsEnabled => shadow != null && opacity * GlobalOpacity > 0
        && Array.Exists(shadow.masks ?? [], static mask => mask.enabled);

    protected override void OnEnable()
    {
        _lit = GetComponent<Light>();
        s_instance = this;
        RenderPipeline.frameBeginning.Add(Render);
    }

    protected override void OnDisable()
    {
        RenderPipeline.frameBeginning.Remove(Render);
        if (s_instance == this) s_instance = null;
        Clear();
    }

    void Render(int frame)
    {
        if (!IsEnabled)
        {
            Clear();
            return;
        }
        Prepare(ref _renderTexture1, "Cloud Shadow - 1");
        Prepare(ref _renderTexture2, "Cloud Shadow - 2");
        using RenderScope scope = Graphics.Scope("Cloud Shadow");
        Graphics.SetTarget(_renderTexture1);
        Graphics.Clear(Color.white);
        float tile = MathF.Max(size, 0.125f), angleToHorizon = Vector3.Angle(Vector3.up, transform.forward) - 90;
        int count = 0;
        foreach (CloudShadowMask mask in shadow!.masks)
        {
            mask.Advance(tile, speed, direction, Time.deltaTime);
            if (!mask.enabled) continue;
            if (count == _materials.Count) _materials.Add(new Material(Resources.Load<Shader>(SHADER)));
            Material material = _materials[count++];
            material.SetTexture(s_texture, mask.texture);
            material.SetVector(s_tiling, mask.textureScaleOffset);
            material.SetVector(s_params, mask.GetParameters(coverage, softness));
            material.SetFloat(s_opacity, mask.GetOpacity(opacity * GlobalOpacity, angleToHorizon, horizonAngleThreshold, horizonAngleFade));
            Graphics.Blit(_renderTexture1, _renderTexture2, material, (int)mask.blend);
            (_renderTexture1, _renderTexture2) = (_renderTexture2, _renderTexture1);
        }
        _lit!.cookie = _renderTexture1;
        _lit.cookieSize = tile;
    }

    void Prepare(ref RenderTexture? texture, string name)
    {
        int side = Math.Clamp(resolution, 2, 1024);
        if (texture?.width == side) return;
        Object.Destroy(texture);
        texture = new RenderTexture(side, side, 0, RenderTextureFormat.R8) { name = name, wrap = GpuWrap.Repeat };
    }

    void Clear()
    {
        if (_renderTexture1 is null) return;
        if (_lit != null) _lit.cookie = null;
        Object.Destroy(_renderTexture1);
        Object.Destroy(_renderTexture2);
        foreach (Material material in _materials) Object.Destroy(material);
        _materials.Clear();
        _renderTexture1 = null;
        _renderTexture2 = null;
    }
}
