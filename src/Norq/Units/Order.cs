using System;
using Engine.Entities;

namespace Norq;

/// <summary>An order on an entity of its own, beside what it waits for: a way that is looked for, or the curve of a flight.</summary>
public struct Order : IComponent
{
    /// <summary>Who shall carry it out; none when it is done.</summary>
    public Entity owner;

    /// <summary>For somebody whose <see cref="LastOrder"/> it becomes.</summary>
    public static Entity Create<TWay, TCorner>(World world, Entity owner, in TWay way)
        where TWay : unmanaged, IComponent where TCorner : unmanaged, IBufferElement
    {
        Entity order = world.Create(world.Archetype(typeof(Order), typeof(TWay), typeof(TCorner)));
        world.Set(order, new Order { owner = owner });
        world.Set(order, way);
        return order;
    }
}

/// <summary>On whoever gets orders. Those before it go unheard.</summary>
public struct LastOrder : IComponent
{
    public Entity value;
}

/// <summary>Takes away orders that are done, that others have replaced, or whose owner is gone.</summary>
[InGroup<UnitGroupSystemGroup>]
public sealed partial class OrderSystem : GameSystem
{
    Query _orders = null!;

    protected override void OnCreate() => _orders = World.Query().All<Order>().Build();

    protected override void OnUpdate()
    {
        if (_orders.IsEmpty) return;
        CommandBuffer commands = World.System<BeginSimulation>().CreateBuffer();
        Dependency = _orders.Schedule(new CleanUp { entities = World.Entities, commands = commands });
    }

    struct CleanUp : IChunkJob
    {
        public EntityRows entities;
        public CommandBuffer commands;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Order> orders = chunk.Read<Order>();
            foreach (int i in chunk)
                if (!entities[orders[i].owner].TryGet(out LastOrder last) || last.value != chunk.Entities[i])
                    commands.Destroy(chunk.Entities[i]);
        }
    }
}
