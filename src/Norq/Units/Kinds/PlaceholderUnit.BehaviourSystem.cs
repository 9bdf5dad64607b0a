using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class PlaceholderUnit
{
    /// <summary>Placeholders stay in their slots, and the objects that they stand for show what becomes of them.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        Query _units = null!, _bound = null!;
        /// <summary>Those whose object is gone.</summary>
        readonly List<Entity> _lost = [];

        protected override void OnCreate()
        {
            _units = World.Query().All<Behaviour, Unit.StateMachine>().Build();
            _bound = World.Query().All<PlaceholderBinder, Unit.StateMachine, LocalTransform>().Build();
        }

        protected override void OnUpdate()
        {
            foreach (Chunk chunk in _bound)
                foreach (int i in chunk)
                {
                    PlaceholderBinder binder = chunk.Managed<PlaceholderBinder>(i);
                    if (binder.value == null) _lost.Add(chunk.Entities[i]);
                    else Show(binder, chunk.Read<LocalTransform>()[i], chunk.Read<Unit.StateMachine>()[i].state);
                }
            foreach (Entity unit in _lost) World.Remove<PlaceholderBinder>(unit);
            _lost.Clear();
            Dependency = _units.ScheduleParallel(new Stay());
        }

        static void Show(PlaceholderBinder binder, in LocalTransform pose, Unit.State state)
        {
            if (binder.translation) binder.value.transform.position = pose.Position;
            if (binder.rotation) binder.value.transform.rotation = pose.Rotation;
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
                foreach (int i in chunk)
                    if (machines[i].state is not (Unit.State.DIE or Unit.State.ARRIVE_PLACEMENT)) machines[i].ArrivePlacement(0);
            }
        }
    }
}
