using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Lays a material over all that is drawn below it.</summary>
[Stored]
public partial class MaterialEffectBase : Behaviour
{
    /// <summary>What one effect sets travels with the values of all others.</summary>
    static readonly PropertyBlock s_materialPropertyBlock = new();

    public Material? material;

    /// <summary>None while it is off.</summary>
    List<Renderer>? _renderers;
    /// <summary>Copies know it, too, and take the material off themselves.</summary>
    [Stored] private protected bool _injected;

    /// <summary>Renderers that went lose the material at once; those that came get it the next time it is laid on.</summary>
    public void UpdateRenderers()
    {
        List<Renderer> found = ListPool<Renderer>.Alloc();
        GetComponentsInChildren(false, found);
        if (_renderers is not null)
        {
            foreach (Renderer renderer in _renderers)
                if (_injected && renderer != null && !found.Contains(renderer)) Remove(renderer);
            ListPool<Renderer>.Release(_renderers);
        }
        _renderers = found;
    }

    protected override void OnEnable() => UpdateRenderers();

    protected override void OnDisable()
    {
        Clear();
        if (_renderers is not null) ListPool<Renderer>.Release(_renderers);
        _renderers = null;
    }

    protected void Inject()
    {
        if (_renderers is null || _injected) return;
        foreach (Renderer renderer in _renderers)
            if (renderer != null && renderer.FindMaterial(material) < 0) renderer.sharedMaterials = [.. renderer.sharedMaterials, material];
        _injected = true;
    }

    protected void Clear()
    {
        if (_renderers is null || !_injected) return;
        foreach (Renderer renderer in _renderers)
            if (renderer != null) Remove(renderer);
        _injected = false;
    }

    /// <summary>Lays another one on where this one lies.</summary>
    protected void Replace(Material? other)
    {
        if (other == material) return;
        bool isOn = _injected;
        Clear();
        material = other;
        if (isOn) Inject();
    }

    protected void SetProperty(string name, float value)
    {
        if (_renderers is null) return;
        s_materialPropertyBlock.SetFloat(Shader.PropertyToID(name), value);
        foreach (Renderer renderer in _renderers)
            if (renderer != null) renderer.SetPropertyBlock(s_materialPropertyBlock);
    }

    /// <summary>Also the renderer's own copy of it, which scripts get that recolour all its materials.</summary>
    void Remove(Renderer renderer)
    {
        while (renderer.FindMaterial(material) is >= 0 and int place)
            renderer.sharedMaterials = [.. renderer.sharedMaterials[..place], .. renderer.sharedMaterials[(place + 1)..]];
    }
}
