using System.Collections.Generic;

namespace Engine;

/// <summary>Functions that scripts use on whole hierarchies.</summary>
public static partial class TransformExtensions
{
    /// <summary>The names from the topmost ancestor, or from the child of root, down to the transform, as "a/b/c".</summary>
    public static string GetPath(this Transform? transform, Transform? root = null) => transform == null ? "" : transform.PathFrom(root);

    /// <summary>Finds the first transform of that name, level by level, starting with this one.</summary>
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
