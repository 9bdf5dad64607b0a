using System;
using System.Collections.Generic;
using Engine.Rendering.Universal;

namespace Engine;

/// <summary>Draws the cameras of a frame. Each base camera draws an image, with its overlay cameras on top.</summary>
public static class RenderPipeline
{
    /// <summary>A context per nesting level: while a camera is drawn, one of its passes may draw another camera.</summary>
    static readonly List<RenderContext> s_contexts = [];
    static int s_depth, s_moment;

    static readonly RenderPass s_opaques = new OpaquePass(), s_sky = new SkyPass(),
        s_transparents = new TransparentPass(), s_post = new PostPass();
    static readonly CopyPass s_depthCopy = new(RenderEvents.AFTER_OPAQUES - 2, "_SceneDepth", isDepth: true);
    static readonly CopyPass s_colorCopy = new(RenderEvents.AFTER_SKY + 1, "_ScenePicture", isDepth: false);
    static readonly List<Camera> s_drawn = [];

    /// <summary>The current quality settings.</summary>
    public static PipelineAsset asset { get; set; } = new();

    /// <summary>Quality levels for slow, average and fast machines. To change settings while the game runs, copy a level first.</summary>
    public static PipelineAsset?[] qualityLevels { get; } =
    [
        new() { name = "Low", msaaSampleCount = 2, shadowDistance = 150, shadowResolution = 1024 },
        new() { name = "Medium", shadowDistance = 150, supportsCameraDepthTexture = true },
        new() { name = "Ultra", shadowDistance = 150, shadowResolution = 2048, supportsCameraDepthTexture = true },
    ];

    /// <summary>Features that can add passes to each camera.</summary>
    public static List<RenderFeature> features { get; } = [];

    /// <summary>Adds a feature unless it has already been added.</summary>
    public static void Use(RenderFeature feature)
    {
        if (!features.Contains(feature)) features.Add(feature);
    }

    /// <summary>Called when the engine starts to draw a frame, with the frame's number.</summary>
    public static readonly CallbackList<int> frameBeginning = new();

    /// <summary>Called for each camera before culling. Callbacks can use <see cref="Graphics"/> to draw meshes for it alone.</summary>
    public static readonly CallbackList<Camera> cameraBeginning = new();

    /// <summary>Called after all cameras, with the screen as the target, to draw flat content on top.</summary>
    public static readonly CallbackList<GpuTarget> screenDrawing = new();

    /// <summary>
    /// Identifies the current frame or <see cref="DrawNow"/> call, during which bone matrices are reused.
    /// 0 while no camera is being drawn, because bones can then move at any time.
    /// </summary>
    internal static int moment => s_depth > 0 ? s_moment : 0;

    internal static void DrawFrame()
    {
        s_moment++;
        frameBeginning.Send(Time.frameCount);
        CustomRenderTexture.UpdateAll();
        s_depthCopy.Forget();
        s_colorCopy.Forget();
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
        GraphicsDevice.Clear(Color.black, 1, 0);
        s_drawn.AddRange(Camera.liveCameras);
        foreach (Camera camera in s_drawn)
            try
            {
                if (camera != null && camera.isActiveAndEnabled && camera.data.renderType == CameraRenderType.Base) Draw(camera);
            }
            catch (Exception error)
            {
                camera.Report(error);
            }
        s_drawn.Clear();
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
        screenDrawing.Send(GraphicsDevice.screen);
        DrawRequests.Clear();
        RenderTexture.FreeUnusedTemporaries();
    }

    /// <summary>Removes the draw requests of a frame that isn't drawn, so that they don't appear in a later one.</summary>
    internal static void SkipFrame()
    {
        DrawRequests.Clear();
        Debug.RemoveExpired();
    }

    /// <summary>Draws a camera immediately, outside of the frame's usual order.</summary>
    internal static void DrawNow(Camera camera)
    {
        s_moment++;
        Draw(camera);
    }

    /// <summary>Draws a camera and the overlay cameras of its stack.</summary>
    static void Draw(Camera camera)
    {
        using RenderScope scope = Graphics.Scope(camera.name);
        RenderTexture? target = camera.targetTexture;
        FindEnd(camera, out Camera last, out Camera? post);
        bool continuesTarget = ContinuesTarget(camera, post);
        // The final step writes sRGB values to the screen and to textures in these two formats, and linear light to all others.
        bool isEncoded = target == null || target.format is GpuFormat.RGBA8 or GpuFormat.RGB565;
        float scale = ScaleOf(camera);
        int samples = target == null ? asset.msaaSampleCount : target.antiAliasing;
        // Software rendering is slow with several samples per pixel, so edges are smoothed instead.
        // The content of earlier cameras must not be smoothed again, because that would blur it.
        bool isSmoothed = target == null && samples > 1 && GraphicsDevice.isSoftware && !continuesTarget;
        int width = Math.Max(Numbers.ToInt32(camera.pixelWidth * scale), 1);
        int height = Math.Max(Numbers.ToInt32(camera.pixelHeight * scale), 1);
        GraphicsFormat format = post is not null ? GraphicsFormat.R16G16B16A16_SFloat
            : continuesTarget && !isEncoded ? target!.descriptor.graphicsFormat
            : GraphicsFormat.R8G8B8A8_SRGB;
        var wanted = new RenderTextureDescriptor(width, height, format, 24) { msaaSamples = isSmoothed ? 1 : samples };
        RenderTexture image = RenderTexture.Borrow(wanted);
        try
        {
            // The camera draws onto a copy of the target's content, not directly onto the target. This way, transparent objects are blended
            // in linear light, even if the target contains sRGB values.
            if (continuesTarget) CopyContent(target?.target ?? GraphicsDevice.screen, image.target);
            bool hasPostProcessing = Draw(camera, camera, image, last, post, ref isSmoothed);
            foreach (Camera overlay in camera.data.cameraStack ?? [])
                if (IsOverlay(overlay)) hasPostProcessing |= Draw(overlay, camera, image, last, post, ref isSmoothed);

            Finish.Draw(image, target, hasPostProcessing, isEncoded, IsOnTop(camera) && !continuesTarget, isSmoothed);
            if (target is { hasPlainDepth: true }) GraphicsDevice.Copy(image.target, target.target, color: false, depth: true);
        }
        finally
        {
            RenderTexture.GiveBack(image);
        }
    }

