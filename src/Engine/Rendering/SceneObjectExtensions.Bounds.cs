namespace Engine;

public static partial class SceneObjectExtensions
{
    /// <summary>
    /// Returns world-space bounds that contain the object's position and the meshes of the object and its descendants, even inactive ones.
    /// Skinned meshes count only if their renderer is enabled.
    /// </summary>
    public static Bounds CalculateBounds(this SceneObject sceneObject)
    {
        Bounds bounds = new(sceneObject.transform.position, Vector3.zero);
        foreach (SkinnedMeshRenderer renderer in sceneObject.GetComponentsInChildren<SkinnedMeshRenderer>(includeInactive: true))
            if (renderer.enabled) bounds.Encapsulate(renderer.bounds);
        foreach (MeshRenderer renderer in sceneObject.GetComponentsInChildren<MeshRenderer>(includeInactive: true))
            bounds.Encapsulate(renderer.bounds);
        return bounds;
    }
}
