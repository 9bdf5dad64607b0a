using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>An agent as the others see it, on the ground: x and z.</summary>
struct AgentLeaf
{
    /// <summary>Nothing on a map is so far away, so large or so fast, and products of such numbers are still finite.</summary>
    const float TOO_MUCH = 1e9f;

    public Vector2 position, velocity;
    public Entity id;
    public float radius;
    public int priority, layer;

    /// <summary>Numbers that make no sense count as 0, and nobody sees who is nowhere.</summary>
    public AgentLeaf(Entity id, Vector3 position, Vector3 velocity, float radius, in SteeringCollisionAvoidance rank)
    {
        this.id = id;
        this.position = new Vector2(Sound(position.x), Sound(position.z));
        this.velocity = new Vector2(Sound(velocity.x), Sound(velocity.z));
        this.radius = MathF.Max(0, Sound(radius));
        bool isSomewhere = this.position.x == position.x && this.position.y == position.z;
        (priority, layer) = (isSomewhere ? rank.priority : -1, rank.layer);
    }

    public static float Sound(float value) => MathF.Abs(value) < TOO_MUCH ? value : 0;
}

/// <summary>A part of the agents and the box around them.</summary>
struct AgentNode
{
    public Vector2 min, max;
    public int from, to, left, right;
}

/// <summary>All agents of a frame, halved by place until at most 8 are together.</summary>
unsafe struct AgentTree(int count)
{
    const int LEAF = 8;
    /// <summary>The main thread halves down to so many, workers the rest.</summary>
    const int PART = 512;

    public NativeArray<AgentLeaf> leaves = new(count, Allocator.Temporary, clear: false);
    NativeArray<AgentNode> _nodes = new(count * 2, Allocator.Temporary, clear: false);

    /// <summary>The result is the same however many work on it.</summary>
    public readonly JobHandle Sort(bool onOneWorker)
    {
        var parts = new NativeList<Part>(Allocator.Temporary);
        Halve(new Part { to = leaves.Length }, PART, parts);
        return new SortPart { tree = this, parts = parts.AsArray() }.ScheduleParallel(parts.Length, onOneWorker ? parts.Length : 1);
    }

    struct Part
    {
        public int from, to, node;
    }

    struct SortPart : IParallelJob
    {
        public AgentTree tree;
        public NativeArray<Part> parts;

        public readonly void Execute(int index) => tree.Halve(parts[index], LEAF, default);
    }

    /// <param name="smallest">Parts that are no larger go to the rest as they are; leaves need no more work.</param>
    readonly void Halve(Part part, int smallest, NativeList<Part> rest)
    {
        if (part.to - part.from <= smallest && smallest > LEAF)
        {
            rest.Add(part);
            return;
        }
        ref AgentNode node = ref _nodes[part.node];
        node = Surround(part);
        if (part.to - part.from <= LEAF) return;
        int middle = Math.Max(Divide(node), part.from + 1);
        // A part of n agents needs fewer than 2n nodes, so the right half's place is known before the left one is sorted.
        node.left = part.node + 1;
        node.right = part.node + 2 * (middle - part.from);
        int right = node.right;
        Halve(new Part { from = part.from, to = middle, node = part.node + 1 }, smallest, rest);
        Halve(new Part { from = middle, to = part.to, node = right }, smallest, rest);
    }

    readonly AgentNode Surround(Part part)
    {
        Vector2 min = leaves[part.from].position, max = min;
        foreach (ref AgentLeaf leaf in leaves.AsSpan()[(part.from + 1)..part.to])
        {
            min = Vector2.Min(min, leaf.position);
            max = Vector2.Max(max, leaf.position);
        }
        return new AgentNode { from = part.from, to = part.to, min = min, max = max };
    }

    /// <summary>Sorts by the middle of the box's longer side, or by number where all stand on one point; returns where the second half begins.</summary>
    readonly int Divide(in AgentNode node)
    {
        Vector2 size = node.max - node.min;
        if (size.x == 0 && size.y == 0) return (node.from + node.to) / 2;
        bool isX = size.x > size.y;
        float middle = isX ? (node.min.x + node.max.x) * 0.5f : (node.min.y + node.max.y) * 0.5f;
        Span<AgentLeaf> all = leaves;
        int left = node.from, right = node.to;
        while (true)
        {
            while (left < right && (isX ? all[left].position.x : all[left].position.y) < middle) left++;
            while (left < right && (isX ? all[right - 1].position.x : all[right - 1].position.y) >= middle) right--;
            if (left >= right) return left;
            (all[left], all[right - 1]) = (all[right - 1], all[left]);
            left++;
            right--;
        }
    }

    /// <summary>Of those whom the agent gives way to, the 8 nearest.</summary>
    public readonly Nearest Find(in AgentLeaf self, float range)
    {
        var found = new Nearest(range, Nearest.MOST);
        if (self.priority < 0) return found;
        fixed (AgentLeaf* all = leaves.AsSpan())
        fixed (AgentNode* nodes = _nodes.AsSpan())
        {
            var search = new Search { leaves = all, nodes = nodes, self = self, found = found };
            search.Visit(0);
            return search.found;
        }
    }

    struct Search
    {
        public AgentLeaf* leaves;
        public AgentNode* nodes;
        public AgentLeaf self;
        public Nearest found;

        public void Visit(int index)
        {
            AgentNode* node = nodes + index;
            if (node->to - node->from <= LEAF)
            {
                for (AgentLeaf* other = leaves + node->from; other < leaves + node->to; other++)
                    if (other->layer == self.layer && other->priority >= self.priority && other->id != self.id)
                        found.Add((other->position - self.position).sqrMagnitude, (int)(other - leaves));
                return;
            }
            float left = DistanceSq(node->left), right = DistanceSq(node->right);
            bool isLeftFirst = left < right;
            if (MathF.Min(left, right) < found.rangeSq) Visit(isLeftFirst ? node->left : node->right);
            if (MathF.Max(left, right) < found.rangeSq) Visit(isLeftFirst ? node->right : node->left);
        }

        readonly float DistanceSq(int node) =>
            Vector2.Max(default, Vector2.Max(nodes[node].min - self.position, self.position - nodes[node].max)).sqrMagnitude;
    }
}
