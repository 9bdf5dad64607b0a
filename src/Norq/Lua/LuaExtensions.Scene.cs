using System;
using System.Collections.Generic;
using Engine;
using Text;

namespace Norq;

// Layers, materials, raycasts and line renderers.
public static partial class LuaExtensions
{
    /// <summary>Pauses the program if a debugger is attached.</summary>
    public static void Break() => Debug.Break();

    /// <summary>Returns -1 if there is no layer of this name.</summary>
    public static int GetLayer(string name) => Layers.Find(name);

    public static void SetCullingMask(Transform transform, string layer) => SetCullingMask(transform, GetLayer(layer));

    /// <summary>
    /// For an object and its descendants: moves renderers and virtual cameras to this layer, and makes cameras render only this layer.
    /// </summary>
    public static void SetCullingMask(Transform transform, int layer)
    {
        if ((uint)layer >= Layers.COUNT) throw new ArgumentOutOfRangeException(nameof(layer), layer, $"There are {Layers.COUNT} layers");
        foreach (Camera camera in transform.GetComponentsInChildren<Camera>(true)) camera.cullingMask = 1 << layer;
        foreach (Renderer renderer in transform.GetComponentsInChildren<Renderer>(true)) renderer.sceneObject.layer = layer;
        foreach (Rig.VirtualCamera camera in transform.GetComponentsInChildren<Rig.VirtualCamera>(true)) camera.sceneObject.layer = layer;
    }

    /// <summary>
    /// Sets the rendering layer of all renderers of the object and its descendants. The layer decides which decals they receive.
    /// </summary>
    public static void SetRenderingLayer(Transform transform, int layer)
    {
        foreach (Renderer renderer in transform.GetComponentsInChildren<Renderer>(true)) renderer.renderingLayerMask = 1u << layer;
    }

    /// <summary>Does nothing: only an editor has a scene view.</summary>
    public static void SetCanvasSceneViewPickingEnabled(SceneObject? sceneObject, bool isEnabled) { }

    /// <summary>
    /// Adds a material to the renderer, or removes its first occurrence. The renderer then uses its own copies of the other materials.
    /// </summary>
    public static void ModifyMaterials(Renderer renderer, Material? material, bool isAdd) =>
        renderer.materials = Modified(renderer, renderer.materials, material, isAdd);
    public static void ModifySharedMaterials(Renderer renderer, Material? material, bool isAdd) =>
        renderer.sharedMaterials = Modified(renderer, renderer.sharedMaterials, material, isAdd);

    static Material?[] Modified(Renderer renderer, Material?[] materials, Material? material, bool isAdd)
    {
        List<Material?> list = [.. materials];
        if (isAdd) list.Add(material);
        else if (renderer.FindMaterial(material) is >= 0 and var index) list.RemoveAt(index);
        return [.. list];
    }

    /// <summary>Always casts straight down from the origin. Existing scripts depend on the direction being ignored.</summary>
    public static RaycastHit Raycast(Vector3 origin, Vector3 direction)
    {
        Physics.Raycast(new Ray(origin, Vector3.down), out RaycastHit hit);
        return hit;
    }

    /// <summary>Inserts a point at the start of the line.</summary>
    public static void InsertAtFirstToLineRender(LineRenderer line, Vector3 pos)
    {
        var points = new Vector3[line.positionCount + 1];
        points[0] = pos;
        line.GetPositions(points.AsSpan(1));
        line.positionCount = points.Length;
        line.SetPositions(points);
    }

    /// <summary>Returns the world position of the last character's lower right corner; zero for an empty text.</summary>
    public static Vector3 GetLastTextCharacterWorldPos(RichTextUI text) =>
        text.TryGetCharacterRect(text.characterCount - 1, out Rect rect)
            ? text.transform.TransformPoint(new Vector3(rect.xMax, rect.y, 0)) : default;
}
