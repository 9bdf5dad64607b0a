using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// The data for rendering one camera: the objects that it sees, its image and its render passes.
/// Custom passes can draw with <see cref="Graphics"/>.
/// </summary>
public sealed class RenderContext
{
    readonly List<RenderPass> _passes = [];
    readonly List<RenderTexture> _borrowed = [];
    Vector3 _forward;

    internal readonly DrawQueue queue;
    internal readonly ShadowPass shadows = new();
    internal readonly DecalPass decals = new();
    internal ViewBlock view;

    /// <summary>Whether any visible object receives shadows.</summary>
    internal bool hasShadows { get; private set; }

    public Camera camera { get; private set; } = null!;
    /// <summary>
    /// The base camera in whose stack the camera draws, or the camera itself. All cameras of a stack draw into the same image.
    /// </summary>
    public Camera baseCamera => camera.below ?? camera;
    /// <summary>The image that the camera draws: colours, which shaders write as linear light, and depth.</summary>
    public RenderTexture cameraTarget { get; private set; } = null!;
    /// <summary>The camera's position.</summary>
    public Vector3 position { get; private set; }
    public FrustumPlanes frustum { get; private set; }
    /// <summary>Bounds of all visible objects that receive shadows.</summary>
    internal Bounds visibleBounds;
    /// <summary>A bit for each layer whose objects are drawn by custom passes instead of the standard passes.</summary>
    internal int separateLayers { get; private set; }
    /// <summary>Sorting order of the lowest visible canvas. Transparent objects with a higher order are drawn after that canvas.</summary>
    internal int lowestCanvas;
    /// <summary>Whether the image has jagged edges that must still be smoothed.</summary>
    internal bool hasJaggedEdges;

    internal RenderContext() => queue = new() { textDrawing = SmoothEdges };

    internal void Begin(Camera camera, RenderTexture cameraTarget)
    {
        this.camera = camera;
        this.cameraTarget = cameraTarget;
        view = ViewBlock.Of(camera, cameraTarget.width, cameraTarget.height);
        frustum = FrustumPlanes.FromWorldToViewMatrix(view.viewProjection);
        position = new Vector3(view.cameraPosition.x, view.cameraPosition.y, view.cameraPosition.z);
        _forward = new Vector3(view.cameraForward.x, view.cameraForward.y, view.cameraForward.z);
        _passes.Clear();
        separateLayers = 0;
        lowestCanvas = int.MaxValue;
        queue.Clear();
        queue.isViewMirrored = view.viewProjection.determinant < 0;
    }

    public void AddPass(RenderPass pass)
    {
        int index = _passes.Count;
        while (index > 0 && _passes[index - 1].renderPassEvent > pass.renderPassEvent) index--;
        _passes.Insert(index, pass);
        separateLayers |= pass.separateLayers;
    }

    internal bool HasPassAfter(int number) => _passes.Count > 0 && _passes[^1].renderPassEvent > number;

    internal void Cull()
    {
        hasShadows = false;
        ReadOnlySpan<Renderer> all = RenderList.all;
        for (int i = 0; i < all.Length; i++)
        {
            Renderer renderer = all[i];
            if ((camera.cullingMask >> renderer.layer & 1) == 0 || renderer.shadowCastingMode == ShadowCastingMode.OnlyShadow) continue;
            try
            {
                Bounds bounds = renderer.bounds;
                if (FrustumPlanes.IsOutside(frustum, bounds)) continue;
                if (renderer.hasShadows) AddShadowReceiver(bounds);
                renderer.AddTo(queue, camera, OrderOf(renderer.GetSortingPoint(bounds)));
            }
            catch (Exception error)
            {
                renderer.Report(error);
            }
        }
        DrawRequests.AddTo(this);
        queue.Sort();
    }

    /// <summary>
    /// Extends the visible bounds, which limit the area of the shadow map.
    /// Ignores bounds that are NaN, because they would remove all other shadows.
    /// </summary>
    internal void AddShadowReceiver(Bounds bounds)
    {
        if (float.IsNaN(bounds.center.sqrMagnitude + bounds.extents.sqrMagnitude)) return;
        bounds = ShadowVolume.Shortened(bounds);
        if (hasShadows) visibleBounds.Encapsulate(bounds);
        else visibleBounds = bounds;
        hasShadows = true;
    }

    internal float DepthOf(Vector3 point) => Vector3.Dot(point - position, _forward);

    /// <summary>
    /// Returns a point's distance for sorting.
    /// Measured from the near plane if that is behind the camera, as it can be for orthographic cameras.
    /// </summary>
    internal float OrderOf(Vector3 point) => DepthOf(point) - Math.Min(camera.nearClipPlane, 0);

    internal void Run()
    {
        for (int i = 0; i < _passes.Count; i++)
            try
            {
                _passes[i].Execute(this);
            }
            catch (Exception error)
            {
                Log.Exception("Rendering", error);
            }
        foreach (RenderTexture texture in _borrowed) RenderTexture.GiveBack(texture);
        _borrowed.Clear();
    }

    /// <summary>Borrows a texture until this camera's passes are done.</summary>
    public RenderTexture Borrow(in RenderTextureDescriptor wanted, GpuFilter filter = GpuFilter.Linear, GpuWrap wrap = GpuWrap.Clamp)
    {
        RenderTexture texture = RenderTexture.Borrow(wanted, filter, wrap);
        _borrowed.Add(texture);
        return texture;
    }

    /// <summary>Makes the camera's image the render target again.</summary>
    public void SetCameraTarget() => GraphicsDevice.SetTarget(cameraTarget.target);

    /// <summary>Smooths jagged edges. Called before text or a canvas is drawn on top, because smoothing would damage the letters.</summary>
    internal void SmoothEdges()
    {
        if (!hasJaggedEdges) return;
        hasJaggedEdges = false;
        RenderTexture result = Borrow(cameraTarget.descriptor with { depthBufferBits = 0 });
        Finish.Draw(cameraTarget, result, hasPostProcessing: false, isEncoded: false, isSmoothed: true);
        GraphicsDevice.Copy(result.target, cameraTarget.target);
        SetCameraTarget();
    }

    /// <summary>Draws transparent objects whose sorting order is greater than the first number and at most the second.</summary>
    internal void DrawTransparents(int above, int upTo) => queue.DrawTransparents(above, upTo, ~separateLayers);

    /// <summary>Draws the visible objects into the current target.</summary>
    /// <param name="layerMask">A bit for each layer of scene objects.</param>
    /// <param name="material">Replaces the materials of all renderers.</param>
    public void DrawRenderers(int layerMask, Material? material = null, int fromQueue = 0, int toQueue = int.MaxValue) =>
        queue.Draw(fromQueue, toQueue, null, material, layerMask);
}
