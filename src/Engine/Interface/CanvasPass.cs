/*
 * Draws the batches that CanvasOrder has planned, by two routes. For a camera, Feature adds the
 * pass if the camera shows a canvas, and Execute then alternates the visible canvases with ranges
 * of transparent objects. For canvases on the screen, DrawScreen is called through
 * RenderPipeline.screenDrawing and needs no camera. Both routes end in Draw and share the static
 * s_values and s_hasStencil, so canvases are drawn one after another, and each route resets
 * s_hasStencil before its first draw. Register connects both routes to the pipeline.
 */
using System;
using System.Collections.Generic;

namespace Engine.UI;

/// <summary>
/// Draws the canvases, either in a camera's image or flat on the screen.
/// In a camera's image, transparent scene objects are drawn between the canvases, by sorting order.
/// </summary>
sealed class CanvasPass : RenderPass
{
    sealed class Feature : RenderFeature
    {
        public override void AddPasses(RenderContext context)
        {
            bool isAnyVisible = false;
            foreach (Canvas canvas in Canvas.all)
            {
                if (!IsVisibleTo(canvas, context.camera)) continue;
                // The first visible canvas counts as the lowest, which relies on Canvas.all being
                // in ascending sorting order. Execute starts its ranges of transparent objects at
                // this value.
                if (!isAnyVisible) context.lowestCanvas = canvas.sortingOrder;
                isAnyVisible = true;
            }
            if (isAnyVisible) context.AddPass(s_pass);
        }
    }

    static readonly CanvasPass s_pass = new() { renderPassEvent = RenderEvents.AFTER_TRANSPARENTS };
    /// <summary>
    /// A single instance, because Register searches for it to tell whether everything is
    /// registered.
    /// </summary>
    static readonly Feature s_feature = new();
    static readonly ShaderProperties s_values = new();
    static readonly int s_mainTexture = ShaderProperties.IdOf("_MainTex");
    static readonly int s_clipArea = ShaderProperties.IdOf("_ClipArea"), s_clipSoftness = ShaderProperties.IdOf("_ClipSoftness");
    internal static readonly int[] moreTextures =
    [
        ShaderProperties.IdOf("_Sprites0"), ShaderProperties.IdOf("_Sprites1"),
        ShaderProperties.IdOf("_Sprites2"), ShaderProperties.IdOf("_Sprites3"),
    ];
    static readonly int s_light = ShaderProperties.IdOf("_Light"), s_maskLeastAlpha = ShaderProperties.IdOf("_MaskLeastAlpha");
    static readonly int s_canvasSize = ShaderProperties.IdOf("_CanvasSize");
    static readonly Vector4 s_unclipped = new(-1e9f, -1e9f, 1e9f, 1e9f);

    /// <summary>
    /// Whether the stencil buffer was cleared for the canvases.
    /// Only cleared if necessary, because later effects may test the stencil values of scene objects.
    /// </summary>
    static bool s_hasStencil;

    /// <summary>Number of draw calls in the last frame, for tests.</summary>
    internal static int drawCount { get; private set; }

    /// <summary>Registers the pass if that hasn't been done since the engine was last reset.</summary>
    public static void Register()
    {
        // Guards all three registrations, since a second DrawScreen entry would draw the screen
        // canvases twice.
        if (RenderPipeline.features.Contains(s_feature)) return;
        RenderPipeline.features.Add(s_feature);
        RenderPipeline.frameBeginning.Add(static _ => drawCount = 0);
        RenderPipeline.screenDrawing.Add(DrawScreen);
    }

    public override void Execute(RenderContext context)
    {
        context.SetCameraTarget();
        s_hasStencil = false;
        List<(Canvas canvas, float depth)> visible = Scratch<(Canvas, float)>.Rent();
        Collect(context.camera, visible);
        int drawnOrder = context.lowestCanvas;
        foreach ((Canvas canvas, _) in visible)
        {
            // Arguments are evaluated from left to right, so the first one is still the old order.
            // With drawnOrder 0 and a canvas at 5, this draws the range from 0 to 5 and leaves
            // drawnOrder at 5.
            if (canvas.sortingOrder > drawnOrder) context.DrawTransparents(drawnOrder, drawnOrder = canvas.sortingOrder);
            // The bounds cover only the canvas's plane, so a canvas with elements outside that
            // plane is drawn without this test.
            if (canvas.content.order.isFlat && FrustumPlanes.IsOutside(context.frustum, BoundsOf(canvas))) continue;
            context.SmoothEdges();
            Draw(canvas, isFlat: false);
        }
        context.DrawTransparents(drawnOrder, int.MaxValue);
        Scratch<(Canvas, float)>.Return(visible);
    }