    /// <summary>Width of the image that a camera draws, relative to the width of its target.</summary>
    internal static float ScaleOf(Camera camera)
    {
        if (camera.below != null) camera = camera.below;
        FindEnd(camera, out _, out Camera? post);
        return camera.targetTexture == null && !ContinuesTarget(camera, post) ? asset.renderScale : 1;
    }

    internal static bool IsOverlay(Camera camera) =>
        camera != null && camera.isActiveAndEnabled && camera.data.renderType == CameraRenderType.Overlay;

    /// <summary>Whether the camera draws on top of the images of earlier cameras, instead of covering them with a background.</summary>
    internal static bool IsOnTop(Camera camera) => camera.clearFlags is CameraClearFlags.Depth or CameraClearFlags.Nothing;

    /// <summary>
    /// Whether the camera draws onto a copy of what earlier cameras have drawn.
    /// Never true with post-processing, because the effects would also change that earlier content.
    /// </summary>
    static bool ContinuesTarget(Camera camera, Camera? post) => IsOnTop(camera) && post is null;

    /// <summary>
    /// Copies the stored values unchanged, because the image has the same encoding as the target: sRGB values or linear light.
    /// </summary>
    static void CopyContent(GpuTarget from, GpuTarget image)
    {
        GraphicsDevice.SetTarget(from);
        GraphicsDevice.Copy(from, image);
    }

    /// <summary>
    /// Finds the last camera of a stack, and the last one with post-processing; null if none.
    /// Post-processing happens only once per image, after that camera.
    /// </summary>
    static void FindEnd(Camera camera, out Camera last, out Camera? post)
    {
        last = camera;
        post = camera.data.renderPostProcessing ? camera : null;
        foreach (Camera overlay in camera.data.cameraStack ?? [])
        {
            if (!IsOverlay(overlay)) continue;
            last = overlay;
            if (overlay.data.renderPostProcessing) post = overlay;
        }
    }

    /// <param name="isSmoothed">Whether the caller will smooth edges in the image. Becomes false if a pass has already done so.</param>
    /// <returns>
    /// Whether the caller must apply post-processing when it draws the finished image into the target. This saves a separate pass.
    /// </returns>
    static bool Draw(Camera camera, Camera first, RenderTexture image, Camera last, Camera? post, ref bool isSmoothed)
    {
        bool isFirst = ReferenceEquals(camera, first);
        camera.below = isFirst ? null : first;
        cameraBeginning.Send(camera);
        if (s_depth == s_contexts.Count) s_contexts.Add(new RenderContext());
        RenderContext context = s_contexts[s_depth++];
        try
        {
            context.Begin(camera, image);
            context.Cull();
            AddPasses(context, isFirst);
            bool isPost = ReferenceEquals(camera, post);
            bool isDeferred = isPost && ReferenceEquals(camera, last) && !context.HasPassAfter(s_post.renderPassEvent);
            if (isPost && !isDeferred) context.AddPass(s_post);

            context.SetCameraTarget();
            if (isFirst && !ContinuesTarget(camera, post))
            {
                RenderTexture? texture = camera.targetTexture;
                // A transparent background must be black. Any other colour would show at the edges of objects and through smoke.
                bool isTransparent = camera.clearFlags != CameraClearFlags.SolidColor
                    || texture is not null && camera.backgroundColor.a <= 0;
                GraphicsDevice.Clear(isTransparent ? Color.clear : LinearLight.From(camera.backgroundColor), 1, 0);
                if (texture is not null) texture.hasTransparentBackground = isTransparent;
            }
            else if (isFirst || camera.data.clearDepth) GraphicsDevice.Clear(null, 1, 0);
            context.view.Bind();
            context.hasJaggedEdges = isSmoothed;
            context.Run();
            isSmoothed = context.hasJaggedEdges;
            return isDeferred;
        }
        finally
        {
            DrawRequests.Forget(camera);
            s_depth--;
        }
    }

    static void AddPasses(RenderContext context, bool isFirst)
    {
        UniversalAdditionalCameraData data = context.camera.data;
        context.AddPass(context.shadows);
        context.AddPass(s_opaques);
        context.AddPass(s_transparents);
        if (isFirst && context.camera.clearFlags == CameraClearFlags.Skybox) context.AddPass(s_sky);
        bool hasDecals = context.decals.Collect(context);
        if (hasDecals) context.AddPass(context.decals);
        if (hasDecals || data.requiresDepthTexture) context.AddPass(s_depthCopy);
        if (data.requiresColorTexture) context.AddPass(s_colorCopy);
        foreach (RenderFeature feature in features)
            try
            {
                if (feature.isActive) feature.AddPasses(context);
            }
            catch (Exception error)
            {
                Log.Exception("Rendering", error);
            }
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
        BoneMatrices.Release();
        asset = new PipelineAsset();
    }
}
