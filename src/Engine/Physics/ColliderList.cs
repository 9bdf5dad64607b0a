using System.Collections.Generic;

namespace Engine;

/// <summary>
/// All enabled colliders. Those that move or change are registered once, and the next search updates their positions in the tree.
/// </summary>
static class ColliderList
{
    /// <summary>Distance in world space that a collider can move before its position in the tree changes.</summary>
    const float MARGIN = 0.1f;

    static readonly Dictionary<int, Collider> s_byId = [];
    static readonly List<Collider> s_moved = [];
    static BoundsTree<Collider> s_tree = new(MARGIN);

    /// <summary>Colliders that were enabled, moved or changed since the last check for contacts with triggers.</summary>
    public static readonly List<Collider> news = [];

    /// <summary>The tree with the current bounds of all colliders.</summary>
    public static BoundsTree<Collider> tree
    {
        get
        {
            if (s_moved.Count > 0) BringUpToDate();
            return s_tree;
        }
    }

    public static void Add(Collider collider)
    {
        collider.leaf = s_tree.Add(collider, collider.bounds);
        MarkNews(collider);
    }

    public static void Remove(Collider collider)
    {
        if (collider.leaf < 0) return; // adding it has failed
        s_tree.Remove(collider.leaf);
        collider.leaf = -1;
    }

    public static void MarkChanged(Collider collider)
    {
        if (collider.isMoved || collider.leaf < 0) return;
        collider.isMoved = true;
        s_moved.Add(collider);
    }

    public static void Name(int id, Collider collider) => s_byId[id] = collider;
    public static void Forget(Collider collider) => s_byId.Remove(collider.instanceId);
    public static Collider? Find(int id) => s_byId.TryGetValue(id, out Collider? collider) && collider != null ? collider : null;

    public static void Reset()
    {
        s_byId.Clear();
        s_moved.Clear();
        news.Clear();
        s_tree = new BoundsTree<Collider>(MARGIN);
    }

    static void BringUpToDate()
    {
        foreach (Collider collider in s_moved)
        {
            collider.isMoved = false;
            if (collider.leaf < 0) continue;
            s_tree.Move(collider.leaf, collider.bounds);
            MarkNews(collider);
        }
        s_moved.Clear();
    }

    static void MarkNews(Collider collider)
    {
        if (collider.isNews) return;
        collider.isNews = true;
        news.Add(collider);
    }
}
