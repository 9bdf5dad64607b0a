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
        EnterState(world, leader, State.IDLE, Entity.Null);
    }

    public static void HandleAttack(World world, Entity leader, Entity target) => EnterState(world, leader, State.ATTACK, target);

    /// <summary>Orders a march, which begins when its path is known.</summary>
    /// <param name="duration">Seconds that the march would take in a straight line.</param>
    /// <param name="navigate">Whether to search a path around obstacles instead of marching straight through.</param>
    public static void HandleMarch(World world, Entity leader, Vector3 source, Vector3 destination, float duration, bool navigate)
    {
        Vector2 from = source.xz(), to = destination.xz();
        NavPath path = navigate ? NavPath.Create(from, to, fallback: false, straighten: true) : NavPath.COMPLETE;
        Entity order = Order.Create<NavPath, NavPathCorner>(world, leader, path);
        if (!navigate) world.Buffer<NavPathCorner>(order).AddRange([from, to]);

        CheckPosition(world, leader, source);
        EnterState(world, leader, State.MARCH, Entity.Null);
        world.Set(leader, new LastOrder { value = order });
        world.Set(leader, new March { source = source, destination = destination, duration = duration, status = NavStatus.PENDING });
    }

    /// <summary>Moves the leader. If it moves horizontally by more than 1 world unit, its members jump to their slots.</summary>
    static void CheckPosition(World world, Entity leader, Vector3 position)
    {
        ref Vector3 leaderPosition = ref world.Get<LocalTransform>(leader).Position;
        if ((position - leaderPosition).xz().sqrMagnitude > 1) world.Set(leader, new UpdatePlacementImmediate { value = true });
        leaderPosition = position;
    }

    static void EnterState(World world, Entity leader, State state, Entity target)
    {
        world.Buffer<MarchPathCorner>(leader).Clear();
        world.Set(leader, default(March));
        world.Set(leader, new Attack { value = target });
        world.Set(leader, new StateMachine(state));
    }
}
