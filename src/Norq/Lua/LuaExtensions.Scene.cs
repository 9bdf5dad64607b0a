using System;
using System.Collections.Generic;
using Engine;
using Text;

namespace Norq;

// Layers, materials, rays and lines.
public static partial class LuaExtensions
{
    /// <summary>Stops a debugger that looks at the program.</summary>
    public static void Break() => Debug.Break();

    /// <summary>-1 when there is none of that name.</summary>
    public static int GetLayer(string name) => Layers.Find(name);

    public static void SetCullingMask(Transform transform, string layer) => SetCullingMask(transform, GetLayer(layer));

    /// <summary>
    /// Puts all that is drawn on and below an object on a layer, also what is inactive. Cameras there see this layer alone.
    /// </summary>
    public static void SetCullingMask(Transform transform, int layer)
    {
        if ((uint)layer >= Layers.COUNT) throw new ArgumentOutOfRangeException(nameof(layer), layer, $"There are {Layers.COUNT} layers");
        foreach (Camera camera in transform.GetComponentsInChildren<Camera>(true)) camera.cullingMask = 1 << layer;
        foreach (Renderer renderer in transform.GetComponentsInChildren<Renderer>(true)) renderer.sceneObject.layer = layer;
        foreach (Rig.VirtualCamera camera in transform.GetComponentsInChildren<Rig.VirtualCamera>(true)) camera.sceneObject.layer = layer;
    }

    /// <summary>Which decals reach all that is drawn on and below an object.</summary>
    public static void SetRenderingLayer(Transform transform, int layer)
    {
        foreach (Renderer renderer in transform.GetComponentsInChildren<Renderer>(true)) renderer.renderingLayerMask = 1u << layer;
    }

    /// <summary>Only an editor has that.</summary>
    public static void SetCanvasSceneViewPickingEnabled(SceneObject? thing, bool isEnabled) { }

    /// <summary>Adds a material to the renderer's own ones, or takes the first such away.</summary>
    public static void ModifyMaterials(Renderer renderer, Material? material, bool isAdd) =>
        renderer.materials = Modified(renderer, renderer.materials, material, isAdd);
    public static void ModifySharedMaterials(Renderer renderer, Material? material, bool isAdd) =>
        renderer.sharedMaterials = Modified(renderer, renderer.sharedMaterials, material, isAdd);

    static Material?[] Modified(Renderer renderer, Material?[] materials, Material? material, bool isAdd)
    {
        List<Material?> list = [.. materials];
        if (isAdd) list.Add(material);
        else if (renderer.FindMaterial(material) is >= 0 and var place) list.RemoveAt(place);
        return [.. list];
    }

    /// <summary>What lies below a place. Scripts were written for that, whatever direction they give.</summary>
    public static RaycastHit Raycast(Vector3 origin, Vector3 direction)
    {
        Physics.Raycast(new Ray(origin, Vector3.down), out RaycastHit hit);
        return hit;
    }

    /// <summary>Puts a point in front of a line's others.</summary>
    public static void InsertAtFirstToLineRender(LineRenderer line, Vector3 pos)
    {
        var points = new Vector3[line.positionCount + 1];
        points[0] = pos;
        line.GetPositions(points.AsSpan(1));
        line.positionCount = points.Length;
        line.SetPositions(points);
    }

    /// <summary>The lower right corner of the last character, in the world; zero for an empty text.</summary>
    public static Vector3 GetLastTextCharacterWorldPos(RichTextUI text) =>
        text.TryGetCharacterRect(text.characterCount - 1, out Rect rect)
            ? text.transform.TransformPoint(new Vector3(rect.xMax, rect.y, 0)) : default;
}
