using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>An agent's data for collision avoidance in the horizontal plane. Vectors contain x and z.</summary>
struct AgentLeaf : IPointTreeItem
{
    /// <summary>Larger than any valid position, size or speed, but so small that products of valid numbers are finite.</summary>
    const float LIMIT = 1e9f;

    public Vector2 position, velocity;
    public Entity id;
    public float radius;
    public int priority, layer;

    /// <summary>Replaces invalid numbers by 0. If the position was invalid, all other agents ignore this agent.</summary>
    public AgentLeaf(Entity id, Vector3 position, Vector3 velocity, float radius, in SteeringCollisionAvoidance avoidance)
    {
        this.id = id;
        this.position = new Vector2(Sanitize(position.x), Sanitize(position.z));
        this.velocity = new Vector2(Sanitize(velocity.x), Sanitize(velocity.z));
        this.radius = MathF.Max(0, Sanitize(radius));
        bool hasPosition = this.position.x == position.x && this.position.y == position.z;
        (priority, layer) = (hasPosition ? avoidance.priority : -1, avoidance.layer);
    }

    public readonly Vector2 groundPosition => position;
    /// <summary>The bit of the agent's layer; 0 if other agents ignore the agent. Layers can share a bit, as there are only 32.</summary>
    public readonly uint kinds => priority < 0 ? 0 : 1u << layer;

    public static float Sanitize(float value) => MathF.Abs(value) < LIMIT ? value : 0;
}

/// <summary>The agents of one steering step, sorted by their positions.</summary>
readonly struct AgentTree(int count)
{
    readonly PointTree<AgentLeaf> _tree = new(count, Allocator.Temporary);

    public NativeArray<AgentLeaf> leaves => _tree.items;

    public JobHandle Sort(bool onOneWorker) => _tree.Sort(onOneWorker);

    /// <summary>Finds up to 8 agents that the given agent must avoid: the nearest ones within the range.</summary>
    public Nearest Find(in AgentLeaf self, float range)
    {
        var search = new Search { self = self, found = new Nearest(range, Nearest.MAX_COUNT) };
        if (self.priority >= 0) _tree.Search(ref search);
        return search.found;
    }

    struct Search : IPointTreeSearch<AgentLeaf>
    {
        public AgentLeaf self;
        public Nearest found;

        public readonly Vector2 groundPosition => self.position;
        public readonly uint kinds => self.kinds;
        public readonly float rangeSq => found.rangeSq;

        public void Visit(in AgentLeaf other, int index)
        {
            if (other.layer == self.layer && other.priority >= self.priority && other.id != self.id)
                found.Add((other.position - self.position).sqrMagnitude, index);
        }
    }
}
