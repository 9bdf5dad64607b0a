using Engine;
using Engine.Entities;

namespace Norq;

// What leaders are told.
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

    /// <summary>The way is looked for first; the march begins when it is known.</summary>
    /// <param name="duration">Seconds that the straight way would take.</param>
    /// <param name="navigate">Round what is in the way, else straight through.</param>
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

    /// <summary>
    /// Moves the leader. When he jumps his members jump with him, and a small step takes along who stands there:
    /// in a paused game all, unless it ends their march.
    /// </summary>
    static void CheckPosition(World world, Entity leader, Vector3 position)
    {
        ref Vector3 place = ref world.Get<LocalTransform>(leader).Position;
        Vector2 step = position.xz() - place.xz();
        if (step.sqrMagnitude > 1) world.Set(leader, new UpdatePlacementImmediate { value = true });
        else if (step != Vector2.zero)
        {
            // Scripts may have the place from where the group is shown: in the middle of its men, who have less to go then.
            UnitGroupSystem groups = world.System<UnitGroupSystem>();
            Vector2 shown = position.xz() - groups.GetTranslation(leader).xz();
            if (shown == Vector2.zero && IsState(world, leader, State.IDLE)) return; // it stands there already
            if (shown.sqrMagnitude < step.sqrMagnitude) step = shown;
            bool takesAll = world.DeltaTime == 0 && !world.Get<March>(leader).IsRunning;
            groups.ShowStep(leader, step * TakeAlong(world.Entities, leader, step, takesAll));
        }
        place = position;
    }

    /// <summary>Else a group that is dragged, or carried by a ship, would leave them behind step by step.</summary>
    /// <returns>The share of them that goes.</returns>
    static float TakeAlong(EntityRows entities, Entity leader, Vector2 step, bool takesAll)
    {
        if (!entities[leader].TryGet(out Buffer<Placement> placements)) return 1;
        int count = 0, taken = 0;
        foreach (ref Placement slot in placements)
        {
            EntityRow member = entities[slot.member];
            if (!slot.IsAliveCommonDynamicUnit || !member.TryGet(out Unit.StateMachine machine)) continue;
            count++;
            bool stands = machine.state == Unit.State.IDLE || machine.state == Unit.State.ANIMATE && !machine.HasAnimateSprint;
            if (!takesAll && !stands) continue;
            taken++;
            member.Get<LocalTransform>().Position += new Vector3(step.x, 0, step.y);
        }
        return count > 0 ? (float)taken / count : 1;
    }

    static void Halt(World world, Entity leader, State state, Entity target)
    {
        world.Buffer<MarchPathCorner>(leader).Clear();
        world.Set(leader, default(March));
        world.Set(leader, new Attack { value = target });
        world.Set(leader, new StateMachine(state));
    }
}
