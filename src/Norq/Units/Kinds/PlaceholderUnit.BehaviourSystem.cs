/*
 * Shows the state of placeholder units on their bound scene objects, then sends the units back to
 * their placement. Each update first copies pose and state changes to the objects, one unit at a
 * time, and only then schedules the Stay job. The order matters: Stay turns ATTACK into
 * ARRIVE_PLACEMENT, so an attack that wasn't shown before would be lost.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class PlaceholderUnit
{
    /// <summary>
    /// Updates placeholders: units that represent scene objects in fights. Animates a scene object when its unit attacks or dies.
    /// </summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        Query _units = null!, _bound = null!;

        protected override void OnCreate()
        {
            _units = World.Query().All<Behaviour, Unit.StateMachine>().Build();
            _bound = World.Query().All<PlaceholderBinder, Unit.StateMachine, LocalTransform>().Build();
        }

        protected override void OnUpdate()
        {
            foreach (Entity unit in _bound.OneByOne())
            {
                PlaceholderBinder binder = World.Get<PlaceholderBinder>(unit);
                // Bind only adds a binder that has an object, so null means that the object has
                // gone since. The unit itself stays.
                if (binder.value == null) World.Remove<PlaceholderBinder>(unit);
                else Show(binder, World.Get<LocalTransform>(unit), World.Get<Unit.StateMachine>(unit).state);
            }
            Dependency = _units.ScheduleParallel(new Stay());
        }

        static void Show(PlaceholderBinder binder, in LocalTransform pose, Unit.State state)
        {
            if (binder.translation) binder.value.transform.position = pose.Position;
            if (binder.rotation) binder.value.transform.rotation = pose.Rotation;
            // Only changes reach the object: the states ATTACK, ARRIVE_PLACEMENT, ATTACK call
            // Attack, Alive, Attack, but two updates in DIE call Death once.
            if (state == binder.state) return;
            binder.state = state;
            if (state == Unit.State.ATTACK) binder.value.Attack();
            else if (state == Unit.State.DIE) binder.value.Death();
            else binder.value.Alive();
        }

        struct Stay : IChunkJob
        {
            public readonly void Execute(in Chunk chunk)
            {
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                // Dead units stay dead, and units that are already arriving aren't restarted.
                foreach (int i in chunk)
                    if (machines[i].state is not (Unit.State.DIE or Unit.State.ARRIVE_PLACEMENT)) machines[i].ArrivePlacement(0);
            }
        }
    }
}
