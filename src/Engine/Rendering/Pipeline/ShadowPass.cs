/*
 * Fits a box around what the camera sees, collects the renderers that can cast shadows into it,
 * and draws their depths into a texture that is kept between runs. Execute publishes the map and
 * the sun's cookie before it can return early, so shaders get both even when no shadows are drawn.
 * FindCasters fills the two queues and also extends the box, so the matrices are computed after
 * it.
 */
using System;

namespace Engine;

/// <summary>Draws the shadow map: depths as seen from the sun, which lighting in later passes reads.</summary>
sealed class ShadowPass : RenderPass
{
    /// <summary>Length of the range beyond the shadow distance where shadows fade out, as a fraction of that distance.</summary>
    const float FADE = 0.15f;

    static readonly int s_map = ShaderProperties.IdOf("_ShadowMap"), s_cookie = ShaderProperties.IdOf("_SunCookie");

    readonly DrawQueue _casters = new(), _twoSided = new() { showsBothSides = true };
    RenderTexture? _map;

    public ShadowPass() => renderPassEvent = RenderEvents.BEFORE_SHADOWS + 1;

    public override void Execute(RenderContext context)
    {
        Light? sun = Light.sun;
        Shader.SetGlobalTexture(s_cookie, sun?.cookie);
        int size = RenderPipeline.asset.shadowResolution;
        if (_map == null || _map.width != size)
        {
            _map?.Release();
            _map = new RenderTexture(size, size, 0, RenderTextureFormat.Shadowmap) { name = "shadows" };
        }
        Shader.SetGlobalTexture(s_map, _map);
        // With a shadow distance of 50, fade is 7.5 and the box reaches to 57.5. A distance of 0
        // returns below, before 1 / fade is computed.
        float distance = Math.Min(RenderPipeline.asset.shadowDistance, ShadowVolume.FARTHEST), fade = distance * FADE;
        distance += fade;
        if (sun == null || sun.shadowStrength <= 0 || distance <= 0 || !context.camera.data.renderShadows || !context.hasShadows)
            return;

        var volume = new ShadowVolume(context, sun.transform, distance, size, context.camera.shadowSide);
        // Kept on the camera so that the next volume can reuse this size instead of changing it
        // slightly.
        context.camera.shadowSide = volume.side;
        FindCasters(context.camera, ref volume);
        Matrix4x4 projection = volume.projection;
        // Maps clip space to texture space: -1 becomes 0, and 1 becomes 1.
        Matrix4x4 toTexture = Matrix4x4.Translate(new Vector3(0.5f, 0.5f, 0.5f)) * Matrix4x4.Scale(new Vector3(0.5f, 0.5f, 0.5f));
        // A bias of half a texel helps to keep surfaces from casting shadows on themselves.
        context.view.worldToShadow = Matrix4x4.Translate(new Vector3(0, 0, -0.5f * volume.texel / volume.depth)) * toTexture * projection;
        context.view.shadowFade = new Vector4(distance, 1 / fade, 1f / size, volume.texel * 1.5f);

        // A copy, because ViewBlock is a struct: the camera's own viewProjection stays intact for
        // the Bind at the end.
        ViewBlock view = context.view;
        view.viewProjection = projection;
        view.Bind();
        GraphicsDevice.SetTarget(_map.target);
        GraphicsDevice.Clear(null, depth: 1);
        _casters.Draw(passName: ShaderPass.SHADOW);
        _twoSided.Draw(passName: ShaderPass.SHADOW);
        context.view.Bind();
    }

    void FindCasters(Camera camera, ref ShadowVolume volume)
    {
        _casters.Clear();
        _twoSided.Clear();
        foreach (Renderer renderer in RenderList.all)
            try
            {
                // Reaches comes last because it extends the box, which only renderers that pass
                // the other tests should do.
                if (renderer.shadowCastingMode != ShadowCastingMode.Off && (camera.cullingMask >> renderer.layer & 1) != 0
                    && volume.Reaches(renderer.bounds))
                    renderer.AddTo(renderer.shadowCastingMode == ShadowCastingMode.TwoSided ? _twoSided : _casters, camera, 0);
            }
            catch (Exception error)
            {
                // One failing renderer doesn't keep the others from casting shadows.
                renderer.Report(error);
            }
        DrawRequests.AddCasters(camera, _casters, _twoSided, ref volume);
        _casters.Sort();
        _twoSided.Sort();
    }
}
