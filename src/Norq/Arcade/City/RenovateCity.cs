using System;
using System.Collections.Generic;
using Engine;

namespace Norq.CityTutorials;

/// <summary>
/// Replaces the old tutorial city with a new one inside a circle around <see cref="Target"/>. Animation clips can make this circle grow.
/// </summary>
[Stored]
public sealed partial class RenovateCity : Engine.Behaviour
{
    static readonly int s_inOutRadius = Shader.PropertyToID("_InOutRadius"), s_outInRadius = Shader.PropertyToID("_OutInRadius");
    static readonly int s_targetCenter = Shader.PropertyToID("_TargetCenter");
    static readonly int s_mainTexture = Shader.PropertyToID("_MainTex"), s_color = Shader.PropertyToID("_Color");
    static readonly int s_smoothness = Shader.PropertyToID("_Smoothness"), s_gloss = Shader.PropertyToID("_MetallicGlossMap");
    static readonly int s_bumps = Shader.PropertyToID("_BumpMap");

    /// <summary>Centre of the circle: x and z in world space.</summary>
    public Vector2 Target;
    /// <summary>
    /// InOutRadius: radius of the circle in which the new city is visible.
    /// OutInRadius: distance from the circle's centre beyond which new buildings glow.
    /// </summary>
    public float InOutRadius, OutInRadius;
    public List<SceneObject> HideRoots = [], ShowRoots = [];
    public Material? VisibleMaterial;

    readonly List<Renderer> _renderers = [];
    readonly List<Transform> _oldParts = [];
    readonly PropertyBlock _block = new();

    protected override void OnCreate()
    {
        foreach (SceneObject root in ShowRoots)
            foreach (Renderer renderer in root.GetComponentsInChildren<Renderer>())
            {
                renderer.sharedMaterials = Array.ConvertAll(renderer.sharedMaterials, Reveal);
                _renderers.Add(renderer);
            }
        foreach (SceneObject root in HideRoots)
            foreach (Renderer renderer in root.GetComponentsInChildren<Renderer>()) _oldParts.Add(renderer.transform);
    }

    protected override void OnUpdate()
    {
        _block.Clear();
        _block.SetFloat(s_inOutRadius, InOutRadius);
        _block.SetFloat(s_outInRadius, OutInRadius);
        _block.SetVector(s_targetCenter, new Vector4(Target.x, Target.y, 0, 0));
        foreach (Renderer renderer in _renderers)
            if (renderer != null) renderer.SetPropertyBlock(_block);
        foreach (Transform old in _oldParts)
            if (old != null) old.sceneObject.SetActive((old.position.xz() - Target).sqrMagnitude >= InOutRadius * InOutRadius);
    }

    /// <summary>
    /// Returns a copy of <see cref="VisibleMaterial"/> with textures and values of the given material. If the given material has no
    /// property for a main texture, returns it unchanged.
    /// </summary>
    Material? Reveal(Material? material)
    {
        if (material == null || !material.HasProperty(s_mainTexture)) return material;
        var copy = new Material(VisibleMaterial!)
        {
            mainTexture = material.mainTexture,
            mainTextureOffset = material.mainTextureOffset, mainTextureScale = material.mainTextureScale,
        };
        copy.SetColor(s_color, material.GetColor(s_color));
        copy.SetTexture(s_gloss, material.GetTexture(s_gloss));
        copy.SetFloat(s_smoothness, material.GetFloat(s_smoothness));
        copy.SetTexture(s_bumps, material.GetTexture(s_bumps));
        return copy;
    }
}
