using System.Collections.Generic;

namespace Engine;

/// <summary>All enabled colliders, in a tree. When a collider moves or changes, the tree isn't updated until the next search.</summary>
static class ColliderList
{
    /// <summary>Distance in world space that a collider can move before the tree changes.</summary>
    const float MARGIN = 0.1f;

    static readonly Dictionary<int, Collider> s_byId = [];
    static readonly List<Collider> s_moved = [];
    static BoundsTree<Collider> s_tree = new(MARGIN);

    /// <summary>Colliders whose contacts must be checked again, see <see cref="Collider.needsContactCheck"/>.</summary>
    public static readonly List<Collider> changed = [];

    /// <summary>The tree of all enabled colliders. Reading this property first updates colliders that have moved or changed.</summary>
    public static BoundsTree<Collider> tree
    {
        get
        {
            if (s_moved.Count > 0) UpdateTree();
            return s_tree;
        }
    }

    public static void Add(Collider collider)
    {
        collider.leaf = s_tree.Add(collider, collider.bounds);
        RequestContactCheck(collider);
    }

    public static void Remove(Collider collider)
    {
        if (collider.leaf < 0) return; // the tree doesn't contain the collider, because adding it has failed
        s_tree.Remove(collider.leaf);
        collider.leaf = -1;
    }

    public static void MarkChanged(Collider collider)
    {
        if (collider.needsTreeUpdate || collider.leaf < 0) return;
        collider.needsTreeUpdate = true;
        s_moved.Add(collider);
    }

    public static void Register(int id, Collider collider) => s_byId[id] = collider;
    public static void Unregister(Collider collider) => s_byId.Remove(collider.instanceId);
    public static Collider? Find(int id) => s_byId.TryGetValue(id, out Collider? collider) && collider != null ? collider : null;

    public static void Reset()
    {
        s_byId.Clear();
        s_moved.Clear();
        changed.Clear();
        s_tree = new BoundsTree<Collider>(MARGIN);
    }

    static void UpdateTree()
    {
        foreach (Collider collider in s_moved)
        {
            collider.needsTreeUpdate = false;
            if (collider.leaf < 0) continue;
            s_tree.Move(collider.leaf, collider.bounds);
            RequestContactCheck(collider);
        }
        s_moved.Clear();
    }

    static void RequestContactCheck(Collider collider)
    {
        if (collider.needsContactCheck) return;
        collider.needsContactCheck = true;
        changed.Add(collider);
    }
}
