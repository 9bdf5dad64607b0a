using System;

namespace Engine;

/// <summary>
/// A balanced tree of items with bounding boxes, for fast searches with a ray or a box.
/// Each box is enlarged by a margin, so that small movements don't change the tree.
/// </summary>
sealed class BoundsTree<T>(float margin)
{
    /// <summary>Receives items whose boxes a search hits, in no particular order.</summary>
    public interface IVisitor
    {
        /// <returns>The new length of the ray: items farther away aren't visited. Searches with a box ignore it.</returns>
        float Visit(T item, float distance);
    }

    const int NONE = -1;
    /// <summary>Capacity of the stacks that searches use. No balanced tree that fits into memory is this high.</summary>
    const int MAX_HEIGHT = 64;

    struct Node
    {
        public Vector3 min, max;
        public int parent, left, right, height;
        public T item;
    }

    Node[] _nodes = new Node[64];
    int _root = NONE, _free = NONE, _count;

    /// <summary>Adds all items together, which is faster than one after the other.</summary>
    public BoundsTree(float margin, ReadOnlySpan<T> items, ReadOnlySpan<Bounds> boxes) : this(margin)
    {
        if (items.Length == 0) return;
        _nodes = new Node[items.Length * 2];
        var leaves = new int[items.Length];
        for (int i = 0; i < items.Length; i++)
        {
            leaves[i] = AllocateNode();
            _nodes[leaves[i]].item = items[i];
            SetBox(ref _nodes[leaves[i]], boxes[i]);
        }
        _root = Build(leaves, new float[items.Length]);
    }

    /// <returns>The item's index for <see cref="Move"/> and <see cref="Remove"/>.</returns>
    public int Add(T item, in Bounds bounds)
    {
        int leaf = AllocateNode();
        ref Node node = ref _nodes[leaf];
        node.item = item;
        SetBox(ref node, bounds);
        Insert(leaf);
        return leaf;
    }

    public void Move(int leaf, in Bounds bounds)
    {
        ref Node node = ref _nodes[leaf];
        if (Contains(node, bounds.min) && Contains(node, bounds.max)) return;
        Detach(leaf);
        SetBox(ref _nodes[leaf], bounds);
        Insert(leaf);
    }

    public void Remove(int leaf)
    {
        Detach(leaf);
        FreeNode(leaf);
    }

    /// <param name="direction">Can have any length; distances are multiples of it.</param>
    public void Cast<TVisitor>(Vector3 origin, Vector3 direction, float distance, ref TVisitor visitor) where TVisitor : struct, IVisitor
    {
        if (_root == NONE) return;
        distance = MathF.Min(distance, float.MaxValue); // must be finite, because Enter returns infinity for boxes that the ray misses
        Vector3 inverse = new(1 / direction.x, 1 / direction.y, 1 / direction.z);
        Span<(int node, float enter)> open = stackalloc (int, float)[MAX_HEIGHT];
        int count = 1;
        open[0] = (_root, Enter(_nodes[_root], origin, inverse));
        while (count > 0)
        {
            (int at, float enter) = open[--count];
            if (enter > distance) continue;
            ref Node node = ref _nodes[at];
            if (node.height == 0)
            {
                distance = visitor.Visit(node.item, distance);
                continue;
            }
            // Visits the nearer child first: if the ray hits something there, the other child may be too far away to be visited at all.
            (int node, float enter) near = (node.left, Enter(_nodes[node.left], origin, inverse));
            (int node, float enter) far = (node.right, Enter(_nodes[node.right], origin, inverse));
            if (near.enter > far.enter) (near, far) = (far, near);
            if (far.enter <= distance) open[count++] = far;
            if (near.enter <= distance) open[count++] = near;
        }
    }

