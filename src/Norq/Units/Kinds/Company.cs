using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>What somebody who finds his foes on his own has to know of his group.</summary>
readonly ref struct Company
{
    public readonly EntityRow leader;
    public readonly ref readonly UnitGroup group;
    public readonly bool isMarching;

    Company(EntityRow leader, bool isMarching)
    {
        this.leader = leader;
        this.isMarching = isMarching;
        group = ref leader.Get<UnitGroup>();
    }

    /// <summary>False without a whole leader, and while the group's commands lead the member.</summary>
    public static bool TryFind(EntityRows entities, Entity member, ref Unit unit, out Company company)
    {
        company = default;
        EntityRow leader = entities[unit.leader];
        if (!leader.Has<LocalTransform>() || !leader.Has<UnitGroup>()
            || !leader.TryGet(out UnitGroup.March march) || !leader.TryGet(out Buffer<UnitGroup.Placement> placements)
            || !UnitGroup.FindSlot(placements, member, ref unit.slot) || placements[unit.slot].HasSequence) return false;
        company = new Company(leader, march.IsRunning);
        return true;
    }
}
