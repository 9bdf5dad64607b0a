using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>An agent as the others see it, on the ground: x and z.</summary>
struct AgentLeaf : IPlaced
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

    public readonly Vector2 place => position;
    /// <summary>A bit for its layer, which others may share.</summary>
    public readonly uint kinds => priority < 0 ? 0 : 1u << layer;

    public static float Sound(float value) => MathF.Abs(value) < TOO_MUCH ? value : 0;
}

/// <summary>All agents of a frame by where they stand.</summary>
readonly struct AgentTree(int count)
{
    readonly PlaceTree<AgentLeaf> _tree = new(count, Allocator.Temporary);

    public NativeArray<AgentLeaf> leaves => _tree.items;

    public JobHandle Sort(bool onOneWorker) => _tree.Sort(onOneWorker);

    /// <summary>Of those whom the agent gives way to, the 8 nearest.</summary>
    public Nearest Find(in AgentLeaf self, float range)
    {
        var search = new Search { self = self, found = new Nearest(range, Nearest.MOST) };
        if (self.priority >= 0) _tree.Search(ref search);
        return search.found;
    }

    struct Search : IPlaceSearch<AgentLeaf>
    {
        public AgentLeaf self;
        public Nearest found;

        public readonly Vector2 place => self.position;
        public readonly uint kinds => self.kinds;
        public readonly float rangeSq => found.rangeSq;

        public void Meet(in AgentLeaf other, int index)
        {
            if (other.layer == self.layer && other.priority >= self.priority && other.id != self.id)
                found.Add((other.position - self.position).sqrMagnitude, index);
        }
    }
}
