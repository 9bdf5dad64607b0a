using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>What all kinds of attack send out: what is seen where the shot leaves, and the shot with its places to land.</summary>
static class AttackShot
{
    /// <summary>On until the shot has hit.</summary>
    public struct Pending : IComponent, IEnableable;

    // Of shots whose parts fly by themselves, see FlyingShots.

    /// <summary>Off until the shot is seen flying.</summary>
    public struct Fired : IComponent, IEnableable
    {
        /// <summary>Seconds since then, for whoever counts them.</summary>
        public float time;
    }

    /// <summary>Off until the first part has arrived, or none will.</summary>
    public struct Landed : IComponent, IEnableable
    {
        /// <summary>Seconds since then.</summary>
        public float time;
    }

    /// <summary>What every shot has; each kind of attack adds its own.</summary>
    public static readonly EntityKind Kind = UnitEffectHitPositionSystem.With(UnitEffectSystem.Kind)
        .With(typeof(Pending), typeof(UnitEffectAtkBlobReference));

    public static readonly EntityKind FlyingKind = Kind.WithOff(typeof(Fired), typeof(Landed));

    static readonly EntityKind s_lastingSource = UnitEffectSystem.Kind
        .With(typeof(EffectSystem.EffectBinderState), typeof(UnitEffectCorrectSystem.UnitAtkSourceEffect));
    static readonly EntityKind s_source = s_lastingSource.With(typeof(EffectSystem.EffectDestroyAfter));

    /// <param name="isLasting">Until somebody ends it. Otherwise it ends by itself, and a few may be there at once.</param>
    public static void CreateSource(CommandBuffer commands, Entity emitter, in UnitEffectAtkBlobReference blob, in LocalTransform place,
        string name, bool isLasting = false)
    {
        UnitEffectTemplateBlob source = blob.GetUnitAtkEffectBlob().source;
        if (source.template == Entity.Null) return;
        Entity fx = UnitEffectSystem.Create(commands, emitter, source, place, isLasting ? s_lastingSource : s_source);
        commands.SetName(fx, name);
        if (!isLasting) EffectSystem.WithLifeTime(commands, fx, source.duration);
        int count = isLasting ? 1 : Unit.EFFECT_SAME_ATTACK_MULTI_COUNT;
        EffectSystem.WithContainerMulti(commands, fx, emitter, Unit.EFFECT_ATTACK_SOURCE + blob.index, count);
        UnitEffectCorrectSystem.WithAtkSourceCorrection(commands, fx);
    }

    /// <summary>False when nothing flies: then nobody is hit either.</summary>
    /// <param name="kind">What the kind of attack makes of <see cref="Kind"/>.</param>
    /// <param name="partKind">And of <see cref="UnitEffectSystem.NodeKind"/>, when its parts fly by themselves.</param>
    /// <param name="facesTarget">Its parts turn to where it lands.</param>
    public static bool TryCreate(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        in LocalTransform place, EntityKind kind, string name, out Entity fx, bool facesTarget = false, EntityKind? partKind = null)
    {
        fx = Entity.Null;
        UnitEffectTemplateBlob trajectory = blob.GetUnitAtkEffectBlob().trajectory;
        if (trajectory.template == Entity.Null) return false;
        fx = UnitEffectSystem.Create(commands, emitter, trajectory, place, kind, partKind);
        commands.SetName(fx, name);
        commands.Set(fx, blob);
        UnitEffectHitPositionSystem.WithHitPosition(commands, fx, aim, facesTarget);
        return true;
    }

    /// <summary>Where a shot lands as things are now. False when there is no shot any more.</summary>
    public static bool TryGetDestination(EntityRows entities, Entity shot, out Vector3 destination, out Vector3 source)
    {
        EntityRow fx = entities[shot];
        destination = source = default;
        if (!fx.TryGet(out UnitEffectAtkBlobReference attack)) return false;
        ref UnitEffectHitInfo hit = ref fx.Get<UnitEffectHitInfo>();
        (destination, source) = (attack.GetDestination(hit, fx.Get<UnitEffectHitPointBuffer>()), hit.source);
        return true;
    }

    /// <summary>Whoever it is for is hit where he is now, once. False when there is nothing to see.</summary>
    /// <param name="lifetime">What is seen of it ends by itself.</param>
    public static bool Hit(CommandBuffer commands, World world, Entity shot, bool lifetime, out Entity fx)
    {
        fx = Entity.Null;
        EntityRow own = world.Entities[shot];
        if (!own.IsEnabled<Pending>()) return false;
        own.SetEnabled<Pending>(false);
        return own.Get<UnitEffectAtkBlobReference>().TryCreateHitEffect(commands, world.Everything,
            own.Get<UnitEffectHitInfo>(), own.Get<UnitEffectHitPointBuffer>(), own.Get<LocalTransform>().Scale, lifetime, out fx);
    }

    /// <summary>A shot that ends before anybody could see it land hits all the same.</summary>
    public static void HitUnseen(CommandBuffer commands, World world, Entity shot)
    {
        EntityRow own = world.Entities[shot];
        if (!own.IsEnabled<Pending>()) return;
        own.SetEnabled<Pending>(false);
        UnitEffectAtkBlobReference attack = own.Get<UnitEffectAtkBlobReference>();
        if (!attack.Validate(world.Everything)) return;
        Entity aim = own.Get<UnitEffectHitPositionSystem.GetUnitEffectHitPoint>().tar;
        Vector3 place = world.TryGet(aim, out LocalTransform target) ? target.Position : own.Get<LocalTransform>().Position;
        if (own.IsEnabled<UnitEffectHitInfo>()) TryGetDestination(world.Entities, shot, out place, out _);
        AttackEventSystem.Hit(commands, attack.emitter, aim, place, attack.animation, value: 0, sputtering: false);
    }
}
