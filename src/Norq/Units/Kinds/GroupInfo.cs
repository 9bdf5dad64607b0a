using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>What a unit that chooses its own targets needs to know about its group.</summary>
readonly ref struct GroupInfo
{
    public readonly EntityRow leader;
    public readonly ref readonly UnitGroup group;
    /// <summary>The leader's position: x and z.</summary>
    public readonly Vector2 position;
    public readonly bool isMarching;

    GroupInfo(EntityRow leader, Vector2 position, bool isMarching)
    {
        this.leader = leader;
        this.position = position;
        this.isMarching = isMarching;
        group = ref leader.Get<UnitGroup>();
    }

    /// <summary>
    /// Finds the unit's group. Returns false if the unit has no slot in a group, or while it carries out a command sequence.
    /// </summary>
    public static bool TryFind(EntityRows entities, Entity member, ref Unit unit, out GroupInfo info)
    {
        info = default;
        EntityRow leader = entities[unit.leader];
        if (!leader.TryGet(out LocalTransform pose) || !leader.Has<UnitGroup>()
            || !leader.TryGet(out UnitGroup.March march) || !leader.TryGet(out Buffer<UnitGroup.Placement> placements)
            || !UnitGroup.FindSlot(placements, member, ref unit.slot) || placements[unit.slot].HasSequence) return false;
        info = new GroupInfo(leader, pose.Position.xz(), march.IsRunning);
        return true;
    }
}
