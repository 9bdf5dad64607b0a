using System;
using System.Collections.Generic;
using Engine.Rendering.Universal;

namespace Engine;

/// <summary>Draws the cameras of a frame: each base camera, with its overlay cameras on top, makes one picture.</summary>
public static class RenderPipeline
{
    /// <summary>One for each camera that is being drawn: a pass may draw another one meanwhile.</summary>
    static readonly List<RenderContext> s_contexts = [];
    static int s_depth, s_moment;

    static readonly RenderPass s_opaques = new OpaquePass(), s_sky = new SkyPass(),
        s_transparents = new TransparentPass(), s_post = new PostPass();
    static readonly CopyPass s_depthCopy = new(RenderEvents.AFTER_OPAQUES - 2, "_SceneDepth", isDepth: true);
    static readonly CopyPass s_colorCopy = new(RenderEvents.AFTER_SKY + 1, "_ScenePicture", isDepth: false);
    static readonly List<Camera> s_drawn = [];

    /// <summary>How well it draws.</summary>
    public static PipelineAsset asset { get; set; } = new();

    /// <summary>
    /// What the program offers for slow, middling and fast machines.
    /// Whoever wants to change one while the game runs copies it.
    /// </summary>
    public static PipelineAsset?[] qualityLevels { get; } =
    [
        new() { name = "Low", msaaSampleCount = 2, shadowDistance = 150, shadowResolution = 1024 },
        new() { name = "Medium", shadowDistance = 150, supportsCameraDepthTexture = true },
        new() { name = "Ultra", shadowDistance = 150, shadowResolution = 2048, supportsCameraDepthTexture = true },
    ];

    /// <summary>Asked for passes once for each camera.</summary>
    public static List<RenderFeature> features { get; } = [];

    /// <summary>Adds a feature that isn't there yet.</summary>
    public static void Use(RenderFeature feature)
    {
        if (!features.Contains(feature)) features.Add(feature);
    }

    /// <summary>Once a frame, before any camera, with the frame's number.</summary>
    public static readonly CallbackList<int> frameBeginning = new();

    /// <summary>For each camera, before it looks what it sees: meshes that are asked for then can be for this camera alone.</summary>
    public static readonly CallbackList<Camera> cameraBeginning = new();

    /// <summary>After all cameras, with the screen as the target: what lies flat on it is drawn here.</summary>
    public static readonly CallbackList<GpuTarget> screenDrawing = new();

    /// <summary>
    /// Another number whenever things may have moved since they were last drawn:
    /// in each frame, and when somebody asks for a picture in between. 0 while nothing is drawn, as anything may move then.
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

    /// <summary>What was asked for this frame isn't drawn in a later one.</summary>
    internal static void SkipFrame()
    {
        DrawRequests.Clear();
        Debug.ForgetOld();
    }

    /// <summary>A camera's picture outside of the frame's order.</summary>
    internal static void DrawNow(Camera camera)
    {
        s_moment++;
        Draw(camera);
    }

    /// <summary>A camera's picture with the overlays of its stack.</summary>
    static void Draw(Camera camera)
    {
        using RenderScope scope = Graphics.Scope(camera.name);
        RenderTexture? target = camera.targetTexture;
        FindEnd(camera, out Camera last, out Camera? post);
        bool isResumed = GoesOn(camera, post);
        // Light goes into textures that hold light, and as numbers for the eye onto the screen.
        bool isEncoded = target == null || target.format is GpuFormat.RGBA8 or GpuFormat.RGB565;
        float scale = ScaleOf(camera);
        int samples = target == null ? asset.msaaSampleCount : target.antiAliasing;
        // Where the processor draws, several samples a pixel would double the cost of a frame.
        // What another camera has drawn is softened already.
        bool isSmoothed = target == null && samples > 1 && GraphicsDevice.isSoftware && !isResumed;
        int width = Math.Max(Numbers.ToInt32(camera.pixelWidth * scale), 1);
        int height = Math.Max(Numbers.ToInt32(camera.pixelHeight * scale), 1);
        GraphicsFormat format = post is not null ? GraphicsFormat.R16G16B16A16_SFloat
            : isResumed && !isEncoded ? target!.descriptor.graphicsFormat
            : GraphicsFormat.R8G8B8A8_SRGB;
        var wanted = new RenderTextureDescriptor(width, height, format, 24) { msaaSamples = isSmoothed ? 1 : samples };
        RenderTexture picture = RenderTexture.Borrow(wanted);
        try
        {
            if (isResumed) GoOn(target?.target ?? GraphicsDevice.screen, picture.target);
            bool isCurved = Draw(camera, camera, picture, last, post, ref isSmoothed);
            foreach (Camera overlay in camera.data.cameraStack ?? [])
                if (IsOverlay(overlay)) isCurved |= Draw(overlay, camera, picture, last, post, ref isSmoothed);

            Finish.Draw(picture, target, isCurved, isEncoded, IsOnTop(camera) && !isResumed, isSmoothed);
            if (target is { hasPlainDepth: true }) GraphicsDevice.Copy(picture.target, target.target, color: false, depth: true);
        }
        finally
        {
            RenderTexture.ReturnToPool(picture);
        }
    }

