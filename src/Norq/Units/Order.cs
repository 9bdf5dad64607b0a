using System;
using Engine.Entities;

namespace Norq;

/// <summary>An order that makes a unit or group walk or fly along a path. The path is stored on the order's entity.</summary>
public struct Order : IComponent
{
    /// <summary>The entity that carries out the order; the null entity once the order is no longer needed.</summary>
    public Entity owner;

    /// <summary>Creates an order. The caller has to set it as the owner's <see cref="LastOrder"/>, or it is removed again.</summary>
    public static Entity Create<TPath, TPathCorner>(World world, Entity owner, in TPath path)
        where TPath : unmanaged, IComponent where TPathCorner : unmanaged, IBufferElement
    {
        Entity order = world.Create(world.Archetype(typeof(Order), typeof(TPath), typeof(TPathCorner)));
        world.Set(order, new Order { owner = owner });
        world.Set(order, path);
        return order;
    }
}

/// <summary>The latest order of a unit or group. Each new order replaces the previous one.</summary>
public struct LastOrder : IComponent
{
    public Entity value;
}

/// <summary>Destroys orders that are no longer needed, were replaced by a later one, or have lost their owner.</summary>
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
