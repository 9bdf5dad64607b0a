using System.Collections.Generic;
using System.Text;

namespace Engine;

/// <summary>What scripts do with a whole hierarchy.</summary>
public static partial class TransformExtensions
{
    static readonly List<Transform> s_way = [];
    static readonly StringBuilder s_text = new();

    /// <summary>The names from the topmost ancestor, or from below root, down to the transform, as "a/b/c".</summary>
    public static string GetPath(this Transform? transform, Transform? root = null)
    {
        for (Transform? t = transform; t != null && t != root; t = t.parent) s_way.Add(t);
        for (int i = s_way.Count - 1; i >= 0; i--)
        {
            s_text.Append(s_way[i].name);
            if (i > 0) s_text.Append('/');
        }
        string path = s_text.ToString();
        s_way.Clear();
        s_text.Clear();
        return path;
    }

    /// <summary>The nearest of that name, level by level, beginning with the transform itself.</summary>
    public static Transform? FindHierarchy(this Transform transform, string name)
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
