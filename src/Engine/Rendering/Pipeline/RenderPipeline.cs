using System;
using System.Collections.Generic;
using Engine.Rendering.Universal;

namespace Engine;

/// <summary>Draws the cameras of a frame: each base camera, with its overlay cameras on top, makes one picture.</summary>
public static class RenderPipeline
{
    static readonly RenderContext s_context = new();
    static readonly ShadowPass s_shadows = new();
    static readonly RenderPass s_opaques = new OpaquePass(), s_sky = new SkyPass(), s_transparents = new TransparentPass(), s_post = new PostPass();
    static readonly RenderPass s_depthCopy = new CopyPass(RenderEvents.AFTER_OPAQUES - 2, "_CameraDepthTexture", isDepth: true);
    static readonly RenderPass s_colourCopy = new CopyPass(RenderEvents.AFTER_SKY + 1, "_CameraOpaqueTexture", isDepth: false);
    static readonly DecalPass s_decals = new();
    static readonly List<Camera> s_drawn = [];

    /// <summary>How well it draws.</summary>
    public static PipelineAsset asset { get; set; } = new();

    /// <summary>Asked for passes once for each camera.</summary>
    public static List<RenderFeature> features { get; } = [];

    /// <summary>Once a frame, before any camera, with the frame's number.</summary>
    public static readonly Notice<int> frameBeginning = new();

    /// <summary>For each camera, before it looks what it sees: meshes that are asked for then can be for this camera alone.</summary>
    public static readonly Notice<Camera> cameraBeginning = new();

    /// <summary>After all cameras, with the screen as the target: what lies flat on it is drawn here.</summary>
    public static readonly Notice<GpuTarget> screenDrawing = new();

    internal static void DrawFrame()
    {
        frameBeginning.Send(Time.frameCount);
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
        GraphicsDevice.Clear(Color.black, 1, 0);
        s_drawn.AddRange(Camera.allCameras);
        foreach (Camera camera in s_drawn)
            if (camera != null && camera.isActiveAndEnabled && camera.data.renderType == CameraRenderType.Base) Draw(camera);
        s_drawn.Clear();
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
        screenDrawing.Send(GraphicsDevice.screen);
        DrawRequests.Clear();
        RenderTexture.FreeUnusedTemporaries();
    }

    /// <summary>A camera's picture with the overlays of its stack.</summary>
    internal static void Draw(Camera camera)
    {
        using RenderScope scope = Graphics.Scope(camera.name);
        RenderTexture? target = camera.targetTexture;
        float scale = target == null ? asset.renderScale : 1;
        bool hasPost = HasPost(camera);
        var wanted = new RenderTextureDescriptor(Math.Max(Numbers.ToInt32(camera.pixelWidth * scale), 1), Math.Max(Numbers.ToInt32(camera.pixelHeight * scale), 1),
            hasPost ? GraphicsFormat.R16G16B16A16_SFloat : GraphicsFormat.R8G8B8A8_SRGB, 24) { msaaSamples = asset.msaaSampleCount };
        RenderTexture picture = RenderTexture.GetTemporary(wanted);
        bool isFinished = Draw(camera, picture, isBase: true);
        foreach (Camera overlay in camera.data.cameraStack ?? [])
            if (overlay != null && overlay.isActiveAndEnabled && overlay.data.renderType == CameraRenderType.Overlay)
                isFinished = Draw(overlay, picture, isBase: false);

        // Light goes into textures that hold light, and as numbers for the eye onto the screen.
        bool isEncoded = target == null || target.format is GpuFormat.RGBA8 or GpuFormat.RGB565;
        bool isOnTop = camera.clearFlags is CameraClearFlags.Depth or CameraClearFlags.Nothing;
        Finish.Draw(picture, target, hasPost && !isFinished, isEncoded, isOnTop);
        RenderTexture.ReleaseTemporary(picture);
    }

    static bool HasPost(Camera camera)
    {
        if (camera.data.renderPostProcessing) return true;
        foreach (Camera overlay in camera.data.cameraStack ?? [])
            if (overlay != null && overlay.data.renderPostProcessing) return true;
        return false;
    }

    static bool Draw(Camera camera, RenderTexture picture, bool isBase)
    {
        cameraBeginning.Send(camera);
        s_context.Begin(camera, picture);
        s_context.Cull();
        UniversalAdditionalCameraData data = camera.data;
        s_context.AddPass(s_shadows);
        s_context.AddPass(s_opaques);
        s_context.AddPass(s_transparents);
        if (isBase && camera.clearFlags == CameraClearFlags.Skybox) s_context.AddPass(s_sky);
        bool hasDecals = s_decals.Collect(s_context);
        if (hasDecals) s_context.AddPass(s_decals);
        if (hasDecals || data.requiresDepthTexture) s_context.AddPass(s_depthCopy);
        if (data.requiresColorTexture) s_context.AddPass(s_colourCopy);
        if (data.renderPostProcessing) s_context.AddPass(s_post);
        foreach (RenderFeature feature in features)
            if (feature.isActive) feature.AddPasses(s_context);

        s_context.SetPicture();
        if (isBase) GraphicsDevice.Clear(camera.clearFlags == CameraClearFlags.SolidColor ? LinearLight.From(camera.backgroundColor) : Color.clear, 1, 0);
        else if (data.clearDepth) GraphicsDevice.Clear(null, 1, 0);
        s_context.view.Bind();
        s_context.Run();
        DrawRequests.Forget(camera);
        return data.renderPostProcessing;
    }

    internal static void Reset()
    {
        frameBeginning.Clear();
        cameraBeginning.Clear();
        screenDrawing.Clear();
        features.Clear();
        DrawRequests.Clear();
        Shader.ResetGlobals();
        RenderTexture.ForgetTemporaries();
        GpuAsset.ReleaseAll();
        ViewBlock.Release();
        InstanceData.Release();
        BoneBlock.Release();
        asset = new PipelineAsset();
    }
}
