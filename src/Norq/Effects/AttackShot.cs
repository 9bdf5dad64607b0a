using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>What all kinds of shots have in common: the muzzle effect, the shot itself, and its hit.</summary>
static class AttackShot
{
    /// <summary>Enabled until the shot has hit or missed.</summary>
    public struct Pending : IComponent, IEnableable;

    // Components of shots that consist of projectiles or missiles, each of which flies on its own, see FlyingShots.

    /// <summary>Disabled until the shot is visible in flight.</summary>
    public struct Fired : IComponent, IEnableable
    {
        /// <summary>Flight time in seconds, reset to 0 when the shot becomes visible. Only counted for homing missiles.</summary>
        public float time;
    }

    /// <summary>Disabled until the first projectile or missile of the shot has arrived, or until none can arrive any more.</summary>
    public struct Landed : IComponent, IEnableable
    {
        /// <summary>Seconds since the shot landed.</summary>
        public float time;
    }

    /// <summary>The components that every shot has. Each kind of attack adds its own.</summary>
    public static readonly EntityKind Kind = UnitEffectHitPositionSystem.With(UnitEffectSystem.Kind)
        .With(typeof(Pending), typeof(UnitEffectAtkBlobReference));

    public static readonly EntityKind FlyingKind = Kind.WithDisabled(typeof(Fired), typeof(Landed));

    static readonly EntityKind s_lastingSource = UnitEffectSystem.Kind
        .With(typeof(EffectSystem.EffectBinderState), typeof(UnitEffectCorrectSystem.UnitAtkSourceEffect));
    static readonly EntityKind s_source = s_lastingSource.With(typeof(EffectSystem.EffectDestroyAfter));

    /// <param name="isLasting">
    /// Whether the effect remains until it is removed. Otherwise it ends automatically, and a unit can have several at the same time.
    /// </param>
    public static void CreateSource(CommandBuffer commands, Entity emitter, in UnitEffectAtkBlobReference blob, in LocalTransform transform,
        string name, bool isLasting = false)
    {
        UnitEffectTemplateBlob source = blob.GetUnitAtkEffectBlob().source;
        if (source.template == Entity.Null) return;
        Entity fx = UnitEffectSystem.Create(commands, emitter, source, transform, isLasting ? s_lastingSource : s_source);
        commands.SetName(fx, name);
        if (!isLasting) EffectSystem.WithLifeTime(commands, fx, source.duration);
        int count = isLasting ? 1 : Unit.EFFECT_SAME_ATTACK_MULTI_COUNT;
        EffectSystem.WithContainerMulti(commands, fx, emitter, Unit.EFFECT_ATTACK_SOURCE + blob.index, count);
        UnitEffectCorrectSystem.WithAtkSourceCorrection(commands, fx);
    }

    /// <summary>Creates the entity of a shot. Returns false if the shot has no trajectory; it then never hits.</summary>
    /// <param name="kind">The components of the shot's entity. They must include those of <see cref="Kind"/>.</param>
    /// <param name="partKind">
    /// The components of the entities of the shot's parts. They must include those of <see cref="UnitEffectSystem.NodeKind"/>, which is the
    /// default.
    /// </param>
    /// <param name="facesTarget">Whether the parts are rotated towards the landing point.</param>
    public static bool TryCreate(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        in LocalTransform transform, EntityKind kind, string name, out Entity fx, bool facesTarget = false, EntityKind? partKind = null)
    {
        fx = Entity.Null;
        UnitEffectTemplateBlob trajectory = blob.GetUnitAtkEffectBlob().trajectory;
        if (trajectory.template == Entity.Null) return false;
        fx = UnitEffectSystem.Create(commands, emitter, trajectory, transform, kind, partKind);
        commands.SetName(fx, name);
        commands.Set(fx, blob);
        UnitEffectHitPositionSystem.WithHitPosition(commands, fx, aim, facesTarget);
        return true;
    }

    /// <summary>
    /// Gets the shot's current landing point, which can change when the target moves. Returns false if the shot no longer exists.
    /// </summary>
    public static bool TryGetDestination(EntityRows entities, Entity shot, out Vector3 destination, out Vector3 source)
    {
        EntityRow fx = entities[shot];
        destination = source = default;
        if (!fx.TryGet(out UnitEffectAtkBlobReference attack)) return false;
        ref UnitEffectHitInfo hit = ref fx.Get<UnitEffectHitInfo>();
        destination = attack.GetDestination(hit, fx.Get<UnitEffectHitPointBuffer>());
        source = hit.source;
        return true;
    }

    /// <summary>Records the shot's hit at its landing point, at most once. Returns false if no effect was created.</summary>
    /// <param name="lifetime">Whether the hit effect ends automatically.</param>
    public static bool Hit(CommandBuffer commands, World world, Entity shot, bool lifetime, out Entity fx)
    {
        fx = Entity.Null;
        EntityRow own = world.Entities[shot];
        if (!own.IsEnabled<Pending>()) return false;
        own.SetEnabled<Pending>(false);
        return own.Get<UnitEffectAtkBlobReference>().TryCreateHitEffect(commands, world.Everything,
            own.Get<UnitEffectHitInfo>(), own.Get<UnitEffectHitPointBuffer>(), own.Get<LocalTransform>().Scale, lifetime, out fx);
    }

    /// <summary>Records the hit of a shot that ends before its landing was shown. Creates no hit effect.</summary>
    public static void HitWithoutEffect(CommandBuffer commands, World world, Entity shot)
    {
        EntityRow own = world.Entities[shot];
        if (!own.IsEnabled<Pending>()) return;
        own.SetEnabled<Pending>(false);
        UnitEffectAtkBlobReference attack = own.Get<UnitEffectAtkBlobReference>();
        if (!attack.Validate(world.Everything)) return;
        Entity aim = own.Get<UnitEffectHitPositionSystem.GetUnitEffectHitPoint>().tar;
        Vector3 position = world.TryGet(aim, out LocalTransform target) ? target.Position : own.Get<LocalTransform>().Position;
        if (own.IsEnabled<UnitEffectHitInfo>()) TryGetDestination(world.Entities, shot, out position, out _);
        AttackEventSystem.Hit(commands, attack.emitter, aim, position, attack.animation, value: 0, sputtering: false);
    }
}