    /// <summary>Returns the distance at which the ray enters the box; infinity if the ray misses it.</summary>
    static float Enter(in Node node, Vector3 origin, Vector3 inverse)
    {
        // If the ray is in the plane of one of the box's faces, this can result in NaN, which Vector3.Min and Max ignore.
        Vector3 a = Vector3.Scale(node.min - origin, inverse), b = Vector3.Scale(node.max - origin, inverse);
        Vector3 near = Vector3.Min(a, b), far = Vector3.Max(a, b);
        float enter = MathF.Max(MathF.Max(near.x, near.y), MathF.Max(near.z, 0)), leave = MathF.Min(far.x, MathF.Min(far.y, far.z));
        return enter <= leave ? enter : float.PositiveInfinity;
    }

    public void Overlap<TVisitor>(in Bounds bounds, ref TVisitor visitor) where TVisitor : struct, IVisitor
    {
        if (_root == NONE) return;
        Vector3 min = bounds.min, max = bounds.max;
        Span<int> open = stackalloc int[MAX_HEIGHT];
        int count = 1;
        open[0] = _root;
        while (count > 0)
        {
            ref Node node = ref _nodes[open[--count]];
            if (node.min.x > max.x || node.max.x < min.x
                || node.min.y > max.y || node.max.y < min.y
                || node.min.z > max.z || node.max.z < min.z) continue;
            if (node.height == 0) visitor.Visit(node.item, 0);
            else
            {
                open[count++] = node.left;
                open[count++] = node.right;
            }
        }
    }

    static bool Contains(in Node node, Vector3 p) =>
        p.x >= node.min.x && p.y >= node.min.y && p.z >= node.min.z && p.x <= node.max.x && p.y <= node.max.y && p.z <= node.max.z;

    void SetBox(ref Node node, in Bounds bounds)
    {
        var extra = new Vector3(margin, margin, margin);
        node.min = bounds.min - extra;
        node.max = bounds.max + extra;
    }

    int AllocateNode()
    {
        int node = _free;
        if (node != NONE) _free = _nodes[node].parent;
        else
        {
            if (_count == _nodes.Length) Array.Resize(ref _nodes, _count * 2);
            node = _count++;
        }
        _nodes[node] = new Node { parent = NONE, left = NONE, right = NONE };
        return node;
    }

    void FreeNode(int node)
    {
        _nodes[node] = new Node { parent = _free };
        _free = node;
    }

    /// <summary>Builds a subtree: splits the leaves in half along the axis where they extend furthest, and each half again.</summary>
    /// <param name="keys">A buffer of the same length as the leaves.</param>
    int Build(Span<int> leaves, Span<float> keys)
    {
        if (leaves.Length == 1) return leaves[0];
        Vector3 min = _nodes[leaves[0]].min, max = _nodes[leaves[0]].max;
        foreach (int leaf in leaves)
        {
            min = Vector3.Min(min, _nodes[leaf].min);
            max = Vector3.Max(max, _nodes[leaf].max);
        }
        Vector3 size = max - min;
        Vector3 axis = size.x >= size.y && size.x >= size.z ? Vector3.right : size.y >= size.z ? Vector3.up : Vector3.forward;
        for (int i = 0; i < leaves.Length; i++) keys[i] = Vector3.Dot(_nodes[leaves[i]].min + _nodes[leaves[i]].max, axis);
        int half = leaves.Length / 2, branch = AllocateNode();
        MoveSmallestToFront(keys, leaves, half);
        int left = Build(leaves[..half], keys[..half]), right = Build(leaves[half..], keys[half..]);
        _nodes[branch].left = left;
        _nodes[branch].right = right;
        _nodes[left].parent = _nodes[right].parent = branch;
        Refit(branch);
        return branch;
    }

    /// <summary>Moves the given number of leaves with the smallest keys to the front, in no particular order (quickselect).</summary>
    static void MoveSmallestToFront(Span<float> keys, Span<int> leaves, int count)
    {
        int low = 0, high = keys.Length - 1;
        while (low < high)
        {
            float middle = keys[(low + high) / 2];
            int i = low, j = high;
            while (i <= j)
            {
                while (keys[i] < middle) i++;
                while (keys[j] > middle) j--;
                if (i > j) break;
                (keys[i], keys[j]) = (keys[j], keys[i]);
                (leaves[i], leaves[j]) = (leaves[j], leaves[i]);
                i++;
                j--;
            }
            if (count <= j) high = j;
            else if (count >= i) low = i;
            else return;
        }
    }

