using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Draws the map's special surfaces, which are flat areas such as water. There is one mesh per material, rebuilt when the view changes.
/// </summary>
/// <param name="fallback">Material for kinds of surfaces that have no material of their own.</param>
public sealed class TerrainSpecialSurfaceRenderer(Material? fallback) : IDisposable
{
    /// <summary>Special surfaces are drawn this much lower than their data says, so that ground of the same height covers them.</summary>
    const float DEPTH = 1 / 510f;

    readonly Dictionary<Material, (QuadMesh Quads, Mesh? Mesh)> _meshes = [];
    readonly List<(Rect Rect, float Height, Material Material)> _visible = [];
    TerrainRuntimeData.TerrainSpecialSurface? _data;
    FrustumPlanes _lastFrustum;

    public void SetData(TerrainRuntimeData.TerrainSpecialSurface data)
    {
        Clear();
        _data = data;
    }

    /// <param name="material">Replaces the surfaces' own materials, unless it is null.</param>
    public void OnRender(Camera camera, in FrustumPlanes frustum, Material? material, int layer)
    {
        if (_data is null) return;
        if (!frustum.Equals(_lastFrustum))
        {
            _lastFrustum = frustum;
            Build(_data, frustum);
        }
        foreach ((Material own, (_, Mesh? mesh)) in _meshes)
            if (mesh != null)
                Graphics.DrawMesh(mesh, Matrix4x4.identity, material == null ? own : material!, layer, camera,
                    shadows: ShadowCastingMode.Off);
    }

    void Build(TerrainRuntimeData.TerrainSpecialSurface data, in FrustumPlanes frustum)
    {
        _visible.Clear();
        foreach (QuadTree.Leaf<byte> leaf in data.nodes.Search(frustum))
        {
            int kind = leaf.userdata;
            if (kind >= data.altitudes.Length) continue;
            Material? material = kind < data.materials.Length ? data.materials[kind] : null;
            if (material == null) material = fallback;
            if (material == null) continue;
            _visible.Add((leaf.rect, TerrainRuntimeData.DecodeSpecialSurfaceAltitude(data.altitudes[kind]) - DEPTH, material));
            if (!_meshes.ContainsKey(material)) _meshes.Add(material, (new QuadMesh("Special surface", facesUp: true), null));
        }
        foreach (Material material in _meshes.Keys)
        {
            QuadMesh quads = _meshes[material].Quads;
            // Opaque areas overlap slightly, to avoid gaps. Transparent areas don't, because the overlaps would be visible as lines.
            float seam = material.renderQueue > Queues.LAST_OPAQUE ? 0 : TerrainSurfaceRenderer.SEAM;
            quads.Begin();
            foreach ((Rect rect, float height, Material own) in _visible)
                if (ReferenceEquals(own, material)) quads.AddFlat(rect, height, seam);
            _meshes[material] = (quads, quads.End());
        }
    }

    public void Clear()
    {
        _data = null;
        _lastFrustum = default;
        foreach ((QuadMesh quads, _) in _meshes.Values) quads.Destroy();
        _meshes.Clear();
    }

    public void Dispose() => Clear();
}