    /// <summary>
    /// Lists the canvases that a camera shows, in draw order: by sorting order and, where that is equal, from far to near.
    /// </summary>
    internal static void Collect(Camera camera, List<(Canvas canvas, float depth)> visible)
    {
        foreach (Canvas canvas in Canvas.all)
        {
            if (!IsVisibleTo(canvas, camera)) continue;
            float depth = Vector3.Dot(canvas.rootCanvas.transform.position - camera.transform.position, camera.transform.forward);
            // Moves back past nearer canvases of the same sorting order only, so the order between
            // different values comes from Canvas.all. With depths 10 and 4 in the list, a canvas
            // at 7 goes between them. Equal depths keep the order of Canvas.all.
            int index = visible.Count;
            while (index > 0 && visible[index - 1].canvas.sortingOrder == canvas.sortingOrder && visible[index - 1].depth < depth) index--;
            visible.Insert(index, (canvas, depth));
        }
    }

    static Bounds BoundsOf(Canvas canvas)
    {
        Rect area = canvas.content.order.area;
        return GeometryUtils.TransformBounds(canvas.rootCanvas.transform.localToWorldMatrix, new Bounds(area.center.xy(), area.size.xy()));
    }

    static void DrawScreen(GpuTarget screen)
    {
        bool isFirst = true;
        foreach (Canvas canvas in Canvas.all)
        {
            if (!canvas.drawsItself || !canvas.rootCanvas.isOnScreen || canvas.rootCanvas.placement == CanvasPlacement.World) continue;
            if (isFirst)
            {
                // Binding waits for the first canvas that qualifies, so without one the screen's
                // view stays unbound. The stencil state left by a camera's pass says nothing about
                // this target, so it starts again.
                s_hasStencil = false;
                ViewOf(screen).Bind();
            }
            isFirst = false;
            Draw(canvas, isFlat: true);
        }
    }

    static bool IsVisibleTo(Canvas canvas, Camera camera)
    {
        if (!canvas.drawsItself) return false;
        Canvas root = canvas.rootCanvas;
        // Tests the bit of the canvas's own layer, not the root's: layer 5 is visible with a mask
        // of 32, as 32 >> 5 is 1. Other placements ignore the mask and belong to one camera.
        if (root.placement == CanvasPlacement.World) return (camera.cullingMask >> canvas.sceneObject.layer & 1) != 0;
        return !root.isOnScreen && root.worldCamera == camera;
    }

    /// <summary>Returns the view for canvases that are flat on the screen: one world unit is one pixel, seen from the front.</summary>
    static ViewBlock ViewOf(GpuTarget screen)
    {
        // Leaves room in front of and behind the canvas plane for elements that are tilted out of
        // it. A screen of 1920 by 1080 gets a range from -7680 to 7680.
        float depth = Math.Max(screen.width, screen.height) * 4;
        Matrix4x4 view = Matrix4x4.Scale(new Vector3(1, 1, -1));
        Matrix4x4 viewProjection = Matrix4x4.Ortho(0, screen.width, 0, screen.height, -depth, depth) * view;
        return new ViewBlock(screen.width, screen.height)
        {
            viewProjection = viewProjection, inverseViewProjection = viewProjection.inverse,
            worldToCamera = view, cameraForward = new Vector4(0, 0, 1, depth),
            sunDirection = new Vector4(0, 0, -1, 0), sunColor = Vector4.one,
        };
    }

    static void Draw(Canvas canvas, bool isFlat)
    {
        CanvasContent content = canvas.content;
        if (content.buffers.gpu is not { isAlive: true } vertices) return;
        using RenderScope scope = Graphics.Scope(canvas.name);
        // An error, including a root without a RectTransform, is reported for this canvas, and the
        // remaining canvases are still drawn.
        try
        {
            var root = (RectTransform)canvas.rootCanvas.transform;
            s_values.Set(s_canvasSize, new Vector4(root.rect.width, root.rect.height, 0, 0));
            DrawBatches(content, vertices, root.localToWorldMatrix, isFlat);
        }
        catch (Exception error)
        {
            canvas.Report(error);
        }
        s_values.Clear(); // so that the static field doesn't keep textures alive
    }

