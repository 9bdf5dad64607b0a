using Engine;
using Engine.Entities;

namespace Norq;

// What leaders are told.
public partial struct UnitGroup
{
    public static bool IsState(World world, Entity leader, State state) => world.TryGet(leader, out StateMachine machine) && machine.state == state;

    public static void HandleIdle(World world, Entity leader, Vector3 position) { }
    public static void HandleAttack(World world, Entity leader, Entity target) { }
    /// <param name="duration">Seconds.</param>
    public static void HandleMarch(World world, Entity leader, Vector3 source, Vector3 destination, float duration, bool navigate) { }
}
