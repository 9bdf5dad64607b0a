using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Shots whose parts fly by themselves: they are shown once there is a picture, hit when the first part arrives, and fade.
/// </summary>
/// <typeparam name="T">What only those of one kind of attack have.</typeparam>
/// <param name="hitName">For what is seen of their hits.</param>
sealed class FlyingShots<T>(World world, string hitName) where T : IComponent
{
    readonly Query _unfired = world.Query().All<T>().Disabled<AttackShot.Fired>().Absent<EffectDelay>().Build();
    readonly Query _arriving = world.Query().All<T, AttackShot.Landed, AttackShot.Pending>().Build();
    readonly Query _landed = world.Query().All<T, AttackShot.Landed, UnitEffectAtkBlobReference>().Build();

    public void Fire()
    {
        foreach (Entity shot in _unfired.OneByOne())
        {
            if (!EffectSystem.TryGetInstanceSceneObject(world, shot, out SceneObject? picture)) continue;
            world.Get<AttackShot.Fired>(shot).time = 0;
            world.SetEnabled<AttackShot.Fired>(shot, true);
            picture.GetComponent<TrajectoryView>()?.Fire();
        }
    }

    public void Arrive(CommandBuffer commands)
    {
        foreach (Entity shot in _arriving.OneByOne())
        {
            if (!EffectSystem.TryGetInstanceSceneObject(world, shot, out SceneObject? picture)) continue;
            if (AttackShot.Hit(commands, world, shot, lifetime: true, out Entity fx)) commands.SetName(fx, hitName);
            picture.GetComponent<TrajectoryView>()?.Arrived();
        }
    }

    /// <summary>Whoever nobody saw land hits at his end. That comes at once when he who sent the shot is gone.</summary>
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
                AttackShot.HitUnseen(commands, world, chunk.Entities[i]);
                commands.Destroy(chunk.Entities[i]);
            }
        }
    }
}
