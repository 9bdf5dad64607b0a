using Engine;

namespace Norq;

// Draws the fog.
public sealed partial class TerrainWarMaskRenderer
{
    static readonly int s_fog0 = Shader.PropertyToID("_FogTex0"), s_fog1 = Shader.PropertyToID("_FogTex1");
    static readonly int s_accumulate = Shader.PropertyToID("_AccumulateTex"), s_params = Shader.PropertyToID("_Params");
    static readonly int s_inverse = Shader.PropertyToID("_InverseMVP"), s_camera = Shader.PropertyToID("_CamPos");
    static readonly int s_highlight = Shader.PropertyToID("_HightlightRect"), s_level = Shader.PropertyToID("_WarMaskLod");

    /// <summary>The previous mask, the newest one, and the one for <see cref="accumulateVisibilities"/>.</summary>
    Texture2D? _texture0, _texture1, _accumulateTexture;
    /// <summary>The component's material, and our copy of it.</summary>
    Material? _material, _cloneMaterial;
    int _materialVersion;
    Rect _highlight;
    float _crossFadeFromTileScale, _crossFadeToTileScale, _crossFade;

    public bool hasCrossFade => _crossFade is > 0 and < 1;

    /// <summary>Highlights a rectangle on the map. The rectangle's y axis is the world's z axis.</summary>
    public void Hightlight(Rect rect) => _highlight = rect;

    /// <summary>
    /// Sets the tiling of the fog's pattern before and after a change of the level of detail, and the progress of the fade between them.
    /// </summary>
    public void SetCrossFade(float fromTileScale, float toTileScale, float crossFade)
    {
        _crossFadeFromTileScale = fromTileScale;
        _crossFadeToTileScale = toTileScale;
        _crossFade = crossFade;
    }

    /// <summary>Draws the fog on top of the frame. Does nothing without a material.</summary>
    /// <param name="hasGroundDepth">Whether the depth buffer contains the ground. Without it, the fog is drawn as on flat ground.</param>
    internal void Draw(RenderContext context, bool hasGroundDepth)
    {
        if (material == null) return;
        Material copy = CopyMaterial(material!);
        Vector3 cameraPosition = context.position;
        copy.SetTexture(s_fog0, _texture0);
        copy.SetTexture(s_fog1, _texture1);
        copy.SetKeyword("_WARMASK_ACCUMULATE", accumulateVisibilities);
        copy.SetTexture(s_accumulate, accumulateVisibilities ? _accumulateTexture : null);
        copy.SetMatrix(s_inverse, (context.camera.projectionMatrix * context.camera.worldToCameraMatrix).inverse);
        float blend = _painting?.blend ?? 0;
        copy.SetVector(s_params, new Vector4(0, 0, 1f / WorldSize, blend));
        copy.SetKeyword("_WARMASK_STILL", blend >= 1); // skips the previous mask after the blend, which is faster on slow machines
        copy.SetVector(s_camera, new Vector4(cameraPosition.x, cameraPosition.y, cameraPosition.z, 0));
        copy.SetVector(s_highlight, new Vector4(_highlight.x, _highlight.y, _highlight.width, _highlight.height));
        copy.SetKeyword("_WARMASK_CROSSFADE", hasCrossFade);
        copy.SetVector(s_level, hasCrossFade
            ? new Vector4(_crossFadeFromTileScale, _crossFadeToTileScale, _crossFade, 1)
            : new Vector4(_crossFadeToTileScale, _crossFadeToTileScale, 1, 1));
        copy.SetKeyword("_DEPTH_ON", hasGroundDepth && context.camera.data.requiresDepthTexture);
        Graphics.Blit(null, context.cameraTarget, copy);
    }

    /// <summary>Returns a copy of the material. If the material has changed since the last call, the copy is updated.</summary>
    Material CopyMaterial(Material source)
    {
        if (_cloneMaterial is null || !ReferenceEquals(source, _material))
        {
            Object.Destroy(_cloneMaterial);
            _cloneMaterial = new Material(source);
            _material = source;
        }
        else if (source.version != _materialVersion) _cloneMaterial.CopyPropertiesFromMaterial(source);
        _materialVersion = source.version;
        return _cloneMaterial;
    }

    /// <summary>Uploads the newly painted mask. The mask that was drawn until now becomes the previous one.</summary>
    void Show()
    {
        (_texture0, _texture1) = (_texture1, _texture0);
        _texture1!.SetPixels<byte>(_mask!.smoothed);
        if (accumulateVisibilities) _accumulateTexture!.SetPixels<byte>(_revealAll ? _mask.smoothed : _mask.accumulated);
        _mask.newest.CopyTo(_query, 0);
    }

    void ClearTextures()
    {
        foreach (Object? part in (Object?[])[_texture0, _texture1, _accumulateTexture, _cloneMaterial]) Object.Destroy(part);
        _texture0 = null;
        _texture1 = null;
        _accumulateTexture = null;
        _material = null;
        _cloneMaterial = null;
        _highlight = default;
    }

    Texture2D MakeTexture(byte[] pixels)
    {
        var texture = new Texture2D(_textureSize, _textureSize, GpuFormat.R8) { name = "Fog", wrap = GpuWrap.Clamp };
        texture.SetPixels<byte>(pixels);
        return texture;
    }
}
