using Engine;
using Engine.Entities;

namespace Norq;

// Orders to group leaders.
public partial struct UnitGroup
{
    public static bool IsState(World world, Entity leader, State state) =>
        world.TryGet(leader, out StateMachine machine) && machine.state == state;

    public static void HandleIdle(World world, Entity leader, Vector3 position)
    {
        CheckPosition(world, leader, position);
        Halt(world, leader, State.IDLE, Entity.Null);
    }

    public static void HandleAttack(World world, Entity leader, Entity target) => Halt(world, leader, State.ATTACK, target);

    /// <summary>Starts a path search. The march begins when the path is known.</summary>
    /// <param name="duration">Seconds that the march would take in a straight line.</param>
    /// <param name="navigate">Whether to search a path around obstacles instead of marching straight through.</param>
    public static void HandleMarch(World world, Entity leader, Vector3 source, Vector3 destination, float duration, bool navigate)
    {
        Vector2 from = source.xz(), to = destination.xz();
        NavPath way = navigate ? NavPath.Create(from, to, fallback: false, straighten: true) : NavPath.COMPLETE;
        Entity order = Order.Create<NavPath, NavPathCorner>(world, leader, way);
        if (!navigate) world.Buffer<NavPathCorner>(order).AddRange([from, to]);

        CheckPosition(world, leader, source);
        Halt(world, leader, State.MARCH, Entity.Null);
        world.Set(leader, new LastOrder { value = order });
        world.Set(leader, new March { source = source, destination = destination, duration = duration, status = NavStatus.PENDING });
    }

    /// <summary>Moves the leader. If it jumps, its members jump along.</summary>
    static void CheckPosition(World world, Entity leader, Vector3 position)
    {
        ref Vector3 place = ref world.Get<LocalTransform>(leader).Position;
        if ((position - place).xz().sqrMagnitude > 1) world.Set(leader, new UpdatePlacementImmediate { value = true });
        place = position;
    }

    static void Halt(World world, Entity leader, State state, Entity target)
    {
        world.Buffer<MarchPathCorner>(leader).Clear();
        world.Set(leader, default(March));
        world.Set(leader, new Attack { value = target });
        world.Set(leader, new StateMachine(state));
    }
}
