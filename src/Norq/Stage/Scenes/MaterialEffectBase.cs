using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Lets derived classes add a material to the renderers of their object and of the active objects below it.</summary>
[Stored]
public partial class MaterialEffectBase : Behaviour
{
    /// <summary>
    /// The properties of all effects together. Never cleared, because each new block replaces the renderer's previous one, and with it the
    /// properties of other effects.
    /// </summary>
    static readonly PropertyBlock s_materialPropertyBlock = new();

    public Material? material;

    /// <summary>The renderers that get the material; normally null while the component is disabled.</summary>
    List<Renderer>? _renderers;
    /// <summary>Whether the renderers currently have the material. Stored, so that copies of the object can remove it.</summary>
    [Stored] private protected bool _injected;

    /// <summary>
    /// Finds the renderers again, for example after children were added. New renderers don't get the material until it is added again.
    /// </summary>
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

    /// <summary>Changes the effect's material. If the old material is currently on the renderers, they get the new one instead.</summary>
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

    /// <summary>
    /// Removes the material from a renderer, even if the renderer has replaced it by a copy, see <see cref="Renderer.material"/>.
    /// </summary>
    void Remove(Renderer renderer)
    {
        while (renderer.FindMaterial(material) is >= 0 and int index)
            renderer.sharedMaterials = [.. renderer.sharedMaterials[..index], .. renderer.sharedMaterials[(index + 1)..]];
    }
}
