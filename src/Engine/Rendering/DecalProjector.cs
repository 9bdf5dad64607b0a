using System;
using System.Collections.Generic;

namespace Engine.Rendering.Universal;

public enum DecalScaleMode { Fixed, InheritFromHierarchy }

/// <summary>
/// Projects a texture along the object's z axis onto the opaque surfaces in the projector's box.
/// With the same render queue, the projector that was enabled last is on top.
/// </summary>
[Stored]
public sealed partial class DecalProjector : Behaviour
{
    internal static readonly List<DecalProjector> s_all = [];

    static readonly int s_toDecal = ShaderProperties.IdOf("_WorldToDecal"),
        s_uv = ShaderProperties.IdOf("_DecalUV"), s_fade = ShaderProperties.IdOf("_DecalFade");

    readonly ShaderProperties _values = new();

    [Stored] Material? _material;
    [Stored] Vector3 _size = Vector3.one, _pivot = new(0, 0, 0.5f);
    [Stored] float _drawDistance = 1000, _fadeScale = 0.9f, _fadeFactor = 1, _startAngleFade = 180, _endAngleFade = 180;
    [Stored] Vector2 _uvScale = Vector2.one, _uvBias;
    [Stored] uint _renderingLayerMask = 1;
    [Stored] DecalScaleMode _scaleMode;

    public Material? material { get => _material == null ? null : _material; set => _material = value; }
    public Vector3 size { get => _size; set => _size = value; }
    /// <summary>Centre of the box, relative to the transform.</summary>
    public Vector3 pivot { get => _pivot; set => _pivot = value; }
    /// <summary>Distance from the camera at which the decal is no longer drawn.</summary>
    public float drawDistance { get => _drawDistance; set => _drawDistance = value < 0 ? 0 : value; }
    /// <summary>Fraction of the draw distance at which the decal starts to fade.</summary>
    public float fadeScale { get => _fadeScale; set => _fadeScale = Maths.Clamp01(value); }
    /// <summary>Opacity from 0 to 1.</summary>
    public float fadeFactor { get => _fadeFactor; set => _fadeFactor = Maths.Clamp01(value); }
    /// <summary>
    /// The decal fades out between this angle and <see cref="endAngleFade"/>, in degrees.
    /// The angle of a surface is 0 if it faces the projector, and 180 if it faces away.
    /// </summary>
    public float startAngleFade { get => _startAngleFade; set => _startAngleFade = Maths.Clamp(value, 0, 180); }
    public float endAngleFade { get => _endAngleFade; set => _endAngleFade = Maths.Clamp(value, 0, 180); }
    public Vector2 uvScale { get => _uvScale; set => _uvScale = value; }
    public Vector2 uvBias { get => _uvBias; set => _uvBias = value; }
    /// <summary>Rendering layers of the surfaces that receive the decal, a bit for each.</summary>
    public uint renderingLayerMask { get => _renderingLayerMask; set => _renderingLayerMask = value; }
    public DecalScaleMode scaleMode { get => _scaleMode; set => _scaleMode = value; }

    public bool IsValid() => material?.shader is { passCount: > 0 };

    /// <summary>Matrix from the unit cube to the projector's box in world space.</summary>
    internal Matrix4x4 box
    {
        get
        {
            Matrix4x4 toWorld = _scaleMode == DecalScaleMode.InheritFromHierarchy
                ? transform.localToWorldMatrix
                : Matrix4x4.TRS(transform.position, transform.rotation, Vector3.one);
            return toWorld * Matrix4x4.TRS(_pivot, Quaternion.identity, _size);
        }
    }

    /// <summary>Sets and returns the shader's values for this projector.</summary>
    internal ShaderProperties Values(in Matrix4x4 box, float opacity)
    {
        _values.Set(s_toDecal, box.inverse);
        _values.Set(s_uv, new Vector4(_uvScale.x, _uvScale.y, _uvBias.x, _uvBias.y));
        float start = MathF.Cos(_startAngleFade * Maths.DEG_TO_RAD), end = MathF.Cos(_endAngleFade * Maths.DEG_TO_RAD);
        _values.Set(s_fade, new Vector4(opacity, start, 1 / MathF.Max(start - end, 1e-4f), 0));
        return _values;
    }

    protected override void OnEnable() => s_all.Add(this);
    protected override void OnDisable() => s_all.Remove(this);
}
