using System;
using Engine.Entities;

namespace Norq.Utils;

/// <summary>Marks a component that represents one state of an <see cref="IStateMachine"/>. The component needs no fields.</summary>
public interface IState : IComponent;

/// <summary>A state machine. The id of a state is the index of its component type; 0 means that the machine hasn't started.</summary>
public interface IStateMachine : IComponent
{
    /// <summary>The state in which the machine starts, and to which it returns when another state is finished.</summary>
    int entrance { get; }
    int state { get; set; }
}

/// <summary>
/// The state that is being processed, and its progress. Changes of <see cref="IStateMachine.state"/> take effect in the next update.
/// </summary>
public interface IStateMachineData : IComponent
{
    int state { get; set; }
    /// <summary>
    /// 0 until <see cref="IStateProcessor{TState, TMachine}.OnEnter"/> has been called for the current state, then 1.
    /// </summary>
    int transition { get; set; }
}

public enum Status { FAILURE, SUCCESS, RUNNING }

/// <summary>
/// Implements a state. If a method returns anything but RUNNING, and hasn't changed the machine's state itself, the machine returns to its
/// <see cref="IStateMachine.entrance"/>.
/// </summary>
public interface IStateProcessor<TState, TMachine> where TState : struct where TMachine : struct
{
    void OnBeforeChunkIteration(in Chunk chunk, int chunkIndex);
    /// <param name="index">Index of the entity in the chunk.</param>
    /// <param name="firstEntityIndex">Index of the chunk's first entity among all entities of the query.</param>
    Status OnEnter(ref TMachine machine, ref TState state, int index, int firstEntityIndex);
    Status OnUpdate(ref TMachine machine, ref TState state, int index, int firstEntityIndex);
    void OnExit(ref TState state, int index);
}

/// <summary>
/// Updates all entities that are in one particular state, by calling the state's <see cref="IStateProcessor{TState, TMachine}"/>.
/// </summary>
public abstract class IStateProcessSystem<TState, TMachine, TData, TProcessor> : GameSystem
    where TState : unmanaged, IState
    where TMachine : unmanaged, IStateMachine
    where TData : unmanaged, IStateMachineData
    where TProcessor : struct, IStateProcessor<TState, TMachine>
{
    Query _query = null!;

    protected override void OnCreate()
    {
        _query = CreateQuery();
        RunWhileAny(_query);
    }

    protected override void OnUpdate()
    {
        if (!Run) return;
        var process = new Process { trait = GetTrait(), processor = CreateStateProcessor() };
        Dependency = ScheduleParallel ? _query.ScheduleParallel(process) : _query.Schedule(process);
        OnLateUpdate();
    }

    protected virtual Query CreateQuery() => World.Query().All<TMachine, TData, TState>().Build();
    protected abstract TProcessor CreateStateProcessor();
    protected virtual void OnLateUpdate() { }
    /// <summary>Returns the id of the state that this system updates. By default, this is the index of the component type TState.</summary>
    protected virtual int GetTrait() => World.IndexOf<TState>();
    protected virtual bool ScheduleParallel => true;
    protected virtual bool Run => true;

    struct Process : IChunkJob
    {
        public int trait;
        public TProcessor processor;

        public void Execute(in Chunk chunk)
        {
            Span<TMachine> machines = chunk.Write<TMachine>();
            Span<TData> all = chunk.Write<TData>();
            Span<TState> states = chunk.Write<TState>();
            for (int i = 0; i < machines.Length; i++)
            {
                if (machines[i].state == 0) machines[i].state = machines[i].entrance;
                if (all[i].state == 0)
                {
                    all[i].state = machines[i].state;
                    all[i].transition = 0;
                }
            }
            processor.OnBeforeChunkIteration(chunk, chunk.Index);
            for (int i = 0; i < machines.Length; i++)
            {
                if (all[i].state != trait) continue;
                TState none = default;
                Step(ref machines[i], ref all[i], ref states.IsEmpty ? ref none : ref states[i], i, chunk.FirstIndex);
            }
        }

        void Step(ref TMachine machine, ref TData data, ref TState state, int index, int first)
        {
            if (machine.state != data.state)
            {
                processor.OnExit(ref state, index);
                data.state = machine.state;
                data.transition = 0;
                return;
            }
            Status status = Status.RUNNING;
            if (data.transition == 0)
            {
                status = processor.OnEnter(ref machine, ref state, index, first);
                data.transition = 1;
            }
            if (status == Status.RUNNING && machine.state == trait) status = processor.OnUpdate(ref machine, ref state, index, first);
            if (status != Status.RUNNING && machine.state == trait) machine.state = machine.entrance;
        }
    }
}