    /// <summary>How many pixels of the picture that a camera draws make one of its target.</summary>
    internal static float ScaleOf(Camera camera)
    {
        if (camera.below != null) camera = camera.below;
        FindEnd(camera, out _, out Camera? post);
        return camera.targetTexture == null && !GoesOn(camera, post) ? asset.renderScale : 1;
    }

    internal static bool IsOverlay(Camera camera) =>
        camera != null && camera.isActiveAndEnabled && camera.data.renderType == CameraRenderType.Overlay;

    /// <summary>Whether what other cameras have drawn stays beside its picture.</summary>
    internal static bool IsOnTop(Camera camera) => camera.clearFlags is CameraClearFlags.Depth or CameraClearFlags.Nothing;

    /// <summary>
    /// Whether the picture begins with what the target shows, so that all that blends joins it as light.
    /// Post-processing is only for what the camera adds, which is laid over the rest at the end.
    /// </summary>
    static bool GoesOn(Camera camera, Camera? post) => IsOnTop(camera) && post is null;

    /// <summary>Number by number: what a screen shows are the numbers that the picture keeps its light in.</summary>
    static void GoOn(GpuTarget from, GpuTarget picture)
    {
        GraphicsDevice.SetTarget(from);
        GraphicsDevice.Copy(from, picture);
    }

    /// <summary>
    /// Post-processing happens once a picture, after the last camera that wants it: what follows is drawn on top as it is.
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

    /// <param name="isSmoothed">Whether edges are still to be softened, which is left to the last step, too, where it can be.</param>
    /// <returns>Whether post-processing is left to the picture's last step, which saves a copy.</returns>
    static bool Draw(Camera camera, Camera first, RenderTexture picture, Camera last, Camera? post, ref bool isSmoothed)
    {
        bool isFirst = ReferenceEquals(camera, first);
        camera.below = isFirst ? null : first;
        cameraBeginning.Send(camera);
        if (s_depth == s_contexts.Count) s_contexts.Add(new RenderContext());
        RenderContext context = s_contexts[s_depth++];
        try
        {
            context.Begin(camera, picture);
            context.Cull();
            AddPasses(context, isFirst);
            bool isPost = ReferenceEquals(camera, post);
            bool isLeft = isPost && ReferenceEquals(camera, last) && !context.HasPassAfter(s_post.renderPassEvent);
            if (isPost && !isLeft) context.AddPass(s_post);

            context.SetCameraTarget();
            if (isFirst && !GoesOn(camera, post))
            {
                RenderTexture? texture = camera.targetTexture;
                // A colour that can't be seen would still shine through the edges of things, and through smoke.
                bool isNothing = camera.clearFlags != CameraClearFlags.SolidColor || texture is not null && camera.backgroundColor.a <= 0;
                GraphicsDevice.Clear(isNothing ? Color.clear : LinearLight.From(camera.backgroundColor), 1, 0);
                if (texture is not null) texture.hasTransparentBackground = isNothing;
            }
            else if (isFirst || camera.data.clearDepth) GraphicsDevice.Clear(null, 1, 0);
            context.view.Bind();
            context.isRough = isSmoothed;
            context.Run();
            isSmoothed = context.isRough;
            return isLeft;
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
