/*
 * Chooses for each camera whether the detailed terrain, the sand table or both are drawn, by
 * comparing the current level of detail with the previous one. Init calls InitSandtable after
 * clearing the old map, and ClearSandtable releases what it created. The pipeline calls
 * OnRenderCamera, which sets the fade and then hands the same renderers either the sand table's
 * materials or null for their own.
 */
using System.Collections.Generic;
using Engine;

namespace Norq;

// Draws the map as a detailed terrain, or as a "sand table" when the camera is far away.
// The sand table resembles a printed map, and fades in and out over the terrain.
public sealed partial class TerrainSystem
{
    static readonly int s_color = Shader.PropertyToID("_Color");

    TerrainRendererData? _renderer;
    Material? _sandtable, _sandtableWater;
    /// <summary>Materials and render passes for the layers "TerrainMask0", "TerrainMask1" and so on.</summary>
    readonly List<(Material Material, TerrainSceneObjectsPass Pass)> _sandtableSceneObjects = [];

    /// <summary>
    /// Works on copies of the materials, because SetAlpha changes their colour. ClearSandtable
    /// destroys these copies.
    /// </summary>
    void InitSandtable(TerrainRendererData? renderer)
    {
        _renderer = renderer;
        if (renderer == null) return;
        if (renderer.sandtable != null) _sandtable = new Material(renderer.sandtable);
        if (renderer.sandtableWater != null) _sandtableWater = new Material(renderer.sandtableWater);
        for (int i = 0; i < renderer.sandtableSceneObjects.Length; i++)
        {
            // The index is part of the layer's name, so a missing entry is skipped without
            // renumbering the others: if only entry 1 is set, it still belongs to "TerrainMask1".
            if (renderer.sandtableSceneObjects[i] is not { } source || source == null) continue;
            var material = new Material(source);
            var pass = new TerrainSceneObjectsPass(1 << Layers.Find($"TerrainMask{i}"), material)
            {
                renderPassEvent = i == 0 ? RenderEvents.AFTER_OPAQUES : RenderEvents.AFTER_TRANSPARENTS,
            };
            _sandtableSceneObjects.Add((material, pass));
            DynamicRenderFeature.Add(pass);
        }
    }

    void ClearSandtable()
    {
        // Each pass leaves the pipeline before its material is destroyed, so that it can't draw
        // with a destroyed one.
        foreach ((Material material, TerrainSceneObjectsPass pass) in _sandtableSceneObjects)
        {
            DynamicRenderFeature.Remove(pass);
            Object.Destroy(material);
        }
        _sandtableSceneObjects.Clear();
        Object.Destroy(_sandtable);
        Object.Destroy(_sandtableWater);
        _renderer = null;
        _sandtable = null;
        _sandtableWater = null;
    }

    void OnRenderCamera(Camera camera)
    {
        if (_data is null) return;
        ref readonly MapView view = ref _camera.View;
        FrustumPlanes frustum = FrustumPlanes.FromCamera(camera);
        bool isFar = view.Lod >= DetailsLevel.CANVAS, wasFar = view.LastLod >= DetailsLevel.CANVAS;
        if ((camera.cullingMask & 1) != 0 && _sandtable != null && (isFar || wasFar))
        {
            // With a CrossFade of 0.25, the sand table has an alpha of 0.25 when it appears and
            // 0.75 when it disappears.
            SetAlpha(isFar && wasFar ? 1 : isFar ? view.CrossFade : 1 - view.CrossFade);
            _surfaceRenderer!.OnRender(camera, frustum, _sandtable, layer: 0);
            _specialSurfaceRenderer!.OnRender(camera, frustum, _sandtableWater, layer: 0);
            _terraceRenderer?.OnRender(camera, _sandtable, layer: 0);
            _surfaceMeshRenderer?.OnRender(camera, _sandtable, layer: 0);
        }
        // Once the sand table has faded in completely, the terrain is skipped. During a fade both
        // are drawn, and without a sand table material the terrain is drawn at every level.
        if ((camera.cullingMask >> GameLayers.TERRAIN & 1) == 0 || isFar && wasFar && _sandtable != null) return;
        _specialSurfaceRenderer!.OnRender(camera, frustum, null, GameLayers.TERRAIN);
        _surfaceRenderer!.OnRender(camera, frustum, null, GameLayers.TERRAIN);
        _drawableRenderer?.OnRender(camera, null, GameLayers.TERRAIN);
        _terraceRenderer?.OnRender(camera, null, GameLayers.TERRAIN);
    }

    void SetAlpha(float alpha)
    {
        var color = new Color(1, 1, 1, alpha);
        _sandtable!.SetColor(s_color, color);
        _sandtableWater?.SetColor(s_color, color);
        foreach ((Material material, _) in _sandtableSceneObjects) material.SetColor(s_color, color);
    }

    /// <summary>Returns a factor for the scale of the map's scene objects, which are enlarged when the camera is far away.</summary>
    float SandtableScale(DetailsLevel level, float ratio)
    {
        if (_renderer == null) return 1;
        float table = _renderer.sandtableScalar, stars = _renderer.sandtableStarmapScalar;
        // The scale has no jump between levels. With table = 2 and stars = 4, LOW gives 1 up to a
        // ratio of 0.5, 1.5 at 0.75 and 2 at 1. CANVAS goes on from 2 at 0 to 3 at 0.25, and stays
        // at 4 from 0.5. The first case must precede the second, which also matches CANVAS.
        return level switch
        {
            DetailsLevel.CANVAS when ratio < 0.5f => table + Maths.Clamp01(2 * ratio) * (stars - table),
            >= DetailsLevel.CANVAS => stars,
            DetailsLevel.LOW when ratio > 0.5f => 1 + Maths.Clamp01((ratio - 0.5f) * 2) * (table - 1),
            _ => 1,
        };
    }
}
