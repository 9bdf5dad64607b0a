using Engine;
using Engine.Entities;

namespace Norq;

// Operations for scripts.
public partial struct Unit
{
    /// <summary>Plays an animation. If it is invalid, makes the unit idle instead. Has no effect on dead units.</summary>
    public static void Play(Entity entity, UnitData.Animation animation, UnitData.AnimationMode mode = UnitData.AnimationMode.ONCE)
    {
        World world = Framework.DefaultWorld;
        ref StateMachine machine = ref world.Get<StateMachine>(entity);
        if (machine.state != State.DIE) machine.Animate(ref world.Get<Animator>(entity), animation, mode);
    }

    /// <summary>Ends the animation that the unit plays. Has no effect in states other than <see cref="State.ANIMATE"/>.</summary>
    public static void Stop(Entity entity)
    {
        ref StateMachine machine = ref Framework.DefaultWorld.Get<StateMachine>(entity);
        if (machine.state == State.ANIMATE) machine.Idle();
    }

    /// <summary>
    /// Makes the unit run to its leader during an animation. Must be called immediately after Play: Play cancels earlier sprints, and once
    /// the animation has begun, it is too late to start a sprint.
    /// </summary>
    public static void Sprint(Entity entity) => Framework.DefaultWorld.Get<StateMachine>(entity).HasAnimateSprint = true;

    /// <summary>
    /// Plays an animation's effects and sounds without the animation itself. If the unit has a target, the effects aim at it.
    /// </summary>
    public static void PlayEffect(Entity entity, UnitData.Animation animation)
    {
        World world = Framework.DefaultWorld;
        Unit unit = world.Get<Unit>(entity);
        LocalTransform pose = world.Get<LocalTransform>(entity);
        Entity target = world.Get<Attack>(entity).tar;
        using CommandBuffer commands = world.Commands();
        if (UnitEffectBlobReference.TryCreate(entity, unit.effect, animation, out UnitEffectBlobReference effects))
            effects.CreateAttackEffect(commands, pose, target != Entity.Null ? target : entity);
        AttackEventSystem.SoundEffects(commands, entity, pose.Position, unit.data, animation);
        commands.Playback();
    }

    public static void SetPositionAndRotation(Entity member, Vector3 position, Quaternion rotation)
    {
        World world = Framework.DefaultWorld;
        ref LocalTransform pose = ref world.Get<LocalTransform>(member);
        pose.Position = position;
        pose.Rotation = rotation;
        world.Get<LocalToWorld>(member).Value = pose.ToMatrix();
    }

    public static void SetAltitude(Entity entity, float offset) => Framework.DefaultWorld.Get<Altitude>(entity).offset = offset;
    public static void SetAltitudeEnalbled(Entity member, bool enabled) => Framework.DefaultWorld.SetEnabled<Altitude>(member, enabled);
    public static void SetPriority(Entity entity, byte value) => Framework.DefaultWorld.Get<Priority>(entity).value = value;
    public static bool HasTarget(Entity entity) => Framework.DefaultWorld.Has<Unit>(Framework.DefaultWorld.Get<Attack>(entity).tar);
    public static bool IsAlive(Entity entity) =>
        Framework.DefaultWorld.TryGet(entity, out StateMachine machine) && machine.state != State.DIE;
}
