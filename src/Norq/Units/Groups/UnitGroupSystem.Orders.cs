using Engine;
using Engine.Entities;

namespace Norq;

// What groups do when they are told.
public sealed partial class UnitGroupSystem
{
    public void Attack(Entity leader, Entity target)
    {
        if (TryGetGroup(leader, out _) && _states.ContainsKey(target)) UnitGroup.HandleAttack(World, leader, target);
    }

    /// <param name="position">Where it goes at once; without one it stays where its leader is.</param>
    public void Idle(Entity leader, Vector3? position = null)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        if (position is Vector3 place)
        {
            if (!float.IsFinite(place.sqrMagnitude)) return;
            if (World.HasSingleton<TerrainAltitude>()) place.y = World.Singleton<TerrainAltitude>().SampleAltitude(place.xz());
            _states[leader].destination = place;
        }
        else place = group.Get<LocalTransform>().Position;
        UnitGroup.HandleIdle(World, leader, place);
    }

    /// <param name="duration">Seconds that the straight way would take.</param>
    public void March(Entity leader, float duration, Vector3 destination, bool navigate)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        Vector3 source = group.Get<LocalTransform>().Position;
        if (!(duration > float.Epsilon && IsAWay((destination - source).sqrMagnitude))) return;
        ExpectWay(leader);
        UnitGroup.HandleMarch(World, leader, source, destination, duration, navigate);
    }

    /// <summary>Gathers first and goes as fast as the slowest. False when nobody can go.</summary>
    public bool March(Entity leader, Vector3 destination)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return false;
        ExpectWay(leader);
        float speed = float.MaxValue;
        int walkers = 0, placed = 0;
        Vector2 sum = default;
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
        {
            if (!slot.IsAliveCommonDynamicUnit) continue;
            EntityRow member = World.Entities[slot.member];
            if (member.TryGet(out SteeringAgent agent))
            {
                if (agent.pace < speed) speed = agent.pace;
                walkers++;
            }
            // Who stands exactly at the origin was never placed.
            if (!member.TryGet(out LocalTransform pose) || pose.Position.sqrMagnitude == 0) continue;
            sum += pose.Position.xz();
            placed++;
        }
        if (walkers == 0 || !(speed > float.Epsilon)) return false;
        ref Vector3 source = ref group.Get<LocalTransform>().Position;
        // Who is about to jump to his leader isn't fetched from where he was.
        if (placed > 0 && !group.Get<UnitGroup.UpdatePlacementImmediate>().value)
            source = new Vector3(sum.x / placed, source.y, sum.y / placed);
        float distance = (destination - source).magnitude;
        if (!IsAWay(distance)) return false;
        UnitGroup.HandleMarch(World, leader, source, destination, distance / speed, navigate: true);
        return true;
    }

    /// <summary>Nobody marches to where he is, nor to the end of the world.</summary>
    static bool IsAWay(float length) => length > float.Epsilon && float.IsFinite(length);

    void ExpectWay(Entity leader) => (_states[leader].nav, _states[leader].version) = (NavStatus.PENDING, LastUpdateVersion);

    /// <summary>
    /// The template shows on every member, in place of what it had under this id, and stays there when they march.
    /// What goes along with them is a buff: see <see cref="BuffEffectSystem.TryCreate"/>.
    /// </summary>
    public void AttachEffect(Entity leader, SceneObject? template, int id)
    {
        if (!TryGetGroup(leader, out EntityRow group)) return;
        LocalTransform pose = group.Get<LocalTransform>();
        Entity effect = TemplateEntitySystem.GetEntity(World, template);
        using CommandBuffer commands = World.Commands();
        foreach (ref UnitGroup.Placement slot in PlacementsOf(leader))
        {
            // Also the dead who linger have no place any more.
            if (!World.TryGet(slot.member, out LocalTransform member)) continue;
            bool isNear = (member.Position - pose.Position).sqrMagnitude < 1;
            Vector3 place = isNear ? member.Position : pose.Position + pose.Rotation * slot.relative;
            EffectSystem.WithContainer(commands, EffectSystem.Play(commands, effect, place, Quaternion.identity, 1), slot.member, id);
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

    /// <summary>Only alpha is seen: the rest shows who is hit. <see cref="SetColor"/> gives them another colour.</summary>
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

    /// <param name="group">Not read.</param>
    public void SequenceRandomize(Entity leader, float min, float max, int group = 1)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceRandomizeWaitSeconds(World, leader, min, max);
    }

    public void SequenceAnimation(Entity leader, UnitData.Animation animation)
    {
        if (_states.ContainsKey(leader)) UnitGroup.SequenceAnimation(World, leader, animation);
    }
}
