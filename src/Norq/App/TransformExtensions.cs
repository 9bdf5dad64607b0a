using System.Collections.Generic;
using System.Text;
using Engine;

namespace Norq;

/// <summary>What scripts and the game do with transforms beyond the engine's own. Main thread only.</summary>
public static class TransformExtensions
{
    static readonly List<Transform> s_path = [];
    static readonly Queue<Transform> s_search = new();
    static readonly StringBuilder s_text = new();

    /// <summary>The names from the top, or from below the root, down to the transform, joined with "/".</summary>
    public static string GetPath(this Transform? transform, Transform? root = null)
    {
        s_path.Clear();
        for (Transform? at = transform; at != null && at != root; at = at!.parent) s_path.Add(at!);
        s_text.Clear();
        for (int i = s_path.Count - 1; i >= 0; i--) s_text.Append(s_path[i].name).Append(i > 0 ? "/" : "");
        return s_text.ToString();
    }

    /// <summary>The first of this name among the transform and all below it, level by level.</summary>
    public static Transform? FindHierarchy(this Transform transform, string name)
    {
        s_search.Clear();
        s_search.Enqueue(transform);
        while (s_search.TryDequeue(out Transform? at))
        {
            if (at.name == name) return at;
            for (int i = 0; i < at.childCount; i++) s_search.Enqueue(at.GetChild(i));
        }
        return null;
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
