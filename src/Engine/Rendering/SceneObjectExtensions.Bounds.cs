namespace Engine;

public static partial class SceneObjectExtensions
{
    /// <summary>
    /// The box around the object's place and all its meshes, inactive ones included.
    /// Skinned meshes count only while they are enabled.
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