    /// <summary>Inserts a leaf beside a node that is chosen so that the boxes of the ancestors stay small.</summary>
    void Insert(int leaf)
    {
        if (_root == NONE)
        {
            _root = leaf;
            _nodes[leaf].parent = NONE;
            return;
        }
        int sibling = _root;
        while (_nodes[sibling].height > 0)
        {
            ref Node node = ref _nodes[sibling];
            float together = Surface(node, _nodes[leaf]), growth = 2 * (together - Surface(node, node));
            float left = Cost(node.left, leaf) + growth, right = Cost(node.right, leaf) + growth;
            if (2 * together < left && 2 * together < right) break;
            sibling = left < right ? node.left : node.right;
        }
        int above = _nodes[sibling].parent, branch = AllocateNode();
        _nodes[branch].left = sibling;
        _nodes[branch].right = leaf;
        _nodes[sibling].parent = _nodes[leaf].parent = branch;
        Replace(above, sibling, branch);
        Rebalance(branch);
    }

    void Detach(int leaf)
    {
        int branch = _nodes[leaf].parent;
        if (branch == NONE)
        {
            _root = NONE;
            return;
        }
        int above = _nodes[branch].parent, sibling = _nodes[branch].left == leaf ? _nodes[branch].right : _nodes[branch].left;
        Replace(above, branch, sibling);
        FreeNode(branch);
        Rebalance(above);
    }

    void Replace(int parent, int old, int node)
    {
        _nodes[node].parent = parent;
        if (parent == NONE) _root = node;
        else if (_nodes[parent].left == old) _nodes[parent].left = node;
        else _nodes[parent].right = node;
    }

    /// <summary>Updates boxes and heights from this node up to the root, and rebalances the tree.</summary>
    void Rebalance(int node)
    {
        for (; node != NONE; node = _nodes[node].parent)
        {
            int left = _nodes[node].left, right = _nodes[node].right, balance = _nodes[right].height - _nodes[left].height;
            if (balance > 1) node = Rotate(right, node);
            else if (balance < -1) node = Rotate(left, node);
            else Refit(node);
        }
    }

    /// <summary>
    /// Rotates the tree: a node whose subtree is too high replaces its parent, which takes over the node's shallower child.
    /// </summary>
    int Rotate(int node, int parent)
    {
        int left = _nodes[node].left, right = _nodes[node].right;
        (int deep, int shallow) = _nodes[left].height > _nodes[right].height ? (left, right) : (right, left);
        Replace(_nodes[parent].parent, parent, node);
        Replace(parent, node, shallow);
        _nodes[node].left = parent;
        _nodes[node].right = deep;
        _nodes[parent].parent = node;
        Refit(parent);
        Refit(node);
        return node;
    }

    void Refit(int branch)
    {
        ref Node node = ref _nodes[branch], left = ref _nodes[node.left], right = ref _nodes[node.right];
        node.height = 1 + Math.Max(left.height, right.height);
        node.min = Vector3.Min(left.min, right.min);
        node.max = Vector3.Max(left.max, right.max);
    }

    float Cost(int node, int leaf)
    {
        float together = Surface(_nodes[node], _nodes[leaf]);
        return _nodes[node].height == 0 ? together : together - Surface(_nodes[node], _nodes[node]);
    }

    /// <summary>Returns half the surface area of the box around both nodes.</summary>
    static float Surface(in Node a, in Node b)
    {
        Vector3 size = Vector3.Max(a.max, b.max) - Vector3.Min(a.min, b.min);
        return size.x * size.y + size.y * size.z + size.z * size.x;
    }
}
