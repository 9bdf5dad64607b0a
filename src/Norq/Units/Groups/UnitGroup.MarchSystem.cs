using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Turns ways into marches: corners on the ground, and when the leader is there. Marches wait until there is ground.</summary>
    [InGroup<UnitGroupSystemGroup>]
    public sealed partial class MarchSystem : GameSystem
    {
        Query _orders = null!;

        protected override void OnCreate()
        {
            RunWhile<TerrainAltitude>();
            _orders = World.Query().All<Order, NavPath, NavPathCorner>().Build();
        }

        // Leaders are in other chunks, so one worker does it all.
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
                    if (!leader.TryGet(out March march) || !leader.TryGet(out LastOrder last)) continue; // it is for somebody else
                    // One that another one has replaced must not give its way to that one.
                    if (last.value != chunk.Entities[i] || march.status != NavStatus.PENDING) orders[i].owner = Entity.Null;
                    else if (paths[i].status != NavStatus.PENDING) March(leader, paths[i].status, chunk.Buffer<NavPathCorner>(i));
                }
            }

            /// <summary>At the speed that the order meant, so a longer way takes longer.</summary>
            readonly void March(EntityRow leader, NavStatus status, Buffer<NavPathCorner> way)
            {
                ref March march = ref leader.Get<March>();
                leader.TryGet(out Buffer<MarchPathCorner> corners);
                (march.status, march.waypoint) = (status, 1);
                float straight = (march.destination - march.source).magnitude;
                if (way.Length < 2 || status == NavStatus.INVALID)
                {
                    march.speed = straight / march.duration;
                    corners.AddRange(
                    [
                        new MarchPathCorner { value = march.source },
                        new MarchPathCorner { value = march.destination, duration = march.duration },
                    ]);
                    return;
                }
                float length = 0;
                for (int i = 1; i < way.Length; i++) length += (way[i].value - way[i - 1].value).magnitude;
                if (!(length > 0 && straight > 0 && march.duration > 0))
                {
                    (march.duration, march.speed) = (0, 0);
                    corners.AddRange([new MarchPathCorner { value = march.source }, new MarchPathCorner { value = march.destination }]);
                    return;
                }
                march.duration = length / (straight / march.duration);
                march.speed = length / march.duration;
                float time = 0;
                for (int i = 0; i < way.Length; i++)
                {
                    Vector2 place = way[i].value;
                    if (i > 0) time += (place - way[i - 1].value).magnitude / march.speed;
                    march.destination = new Vector3(place.x, ground.SampleAltitude(place), place.y);
                    corners.Add(new MarchPathCorner { value = march.destination, duration = time });
                }
            }
        }
    }
}
