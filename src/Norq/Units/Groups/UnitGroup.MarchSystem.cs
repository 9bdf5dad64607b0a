/*
 * Starts a leader's march once the path search of its order has ended. HandleMarch creates the
 * order, resets the march to PENDING and empties the corner buffer. The job waits until the path's
 * status changes, then StartMarch fills in speed, duration and corners, and a waypoint of 1 lets
 * StateMachineSystem move the leader. The next update takes the owner from the order, since the
 * march is no longer PENDING.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Turns found paths into marches: corners on the terrain, and the times to reach them.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class MarchSystem : GameSystem
    {
        Query _orders = null!;

        protected override void OnCreate()
        {
            RunWhile<TerrainAltitude>();
            _orders = World.Query().All<Order, NavPath, NavPathCorner>().Build();
        }

        // On a single worker, because it writes to leaders in other chunks.
        protected override void OnUpdate() =>
            Dependency = _orders.Schedule(new Begin { entities = World.Entities, ground = World.Singleton<TerrainAltitude>() });

        struct Begin : IChunkJob
        {
            public EntityRows entities;
            public TerrainAltitude ground;

            public readonly void Execute(in Chunk chunk)
            {
                Span<Order> orders = chunk.Write<Order>();
                ReadOnlySpan<NavPath> paths = chunk.Read<NavPath>();
                foreach (int i in chunk)
                {
                    EntityRow leader = entities[orders[i].owner];
                    if (!leader.TryGet(out March march) || !leader.TryGet(out LastOrder last)) continue; // the order isn't for a group
                    // An order's path must not be used after the order was replaced.
                    if (last.value != chunk.Entities[i] || march.status != NavStatus.PENDING) orders[i].owner = Entity.Null;
                    else if (paths[i].status != NavStatus.PENDING) StartMarch(leader, paths[i].status, chunk.Buffer<NavPathCorner>(i));
                }
            }

            /// <summary>
            /// Starts a march. Its speed is chosen so that a straight path would take the ordered time. Detours take longer.
            /// </summary>
            readonly void StartMarch(EntityRow leader, NavStatus status, Buffer<NavPathCorner> path)
            {
                ref March march = ref leader.Get<March>();
                leader.TryGet(out Buffer<MarchPathCorner> corners);
                // No longer PENDING, so Execute can't start the march a second time from the same
                // order.
                march.status = status;
                // Corner 0 is the start, so the leader heads for corner 1. Each way out of this
                // method must therefore leave at least two corners.
                march.waypoint = 1;
                float straightLength = (march.destination - march.source).magnitude;
                if (path.Length < 2 || status == NavStatus.INVALID)
                {
                    march.speed = straightLength / march.duration;
                    corners.AddRange(
                    [
                        new MarchPathCorner { value = march.source },
                        new MarchPathCorner { value = march.destination, duration = march.duration },
                    ]);
                    return;
                }
                float length = 0;
                for (int i = 1; i < path.Length; i++) length += (path[i].value - path[i - 1].value).magnitude;
                // Written as a negation so that NaN ends up here too. With duration 0 the march
                // counts as finished at once, and the leader stays at the source, where
                // HandleMarch put it.
                if (!(length > 0 && straightLength > 0 && march.duration > 0))
                {
                    march.duration = 0;
                    march.speed = 0;
                    corners.AddRange([new MarchPathCorner { value = march.source }, new MarchPathCorner { value = march.destination }]);
                    return;
                }
                // Example: 20 units ordered in 10 s give a speed of 2, so a path of 30 units takes
                // 15 s.
                march.duration = length / (straightLength / march.duration);
                march.speed = length / march.duration;
                float time = 0;
                for (int i = 0; i < path.Length; i++)
                {
                    // Path points are flat: their y is the world's z, and the terrain gives the
                    // height. The times count horizontal distance.
                    Vector2 point = path[i].value;
                    if (i > 0) time += (point - path[i - 1].value).magnitude / march.speed;
                    // Overwritten at each corner, so it ends as the path's last one, which can
                    // differ from the ordered destination.
                    march.destination = new Vector3(point.x, ground.SampleAltitude(point), point.y);
                    corners.Add(new MarchPathCorner { value = march.destination, duration = time });
                }
            }
        }
    }
}
