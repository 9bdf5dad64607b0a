/*
 * Schedules seven jobs in a fixed order in each update: death, altitude of the dying, idling,
 * knockback, attack, animation and arrival. OnCreate builds one query per job, and OnUpdate hands
 * each job the shared data that it needs. Setting a state on a StateMachine only marks it as
 * pending; a job such as UpdateAnimate later begins it and calls Enter.
 */
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Updates units according to their states.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class StateMachineSystem : GameSystem
    {
        Query _dying = null!, _sinking = null!, _idle = null!, _knockedBack = null!;
        Query _attacking = null!, _animated = null!, _arriving = null!;
        EndSimulation _end = null!;

        protected override void OnCreate()
        {
            _end = World.System<EndSimulation>();
            World.System<ThreadRandomSystem>();
            _dying = World.Query().All<StateMachine, LocalTransform, Unit, Fallback>().All<Animator, GPUAnimationColor>().Build();
            _sinking = World.Query().All<StateMachine, Altitude>().Build();
            _idle = World.Query().All<StateMachine>().Build();
            _knockedBack = World.Query().All<StateMachine, LocalTransform, Unit, Knockback>().Build();
            _attacking = World.Query().All<StateMachine, LocalTransform, Unit, Attack>().All<Animator, GPUAnimationAttachment>().Build();
            // Has to name each component that UpdateAnimate takes from its chunks. A unit without
            // an Attack, for example, isn't handled by that job at all.
            _animated = World.Query().All<StateMachine, LocalTransform, Unit, Attack>().All<Animator, Fallback>().Build();
            _arriving = World.Query().All<StateMachine, Unit>().Build();
        }

        protected override void OnUpdate()
        {
            EntityRows entities = World.Entities;
            CommandBuffer commands = _end.CreateBuffer();
            TerrainAltitude ground = World.HasSingleton<TerrainAltitude>() ? World.Singleton<TerrainAltitude>() : default;
            ThreadRandom randoms = World.Singleton<GlobalThreadRandom>().Value;
            // The jobs run one after the other, because all of them access the units' states.
            Dependency = _dying.ScheduleParallel(
                new UpdateDie { entities = entities, commands = commands, deltaTime = DeltaTime }, Dependency);
            Dependency = _sinking.ScheduleParallel(new UpdateDieAltitude { deltaTime = DeltaTime }, Dependency);
            Dependency = _idle.ScheduleParallel(new UpdateIdle(), Dependency);
            Dependency = _knockedBack.ScheduleParallel(
                new UpdateKnockback { entities = entities, commands = commands, ground = ground, deltaTime = DeltaTime }, Dependency);
            Dependency = _attacking.ScheduleParallel(new UpdateAttack { entities = entities, deltaTime = DeltaTime }, Dependency);
            // Runs after UpdateIdle, so a unit that becomes idle here isn't seen by that job until
            // the next update.
            Dependency = _animated.ScheduleParallel(new UpdateAnimate { entities = entities, commands = commands }, Dependency);
            Dependency = _arriving.ScheduleParallel(
                new UpdateArrive { entities = entities, randoms = randoms, deltaTime = DeltaTime }, Dependency);
        }

        /// <summary>Begins a state. The unit doesn't move until the state sets a movement.</summary>
        static void Enter(ref StateMachine machine)
        {
            // While this flag is set, SetState leaves prev alone. If an idling unit is told to
            // animate but dies before the animation begins, prev stays IDLE.
            machine.HasEnterTransition = false;
            // A state that moves the unit has to set its movement after Enter, or it is lost here.
            machine.Movement = Movement.NONE;
        }
    }
}
