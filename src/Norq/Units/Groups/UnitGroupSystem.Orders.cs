using Engine;
using Engine.Entities;

namespace Norq;

// What groups do when they are told.
public sealed partial class UnitGroupSystem
{
    public void Attack(Entity leader, Entity target) { }
    public void Idle(Entity leader, Vector3? position = null) { }

    /// <param name="duration">Seconds.</param>
    public void March(Entity leader, float duration, Vector3 destination, bool navigate) { }
    /// <summary>Gathers first and goes as fast as the slowest. False when nobody can go.</summary>
    public bool March(Entity leader, Vector3 destination) => false;

    /// <summary>The template shows on every member.</summary>
    public void AttachEffect(Entity leader, SceneObject template, int id) { }
    public void RemoveEffect(Entity leader, int id) { }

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
