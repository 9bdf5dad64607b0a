using System.Collections.Generic;

namespace Engine;

/// <summary>Additional functions for transforms.</summary>
public static partial class TransformExtensions
{
    /// <summary>
    /// Returns the path from the topmost ancestor down to the transform, such as "a/b/c".
    /// If root is an ancestor, the path starts with the name of its child.
    /// </summary>
    public static string GetPath(this Transform? transform, Transform? root = null) => transform == null ? "" : transform.PathFrom(root);

    /// <summary>Finds a transform by its name, in a breadth-first search that starts with this transform.</summary>
    public static Transform? FindHierarchy(this Transform transform, string? name)
    {
        List<Transform> queue = Scratch<Transform>.Rent();
        queue.Add(transform);
        Transform? found = null;
        for (int i = 0; i < queue.Count && found is null; i++)
        {
            if (queue[i].name == name) found = queue[i];
            for (int child = 0; child < queue[i].childCount; child++) queue.Add(queue[i].GetChild(child));
        }
        Scratch<Transform>.Return(queue);
        return found;
    }

    public static void ResetTransform(this Transform transform)
    {
        transform.SetLocalPositionAndRotation(Vector3.zero, Quaternion.identity);
        transform.localScale = Vector3.one;
    }

    public static void ClearChildren(this Transform transform)
    {
        for (int i = transform.childCount - 1; i >= 0; i--) Object.Destroy(transform.GetChild(i).sceneObject);
    }
}
