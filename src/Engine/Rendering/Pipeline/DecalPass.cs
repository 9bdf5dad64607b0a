using Engine.Rendering.Universal;

namespace Engine;

/// <summary>
/// Draws the boxes of the visible decal projectors. Their shaders read a copy of the depth buffer to find the opaque surfaces in a box.
/// </summary>
sealed class DecalPass : RenderPass
{
    static readonly Bounds s_cube = new(Vector3.zero, Vector3.one);

    readonly DrawQueue _queue = new() { holdsDecals = true };
    readonly DecalLayers _layers = new();

    public DecalPass() => renderPassEvent = RenderEvents.AFTER_OPAQUES - 1;

    /// <summary>
    /// Collects the decals that the camera sees, and returns whether there are any.
    /// If so, opaque surfaces mark in the stencil buffer which decals they receive.
    /// </summary>
    public bool Collect(RenderContext context)
    {
        _queue.Clear();
        _queue.isViewMirrored = context.queue.isViewMirrored;
        _layers.Clear();
        foreach (DecalProjector projector in DecalProjector.s_all)
        {
            if ((context.camera.cullingMask >> projector.sceneObject.layer & 1) == 0 || !projector.IsValid()) continue;
            Matrix4x4 box = projector.box;
            Bounds bounds = GeometryUtils.TransformBounds(box, s_cube);
            float distance = (bounds.center - context.position).magnitude, fade = projector.drawDistance * projector.fadeScale;
            if (distance >= projector.drawDistance || FrustumPlanes.IsOutside(context.frustum, bounds)) continue;
            float opacity = projector.fadeFactor * (1 - Maths.Clamp01((distance - fade) / (projector.drawDistance - fade)));
            ref DrawItem item = ref _queue.Add(projector.material!, _queue.count, 0, box.determinant < 0);
            item.mesh = StandardMeshes.cube;
            item.objectToWorld = box;
            item.layers = _layers.BitFor(projector.renderingLayerMask);
            item.own = projector.Values(box, opacity);
        }
        _queue.Sort();
        context.queue.decals = _queue.count > 0 ? _layers : null;
        return _queue.count > 0;
    }

    public override void Execute(RenderContext context)
    {
        context.SetCameraTarget();
        _queue.Draw();
    }
}
