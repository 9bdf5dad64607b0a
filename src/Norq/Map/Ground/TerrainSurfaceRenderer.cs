/*
 * Searches a quadtree of altitudes for the leaves that a camera's frustum meets, and submits them
 * as a single mesh of flat quads. SetData supplies the tree and creates the material if there is
 * none yet. OnRender reuses the last mesh as long as the frustum stays equal. Clear drops the
 * map's data, while the material and the quad buffer last until Dispose.
 */
using System;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Draws the ground that a camera sees as one mesh, which is rebuilt when the view changes.</summary>
public sealed class TerrainSurfaceRenderer : IDisposable
{
    /// <summary>How far neighbouring pieces of ground overlap, to avoid gaps.</summary>
    internal const float SEAM = 0.02f;

    static readonly int s_waterMask = Shader.PropertyToID("_WaterNrmGlossiness");

    readonly QuadMesh _quads = new("Ground", facesUp: true);
    Mesh? _mesh;
    Material? _material;
    QuadTree<byte> _altitudes;
    FrustumPlanes _lastFrustum;

    public void SetData(TerrainRuntimeData.TerrainSurface surface)
    {
        Clear();
        _altitudes = surface.altitudes;
        if (_material != null || surface.shaderVirtualTextureSurface == null) return;
        _material = new Material(surface.shaderVirtualTextureSurface!) { renderQueue = 1900 };
        _material.SetTexture(s_waterMask, surface.waterMask);
    }

    /// <param name="material">Replaces the ground's own material, unless it is null.</param>
    public void OnRender(Camera camera, in FrustumPlanes frustum, Material? material, int layer)
    {
        if (material == null) material = _material;
        if (material == null) return;
        // During a cross-fade, TerrainSystem calls this twice per camera, once with the sand
        // table's material. Both calls share one build, because the mesh doesn't depend on the
        // material.
        if (!frustum.Equals(_lastFrustum))
        {
            _lastFrustum = frustum;
            _quads.Begin();
            foreach (QuadTree.Leaf<byte> leaf in _altitudes.Search(frustum))
                _quads.AddFlat(leaf.rect, TerrainRuntimeData.DecodeSurfaceAltitude(leaf.userdata), SEAM);
            _mesh = _quads.End();
        }
        if (_mesh != null) Graphics.DrawMesh(_mesh, Matrix4x4.identity, material!, layer, camera, shadows: ShadowCastingMode.Off);
    }

    public void Clear()
    {
        // A camera's planes differ from the default, so the next OnRender rebuilds the mesh even
        // if the view is the same.
        _lastFrustum = default;
        _altitudes = default;
        _mesh = null;
    }

    public void Dispose()
    {
        Clear();
        _quads.Destroy();
        if (_material != null) Engine.Object.Destroy(_material!);
        _material = null;
    }
}
