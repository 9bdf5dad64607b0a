using System;

namespace Engine;

public partial class Object
{
    /// <summary>
    /// Copies a template or any other object: a scene object with its descendants, a component with its whole scene object, or an asset.
    /// Returns null for null.
    /// </summary>
    public static Object? Instantiate(Object? original) => Copy(original, null, false, Scene.activeData, null, null);

    public static Object? Instantiate(Object? original, Scene scene) => Copy(original, null, false, scene.DataOrActive, null, null);

    /// <summary>Copies an object below a parent and keeps its local position, rotation and scale.</summary>
    public static Object? Instantiate(Object? original, Transform? parent) => Copy(original, parent, false, Scene.activeData, null, null);

    /// <param name="instantiateInWorldSpace">
    /// Whether the original's local position, rotation and scale are used as the copy's world values. Otherwise, they are relative to the
    /// parent.
    /// </param>
    public static Object? Instantiate(Object? original, Transform? parent, bool instantiateInWorldSpace) =>
        Copy(original, parent, instantiateInWorldSpace, Scene.activeData, null, null);

    public static Object? Instantiate(Object? original, Vector3 position, Quaternion rotation) =>
        Copy(original, null, false, Scene.activeData, position, rotation);
    public static Object? Instantiate(Object? original, Vector3 position, Quaternion rotation, Transform? parent) =>
        Copy(original, parent, false, Scene.activeData, position, rotation);

    public static T? Instantiate<T>(T? original) where T : Object => (T?)Instantiate((Object?)original);
    public static T? Instantiate<T>(T? original, Transform? parent, bool instantiateInWorldSpace = false) where T : Object =>
        (T?)Instantiate((Object?)original, parent, instantiateInWorldSpace);
    public static T? Instantiate<T>(T? original, Vector3 position, Quaternion rotation, Transform? parent = null) where T : Object =>
        (T?)Instantiate((Object?)original, position, rotation, parent);

    /// <param name="prepare">Called with the new scene object once its parent is set, before OnCreate is called on its components.</param>
    public static T? Instantiate<T>(T? original, Transform? parent, Action<SceneObject>? prepare) where T : Object =>
        (T?)Copy(original, parent, false, Scene.activeData, null, null, prepare);

    /// <summary>Starts making copies of an object. If this takes long, the work is spread over several frames.</summary>
    /// <param name="prepare">Called with each new scene object once its parent is set, before OnCreate is called on its components.</param>
    public static InstantiateOperation<T> InstantiateAsync<T>(T? original, int count = 1, Transform? parent = null,
        Action<SceneObject>? prepare = null) where T : Object => new(original, count, parent, prepare);

    /// <summary>Copies an asset. Not called for scene objects and components.</summary>
    private protected virtual Object MakeCopy() => Copier.Copy(this);

    /// <summary>The copy gets its parent and position before OnCreate is called on its components.</summary>
    static Object? Copy(Object? original, Transform? parent, bool keepsWorldPose, SceneData scene,
        Vector3? position, Quaternion? rotation, Action<SceneObject>? prepare = null)
    {
        if (original == null) return null;
        SceneObject? source = original as SceneObject ?? (original as Component)?.sceneObject;
        if (source is null) return original.MakeCopy();

        SceneObject copy = Copier.Copy(source)[0];
        if (parent == null) copy.rawTransform.AddToRoots(scene);
        else if (keepsWorldPose) copy.rawTransform.AddToParentInPlace(parent);
        else copy.rawTransform.AddToParent(parent);
        if (parent != null) copy.rawTransform.NotifyParentChanged();
        if (position is { } p) copy.rawTransform.SetPositionAndRotation(p, rotation!.Value);
        prepare?.Invoke(copy);
        Object result = original is Component component ? copy.GetComponentAtIndex(component.GetComponentIndex()) : copy;
        parent?.OnChildrenChanged();
        copy.UpdateActivity();
        return result;
    }
}
