using Engine;
using Engine.Entities;

namespace Norq;

// What the jobs of units ask when they strike.
public partial struct Unit
{
    /// <summary>Whom a unit aims at, and where that is. Skills and sprints go for the member nearest to the middle of the target's group.</summary>
    /// <returns>False when the target has no place.</returns>
    public static bool TryGetAttackInfo(in StateMachine machine, Attack attack, in Animator animator, Others others, out Entity target, out LocalTransform place)
    {
        target = attack.tar;
        Other aim = others[target];
        bool hasPlace = aim.TryGet(out place);
        bool isSkill = machine.HasAnimateSprint || UnitAnimationData.IsSkill(animator.animation) || UnitAnimationData.IsSkillPreCast(animator.animation);
        if (!isSkill || !aim.TryGet(out Unit unit) || !others[unit.leader].TryGet(out Buffer<UnitGroup.Placement> placements)) return hasPlace;

        Vector3 sum = default;
        int count = 0;
        foreach (ref UnitGroup.Placement placement in placements)
        {
            if (!placement.IsAttackable || !others[placement.member].TryGet(out LocalTransform member)) continue;
            sum += member.Position;
            count++;
        }
        float nearest = float.PositiveInfinity;
        foreach (ref UnitGroup.Placement placement in placements)
        {
            if (!placement.IsAttackable || !others[placement.member].TryGet(out LocalTransform member)) continue;
            float distance = (member.Position - sum / count).sqrMagnitude;
            if (!(distance < nearest)) continue;
            (nearest, target, place) = (distance, placement.member, member);
        }
        return hasPlace;
    }
}
