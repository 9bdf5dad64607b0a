/*
 * Splits the drawing of the scene over a stack of overlay cameras on top of the main camera.
 * Creating or removing a layer camera changes the handle table, and UpdateCamera then rebuilds the
 * stack, the culling masks and the post-processing flags from that table. While the table is
 * empty, the main camera draws all of CullingMask itself. FollowLayers copies the main camera's
 * pose and lens to the overlays.
 */
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Rendering.Universal;
using Norq.Utils;

namespace Norq;

// Layer cameras: additional cameras, each of which draws only certain layers of the scene.
public sealed partial class CameraSystem
{
    public struct LayerCamera
    {
        /// <summary>A bit for each layer that the camera draws.</summary>
        public int layerMask;
        /// <summary>Below 0, the camera draws before the layers that have no layer camera; above 0, it draws after them.</summary>
        public int order;
        public Camera camera;
        public UniversalAdditionalCameraData additional;
    }

    readonly HandleEntries<LayerCamera, LayerCamera> _layers = new();
    /// <summary>
    /// Parent of the overlay cameras, so that moving it moves them too. It has to exist before
    /// CreateOverlay is called.
    /// </summary>
    SceneObject? _root;
    /// <summary>An additional camera that draws the layers for which there is no layer camera.</summary>
    Camera? _mainLayersCamera;

    public Handle<LayerCamera> CreateLayerCamera(int order, int[] layers)
    {
        if (_root == null)
        {
            _root = new SceneObject("[Layer Cameras]") { flags = ObjectFlags.NotSaved | ObjectFlags.NotEditable };
            Object.DontDestroyOnLoad(_root);
        }
        int mask = 0;
        foreach (int layer in layers) mask |= 1 << layer;
        // The shift above uses only the low five bits of a layer number, so the name is looked up
        // with the same bits: 33 sets bit 1 and gets the name of layer 1.
        Camera camera = CreateOverlay(string.Join(" | ", layers.Select(static layer => Layers.NameOf(layer & 31))));
        camera.cullingMask = mask;
        var made = new LayerCamera { layerMask = mask, order = order, camera = camera, additional = camera.data };
        Handle<LayerCamera> handle = _layers.Add(made);
        // Forced, because the camera is usually still the same one, and UpdateCamera would then
        // return before it stacks the new overlay.
        UpdateCamera(Camera, force: true);
        return handle;
    }

    public void RemoveLayerCamera(Handle<LayerCamera> handle)
    {
        if (!_layers.TryGet(handle, out LayerCamera layer)) return;
        // Has to happen before UpdateCamera, which stacks whatever is still in the table.
        _layers.Remove(handle);
        Object.Destroy(layer.camera.sceneObject);
        UpdateCamera(Camera, force: true);
    }

    /// <summary>Finds or adds a component on the layer camera's object. Returns null if the layer camera was removed.</summary>
    public T? GetOrCreate<T>(Handle<LayerCamera> handle) where T : Component, new() =>
        !_layers.TryGet(handle, out LayerCamera layer) ? null
            : layer.camera.GetComponent<T>() ?? layer.camera.sceneObject.AddComponent<T>();

    public void UpdateCamera(Camera? camera, bool force)
    {
        if (!force && ReferenceEquals(camera, _camera)) return;
        _camera = camera;
        if (camera == null) return;
        UniversalAdditionalCameraData data = camera.data;
        // Without this, each rebuild would add the same overlays once more.
        data.cameraStack?.Clear();
        if (_layers.Count == 0)
        {
            data.renderPostProcessing = true;
            data.renderShadows = true;
            data.CopyAsPipeline();
            camera.cullingMask = CullingMask;
            camera.backgroundColor = Color.black;
            return;
        }
        if (_mainLayersCamera == null) _mainLayersCamera = CreateOverlay("Main");

        int rig = 1 << Layers.Find("RigVirtualCamera"), taken = rig;
        List<(Camera camera, int order)> stack = [(_mainLayersCamera!, 0)];
        foreach (LayerCamera layer in _layers)
        {
            layer.camera.cullingMask = layer.layerMask;
            layer.additional.SetClearDepth(false);
            taken |= layer.layerMask;
            stack.Add((layer.camera, layer.order));
        }
        data.renderPostProcessing = false;
        data.renderShadows = false;
        data.requiresDepthTexture = false;
        data.requiresColorTexture = false;
        camera.cullingMask = rig;
        // Leaves out the rig's layer, which the main camera draws, and the layers with their own
        // camera. With CullingMask 1111, rig 1000 and one layer camera 0010 (binary), taken is
        // 1010 and 0101 remains.
        _mainLayersCamera!.cullingMask = CullingMask & ~taken;
        stack.Sort(static (a, b) => a.order.CompareTo(b.order));
        for (int i = 0; i < stack.Count; i++)
        {
            // Only the last camera applies post-processing, so that it covers the finished image
            // once. Orders 2, 0 and -1 are stacked as -1, 0, 2, and the camera with 2 applies it.
            stack[i].camera.data.renderPostProcessing = i == stack.Count - 1;
            data.cameraStack?.Add(stack[i].camera);
        }
        UpdateData();
    }

    Camera CreateOverlay(string name)
    {
        var holder = new SceneObject($"Layer Camera [{name}]");
        holder.transform.SetParent(_root!.transform, keepsWorldPose: false);
        Camera camera = holder.AddComponent<Camera>();
        camera.clearFlags = CameraClearFlags.Nothing;
        camera.data.renderType = CameraRenderType.Overlay;
        camera.data.SetClearDepth(false);
        camera.data.CopyAsPipeline();
        return camera;
    }

    void FollowLayers(Camera camera)
    {
        if (_root == null || _mainLayersCamera == null) return;
        // The overlays have no offset from their parent, so its pose is enough. The lens isn't
        // inherited and is copied to each one.
        _root.transform.SetPositionAndRotation(camera.transform.position, camera.transform.rotation);
        foreach (LayerCamera layer in _layers) CopyLens(camera, layer.camera);
        CopyLens(camera, _mainLayersCamera);
    }

    static void CopyLens(Camera from, Camera to)
    {
        to.nearClipPlane = from.nearClipPlane;
        to.farClipPlane = from.farClipPlane;
        to.fieldOfView = from.fieldOfView;
        to.orthographic = from.orthographic;
        to.orthographicSize = from.orthographicSize;
    }

    void RemoveLayers()
    {
        if (_root != null) Object.Destroy(_root);
        _layers.Clear();
    }
}
