using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Updates shots whose parts fly on their own, such as missiles: shows them, records their hits, and destroys them after they have faded.
/// </summary>
/// <typeparam name="T">The component that marks the shots of one kind of attack.</typeparam>
/// <param name="hitName">Name for the entities of hit effects.</param>
sealed class FlyingShots<T>(World world, string hitName) where T : IComponent
{
    readonly Query _unfired = world.Query().All<T>().Disabled<AttackShot.Fired>().Absent<EffectDelay>().Build();
    readonly Query _arriving = world.Query().All<T, AttackShot.Landed, AttackShot.Pending>().Build();
    readonly Query _landed = world.Query().All<T, AttackShot.Landed, UnitEffectAtkBlobReference>().Build();

    public void Fire()
    {
        foreach (Entity shot in _unfired.OneByOne())
        {
            if (!EffectSystem.TryGetInstanceSceneObject(world, shot, out SceneObject? instance)) continue;
            world.Get<AttackShot.Fired>(shot).time = 0;
            world.SetEnabled<AttackShot.Fired>(shot, true);
            instance.GetComponent<TrajectoryView>()?.Fire();
        }
    }

    public void Arrive(CommandBuffer commands)
    {
        foreach (Entity shot in _arriving.OneByOne())
        {
            if (!EffectSystem.TryGetInstanceSceneObject(world, shot, out SceneObject? instance)) continue;
            if (AttackShot.Hit(commands, world, shot, lifetime: true, out Entity fx)) commands.SetName(fx, hitName);
            instance.GetComponent<TrajectoryView>()?.Arrived();
        }
    }

    /// <summary>Destroys landed shots after their fade time, or as soon as their attacker no longer exists.</summary>
    public void Fade(CommandBuffer commands, float deltaTime)
    {
        foreach (Chunk chunk in _landed)
        {
            Span<AttackShot.Landed> ages = chunk.Write<AttackShot.Landed>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                ages[i].time += deltaTime;
                if (attacks[i].Validate(world.Everything) && ages[i].time < attacks[i].GetUnitAtkEffectBlob().trajectoryFadeTime) continue;
                AttackShot.HitWithoutEffect(commands, world, chunk.Entities[i]);
                commands.Destroy(chunk.Entities[i]);
            }
        }
    }
}
