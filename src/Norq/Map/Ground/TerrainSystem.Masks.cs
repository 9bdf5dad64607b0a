using System;
using Engine;
using Norq.Utils;

namespace Norq;

// Adapts the fog, the coloured areas of influence and the cloud shadows to the level of detail.
public sealed partial class TerrainSystem
{
    static readonly int s_crossFade = Shader.PropertyToID("_CrossFade");

    /// <summary>
    /// A camera that draws the terrain's layer before other layers. The areas of influence are drawn in between, so that they don't colour
    /// objects on the other layers.
    /// </summary>
    Handle<CameraSystem.LayerCamera> _renderTerrainCamera;

    /// <param name="isPainted">
    /// Whether the detailed terrain is visible, and not only the sand table, which is the far view of the map.
    /// </param>
    void UpdateMasks(in MapView view, bool isPainted)
    {
        if (isPainted && view.Lod >= DetailsLevel.LOW)
            ShowInfluence(view.LastLod < DetailsLevel.LOW && view.Lod == DetailsLevel.LOW ? view.CrossFade : 1);
        else HideInfluence();
        // The fog's pattern gets larger with each coarser level of detail, so that it doesn't become too small on the screen.
        TerrainWarMaskRenderer.Instance?.SetCrossFade(
            MathF.Pow(2, -_camera.UnlimiteLastLod / 2f), MathF.Pow(2, -_camera.UnlimiteLod / 2f), _camera.UnlimiteCrossFade);
        if (CloudShadowRenderer.Instance is not null) CloudShadowRenderer.GlobalOpacity = CloudOpacity(view, isPainted);
    }

    static float CloudOpacity(in MapView view, bool isPainted)
    {
        if (isPainted && view.Lod < DetailsLevel.LOW)
            return view.Lod == DetailsLevel.MEDIUM && view.LastLod >= DetailsLevel.LOW ? view.CrossFade : 1;
        return view.Lod == DetailsLevel.LOW && view.LastLod <= DetailsLevel.MEDIUM ? 1 - view.CrossFade : 0;
    }

    void ShowInfluence(float opacity)
    {
        if (_renderer == null || _renderer.influence is not { } material || material == null) return;
        material.SetFloat(s_crossFade, opacity);
        if (_renderTerrainCamera != Handle<CameraSystem.LayerCamera>.INVALID) return;
        _renderTerrainCamera = _camera.CreateLayerCamera(-1, [GameLayers.TERRAIN]);
        _camera.GetOrCreate<TerrainInfluenceRenderer>(_renderTerrainCamera)?.Init(_renderer);
    }

    void HideInfluence()
    {
        if (_renderTerrainCamera == Handle<CameraSystem.LayerCamera>.INVALID) return;
        _camera.RemoveLayerCamera(_renderTerrainCamera);
        _renderTerrainCamera = Handle<CameraSystem.LayerCamera>.INVALID;
    }
}
