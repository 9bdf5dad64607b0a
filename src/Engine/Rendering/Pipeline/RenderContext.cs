using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// One camera while it draws: what it sees, the picture it makes and the passes on the way.
/// Passes draw with <see cref="Graphics"/>.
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

    /// <summary>Whether shadows fall on anything in view.</summary>
    internal bool hasShadows { get; private set; }

    public Camera camera { get; private set; } = null!;
    /// <summary>The one in whose stack the camera draws, or itself: all cameras of a stack make one picture.</summary>
    public Camera baseCamera => camera.below ?? camera;
    /// <summary>Colours as linear light, and the depth.</summary>
    public RenderTexture cameraTarget { get; private set; } = null!;
    /// <summary>Where the camera stands.</summary>
    public Vector3 position { get; private set; }
    public FrustumPlanes frustum { get; private set; }
    /// <summary>The box around all that the camera sees and shadows fall on.</summary>
    internal Bounds visibleBounds;
    /// <summary>Left to passes of their own.</summary>
    internal int separateLayers { get; private set; }
    /// <summary>The sorting order of the lowest canvas in view: transparent things with a higher one come after it.</summary>
    internal int lowestCanvas;
    /// <summary>Whether edges have steps that are still to be softened.</summary>
    internal bool isRough;

    internal RenderContext() => queue = new() { textDrawing = Soften };

    internal void Begin(Camera camera, RenderTexture cameraTarget)
    {
        (this.camera, this.cameraTarget) = (camera, cameraTarget);
        view = ViewBlock.Of(camera, cameraTarget.width, cameraTarget.height);
        frustum = FrustumPlanes.FromWorldToViewMatrix(view.viewProjection);
        position = new Vector3(view.cameraPosition.x, view.cameraPosition.y, view.cameraPosition.z);
        _forward = new Vector3(view.cameraForward.x, view.cameraForward.y, view.cameraForward.z);
        _passes.Clear();
        separateLayers = 0;
        lowestCanvas = int.MaxValue;
        queue.Clear();
        queue.isSeenInMirror = view.viewProjection.determinant < 0;
    }

    public void AddPass(RenderPass pass)
    {
        int place = _passes.Count;
        while (place > 0 && _passes[place - 1].renderPassEvent > pass.renderPassEvent) place--;
        _passes.Insert(place, pass);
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
                if (renderer.hasShadows) See(bounds);
                renderer.AddTo(queue, camera, OrderOf(renderer.GetMiddle(bounds)));
            }
            catch (Exception error)
            {
                renderer.Report(error);
            }
        }
        DrawRequests.AddTo(this);
        queue.Sort();
    }

    /// <summary>Shadows reach as far as what they fall on. What a script's 0 / 0 has put nowhere leaves the others theirs.</summary>
    internal void See(Bounds bounds)
    {
        if (float.IsNaN(bounds.center.sqrMagnitude + bounds.extents.sqrMagnitude)) return;
        bounds = ShadowVolume.Shortened(bounds);
        if (hasShadows) visibleBounds.Encapsulate(bounds);
        else visibleBounds = bounds;
        hasShadows = true;
    }

    internal float DepthOf(Vector3 point) => Vector3.Dot(point - position, _forward);

    /// <summary>Without perspective a camera may also see what lies behind it: the order counts from where that begins.</summary>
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
        foreach (RenderTexture texture in _borrowed) RenderTexture.ReturnToPool(texture);
        _borrowed.Clear();
    }

    /// <summary>A texture that passes of this camera share until it is done.</summary>
    public RenderTexture Borrow(in RenderTextureDescriptor wanted, GpuFilter filter = GpuFilter.Linear, GpuWrap wrap = GpuWrap.Clamp)
    {
        RenderTexture texture = RenderTexture.Borrow(wanted, filter, wrap);
        _borrowed.Add(texture);
        return texture;
    }

    /// <summary>Draws go to the camera's picture again.</summary>
    public void SetCameraTarget() => GraphicsDevice.SetTarget(cameraTarget.target);

    /// <summary>Softens the steps of edges before letters come on top, which it would eat away.</summary>
    internal void Soften()
    {
        if (!isRough) return;
        isRough = false;
        RenderTexture result = Borrow(cameraTarget.descriptor with { depthBufferBits = 0 });
        Finish.Draw(cameraTarget, result, isCurved: false, isEncoded: false, isSmoothed: true);
        GraphicsDevice.Copy(result.target, cameraTarget.target);
        SetCameraTarget();
    }

    /// <summary>Those whose sorting order lies above the one number, up to the other.</summary>
    internal void DrawTransparents(int above, int upTo) => queue.DrawTransparents(above, upTo, ~separateLayers);

    /// <summary>Draws again what the camera sees, into the current target.</summary>
    /// <param name="layerMask">A bit for each layer of scene objects.</param>
    /// <param name="material">In place of each renderer's own.</param>
    public void DrawRenderers(int layerMask, Material? material = null, int fromQueue = 0, int toQueue = int.MaxValue) =>
        queue.Draw(fromQueue, toQueue, null, material, layerMask);
}
