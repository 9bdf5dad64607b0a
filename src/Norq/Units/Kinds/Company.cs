using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>What somebody who finds his foes on his own has to know of his group.</summary>
readonly ref struct Company
{
    public readonly EntityRow leader;
    public readonly ref readonly UnitGroup group;
    /// <summary>Where its leader is: x and z.</summary>
    public readonly Vector2 place;
    public readonly bool isMarching;

    Company(EntityRow leader, Vector2 place, bool isMarching)
    {
        this.leader = leader;
        this.place = place;
        this.isMarching = isMarching;
        group = ref leader.Get<UnitGroup>();
    }

    /// <summary>False without a whole leader, and while the group's commands lead the member.</summary>
    public static bool TryFind(EntityRows entities, Entity member, ref Unit unit, out Company company)
    {
        company = default;
        EntityRow leader = entities[unit.leader];
        if (!leader.TryGet(out LocalTransform pose) || !leader.Has<UnitGroup>()
            || !leader.TryGet(out UnitGroup.March march) || !leader.TryGet(out Buffer<UnitGroup.Placement> placements)
            || !UnitGroup.FindSlot(placements, member, ref unit.slot) || placements[unit.slot].HasSequence) return false;
        company = new Company(leader, pose.Position.xz(), march.IsRunning);
        return true;
    }
}