    static void DrawBatches(CanvasContent content, GpuVertices vertices, in Matrix4x4 localToWorld, bool isFlat)
    {
        foreach (ref readonly CanvasBatch batch in content.order.batches)
        {
            if (batch.material.shader is not { } shader) continue;
            SetValues(batch, isFlat);
            for (int pass = 0; pass < shader.passCount; pass++)
            {
                ShaderPass shaderPass = shader.source.passes[pass];
                if (!shaderPass.isDrawnByCameras || shader.LeavesOut(shaderPass)) continue;
                if (!batch.material.GetShaderPassEnabled(shaderPass.name)) continue;
                if (batch.material.Program(pass, PipelineKeyword.None) is not { } program) continue;
                GpuState state = shaderPass.StateFor(batch.material);
                if (isFlat)
                {
                    // Flat canvases are layered by draw order alone, so depth values already in
                    // the target must not hide them.
                    state.depthTest = GpuCompare.Always;
                    state.writesDepth = false;
                }
                // Must precede the stencil check below, because it may turn the stencil test on.
                SetMask(ref state, batch);
                // Clears just before the first draw that uses the stencil, whether a mask or the
                // shader pass itself asks for it. Later draws must keep the values, as they hold
                // the mask counts.
                if (!s_hasStencil && state.stencil != default) GraphicsDevice.Clear(null, null, 0);
                s_hasStencil |= state.stencil != default;
                program.Apply(batch.material, s_values);
                GraphicsDevice.SetState(state);
                GraphicsDevice.SetUniform(program.matrixLocation, localToWorld);
                GraphicsDevice.Draw(vertices, GpuTopology.Triangles, batch.first, batch.count);
                drawCount++;
            }
        }
    }

    /// <summary>
    /// The values stay set from one batch to the next until Draw clears them, so defaults such as
    /// the white texture and s_unclipped are written explicitly.
    /// </summary>
    static void SetValues(in CanvasBatch batch, bool isFlat)
    {
        Texture texture = batch.texture == null ? Texture2D.white : batch.texture;
        bool isLinear = texture.drawn.format is GpuFormat.SRGBA8 or GpuFormat.RGBA16F or GpuFormat.RGBA32F or GpuFormat.R11G11B10F;
        s_values.Set(s_mainTexture, texture);
        // Without a list, the comparison with null is false and the loop is skipped. A list may
        // hold at most four textures, one for each id.
        for (int i = 0; i < batch.moreTextures?.Count; i++) s_values.Set(moreTextures[i], batch.moreTextures[i]);
        s_values.Set(s_clipArea, batch.clip.isOn
            ? new Vector4(batch.clip.rect.x, batch.clip.rect.y, batch.clip.rect.xMax, batch.clip.rect.yMax)
            : s_unclipped);
        // Applies a minimum to each side, so the shader never receives a softness of zero, even
        // without clipping.
        s_values.Set(s_clipSoftness, Vector4.Max(batch.clip.softness, new Vector4(1e-4f, 1e-4f, 1e-4f, 1e-4f)));
        bool hasTransparentBackground = texture is RenderTexture { hasTransparentBackground: true };
        s_values.Set(s_light, new Vector4(isLinear ? 1 : 0, isFlat ? 0 : 1, hasTransparentBackground ? 1 : 0, 0));
        s_values.Set(s_maskLeastAlpha, batch.step == MaskStep.None ? 0 : 0.032f);
    }

    /// <summary>Sets the stencil test. The stencil buffer holds the number of masks that cover each pixel.</summary>
    static void SetMask(ref GpuState state, in CanvasBatch batch)
    {
        // The masks value of a batch excludes the mask that it begins or ends. For a mask inside
        // another, masks is 1: Begin tests for 1 and raises it to 2, the content with masks 2
        // tests for 2, and End tests for 1 + 1 and lowers it to 1 again.
        byte maskCount = batch.step == MaskStep.End ? (byte)(batch.masks + 1) : batch.masks;
        // Unmasked batches keep the stencil state of their shader pass.
        if (batch.step == MaskStep.None && maskCount == 0) return;
        state.stencil = new GpuStencil(GpuCompare.Equal, maskCount, pass: batch.step switch
        {
            MaskStep.Begin => GpuStencilOperation.Increase,
            MaskStep.End => GpuStencilOperation.Decrease,
            _ => GpuStencilOperation.Keep,
        });
        if (batch.step != MaskStep.None) state.lockedChannels = 15;
    }
}
