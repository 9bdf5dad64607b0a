/*
 * Keeps a list of draw requests that is read once per camera and emptied as a whole by Clear. Add
 * stores a finished DrawItem with its bounds and shadow mode. AddTo then copies the visible ones
 * into a camera's queue, and AddCasters copies possible shadow casters into the shadow queues.
 * Both leave the list as it is, so several cameras can draw the same request. Forget drops one
 * camera's own requests, while Clear also makes the property copies available again.
 */
using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// Meshes that code draws in this frame with <see cref="Graphics"/> instead of a renderer. Each is for all cameras or for a single one.
/// </summary>
static class DrawRequests
{
    struct Request
    {
        public DrawItem item;
        public Camera? camera;
        public Bounds bounds;
        public int layer;
        public ShadowCastingMode shadows;
    }

    static readonly List<ShaderProperties> s_properties = [];
    static Request[] s_requests = new Request[64];
    /// <summary>
    /// The first s_takenProperties entries of s_properties belong to current requests. Forget
    /// leaves this number alone, so those copies stay taken until Clear.
    /// </summary>
    static int s_count, s_takenProperties;

    public static void Add(Mesh mesh, int subMesh, Material material, in Matrix4x4 objectToWorld, InstanceData? instances, Bounds bounds,
        PropertyBlock? block, int layer, Camera? camera, ShadowCastingMode shadows, bool receivesShadows, bool isMirrored)
    {
        // The cast turns a negative layer into a huge number, so one comparison rejects both ends
        // of the range.
        if ((uint)layer >= Layers.COUNT) throw new ArgumentOutOfRangeException(nameof(layer), layer, "Layers are numbers from 0 to 31");
        if ((uint)subMesh >= (uint)mesh.subMeshCount)
            throw new ArgumentOutOfRangeException(nameof(subMesh), subMesh, $"Mesh '{mesh.name}' has {mesh.subMeshCount} submeshes");
        if (s_count == s_requests.Length) Array.Resize(ref s_requests, s_count * 2);
        // Taken after the resize, because a reference from before it would point into the old
        // array.
        ref Request request = ref s_requests[s_count++];
        request = new Request { camera = camera, bounds = bounds, layer = layer, shadows = shadows };
        request.item = new DrawItem
        {
            mesh = mesh, subMesh = subMesh, material = material, objectToWorld = objectToWorld, isMirrored = isMirrored,
            instances = instances, own = Keep(block), layer = (byte)layer, layers = 1,
            keywords = (instances == null ? 0 : PipelineKeyword.Instanced) | (receivesShadows ? 0 : PipelineKeyword.Unshadowed),
        };
    }

    public static void AddTo(RenderContext context)
    {
        for (int i = 0; i < s_count; i++)
        {
            ref Request request = ref s_requests[i];
            if (request.shadows == ShadowCastingMode.OnlyShadow || !IsFor(request, context.camera)
                || FrustumPlanes.IsOutside(context.frustum, request.bounds)) continue;
            // IsFor has already ruled out a null material here.
            if (request.item.material.hasShadows && (request.item.keywords & PipelineKeyword.Unshadowed) == 0)
                context.AddShadowReceiver(request.bounds);
            Put(request, context.queue, context.OrderOf(request.bounds.center));
        }
    }

    /// <summary>Adds requested meshes that may cast shadows into the camera's view. The volume is extended to include them.</summary>
    public static void AddCasters(Camera camera, DrawQueue queue, DrawQueue twoSided, ref ShadowVolume volume)
    {
        for (int i = 0; i < s_count; i++)
            if (s_requests[i].shadows != ShadowCastingMode.Off && IsFor(s_requests[i], camera) && volume.Reaches(s_requests[i].bounds))
                Put(s_requests[i], s_requests[i].shadows == ShadowCastingMode.TwoSided ? twoSided : queue, 0);
    }

    /// <summary>Removes the requests that are only for this camera. Called when the camera has been drawn.</summary>
    public static void Forget(Camera camera)
    {
        int kept = 0;
        // Moves the kept requests forward in their order: with cameras X, none, Y, forgetting X
        // leaves none, Y and kept = 2.
        for (int i = 0; i < s_count; i++)
            if (s_requests[i].camera is not { } only || !ReferenceEquals(only, camera)) s_requests[kept++] = s_requests[i];
        // Empties the slots behind the kept ones, which would otherwise hold on to meshes and
        // materials.
        Array.Clear(s_requests, kept, s_count - kept);
        s_count = kept;
    }

    public static void Clear()
    {
        Array.Clear(s_requests, 0, s_count);
        // From here on, Keep overwrites the old copies, so queues filled earlier must not be drawn
        // after the next Add.
        s_count = s_takenProperties = 0;
        InstanceData.ReturnAll();
    }

    static bool IsFor(in Request request, Camera camera) =>
        (request.camera is null || ReferenceEquals(request.camera, camera)) && (camera.cullingMask >> request.layer & 1) != 0
        && request.item.mesh != null && request.item.material != null;

    static void Put(in Request request, DrawQueue queue, float distance)
    {
        ref DrawItem item = ref queue.Add(request.item.material, 0, distance, request.item.isMirrored);
        // Replaces the whole item, but material and isMirrored equal those that the sort key was
        // made from. The age stays 0, so transparent requests at equal distance are drawn in the
        // order they were added.
        item = request.item;
    }

    /// <summary>Copies the block, because the caller may change it for its next draw.</summary>
    static ShaderProperties? Keep(PropertyBlock? block)
    {
        if (block == null || block.isEmpty) return null;
        if (s_takenProperties == s_properties.Count) s_properties.Add(new ShaderProperties());
        ShaderProperties copy = s_properties[s_takenProperties++];
        copy.CopyFrom(block.values);
        return copy;
    }
}
