using Engine;
using Engine.Entities;

namespace Norq;

// Orders that scripts give to groups.
public sealed partial class UnitGroupSystem
{
    public void Attack(Entity leader, Entity target)
    {
        if (TryGetGroup(leader, out _) && _states.ContainsKey(target)) UnitGroup.HandleAttack(World, leader, target);
    }

    /// <param name="position">Position to which the group is moved immediately; null for its current position.</param>
    public void Idle(Entity leader, Vector3? position = null)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        if (position is Vector3 target)
        {
            if (!float.IsFinite(target.sqrMagnitude)) return;
            if (World.HasSingleton<TerrainAltitude>()) target.y = World.Singleton<TerrainAltitude>().SampleAltitude(target.xz());
            _states[leader].destination = target;
        }
        else target = group.Get<LocalTransform>().Position;
        UnitGroup.HandleIdle(World, leader, target);
    }

    /// <param name="duration">Seconds that the march would take in a straight line.</param>
    public void March(Entity leader, float duration, Vector3 destination, bool navigate)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        Vector3 source = group.Get<LocalTransform>().Position;
        if (!(duration > float.Epsilon && IsValidDistance((destination - source).sqrMagnitude))) return;
        ResetPathState(leader);
        UnitGroup.HandleMarch(World, leader, source, destination, duration, navigate);
    }

    /// <summary>
    /// Orders the group to march to the destination at the speed of its slowest member. Returns false if the group can't march, for example
    /// because no member can walk.
    /// </summary>
    public bool March(Entity leader, Vector3 destination)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return false;
        ResetPathState(leader);
        float speed = float.MaxValue;
        int walkers = 0, placed = 0;
        Vector2 sum = default;
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
        {
            if (!slot.IsAliveCommonDynamicUnit) continue;
            EntityRow member = World.Entities[slot.member];
            if (member.TryGet(out SteeringAgent agent))
            {
                if (agent.normalSpeed < speed) speed = agent.normalSpeed;
                walkers++;
            }
            // Members exactly at the origin count as not placed yet.
            if (!member.TryGet(out LocalTransform pose) || pose.Position.sqrMagnitude == 0) continue;
            sum += pose.Position.xz();
            placed++;
        }
        if (walkers == 0 || !(speed > float.Epsilon)) return false;
        ref Vector3 source = ref group.Get<LocalTransform>().Position;
        // If the members are about to jump to their slots, their old positions don't matter.
        if (placed > 0 && !group.Get<UnitGroup.UpdatePlacementImmediate>().value)
            source = new Vector3(sum.x / placed, source.y, sum.y / placed);
        float distance = (destination - source).magnitude;
        if (!IsValidDistance(distance)) return false;
        UnitGroup.HandleMarch(World, leader, source, destination, distance / speed, navigate: true);
        return true;
    }

    /// <summary>Returns false for marches to the current position or to infinity.</summary>
    static bool IsValidDistance(float length) => length > float.Epsilon && float.IsFinite(length);

    void ResetPathState(Entity leader)
    {
        _states[leader].nav = NavStatus.PENDING;
        _states[leader].version = LastUpdateVersion;
    }

    /// <summary>
    /// Plays the effect once for each member, and replaces the member's earlier effect with the same id. For effects that move with the
    /// members, see <see cref="BuffEffectSystem.TryCreate"/>.
    /// </summary>
    public void AttachEffect(Entity leader, SceneObject? template, int id)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        LocalTransform pose = group.Get<LocalTransform>();
        Entity effect = TemplateEntitySystem.GetEntity(World, template);
        using CommandBuffer commands = World.Commands();
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
        {
            // Some destroyed members still exist because of their cleanup components, but have no transform any more.
            if (!World.TryGet(slot.member, out LocalTransform member)) continue;
            bool isNear = (member.Position - pose.Position).sqrMagnitude < 1;
            Vector3 effectPosition = isNear ? member.Position : pose.Position + pose.Rotation * slot.relative;
            EffectSystem.WithContainer(
                commands, EffectSystem.Play(commands, effect, effectPosition, Quaternion.identity, 1), slot.member, id);
        }
        commands.Playback();
    }

    public void RemoveEffect(Entity leader, int id)
    {
        using CommandBuffer commands = World.Commands();
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader)) EffectSystem.RemoveFromContainer(commands, slot.member, id);
        commands.Playback();
    }

    public void SequenceClear(Entity leader)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceClear(World, leader);
    }

    public void SequenceFade(Entity leader, float from, float to, float duration)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceFade(World, leader, from, to, duration);
    }

    public void SequenceDissolveFade(Entity leader, float from, float to, float duration)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceDissolveFade(World, leader, from, to, duration);
    }

    /// <summary>Fades only alpha, because the hit tint overwrites the rest. To set the team colour, use <see cref="SetColor"/>.</summary>
    public void SequenceColorFade(Entity leader, Color from, Color to, float duration)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceColorFade(World, leader, from, to, duration);
    }

    public void SequencePlayEffect(Entity leader, SceneObject? template, float lifetime)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequencePlayEffect(World, leader, template, lifetime);
    }

    public void SequenceWaitSeconds(Entity leader, float duration)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceWaitSeconds(World, leader, duration);
    }

    /// <param name="group">Unused.</param>
    public void SequenceRandomize(Entity leader, float min, float max, int group = 1)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceRandomizeWaitSeconds(World, leader, min, max);
    }

    public void SequenceAnimation(Entity leader, UnitData.Animation animation)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceAnimation(World, leader, animation);
    }
}
