using System;
using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>A fixed point of the frame where recorded changes are made, buffer by buffer in the order of their creation.</summary>
public abstract class CommandBarrier : GameSystem
{
    readonly List<CommandBuffer> _buffers = [];

    /// <summary>To fill until the barrier's next update; then it is taken back.</summary>
    public CommandBuffer CreateBuffer()
    {
        CommandBuffer buffer = World.Commands();
        _buffers.Add(buffer);
        return buffer;
    }

    protected override void OnUpdate()
    {
        foreach (CommandBuffer buffer in _buffers)
        {
            try
            {
                buffer.Playback();
            }
            catch (Exception exception)
            {
                Log.Exception(GetType().Name, exception);
            }
            buffer.Dispose();
        }
        _buffers.Clear();
    }
}

/// <summary>Before all others of the simulation: what is recorded during a frame happens in the next one.</summary>
[InGroup<SimulationGroup>, RunsFirst]
public sealed class BeginSimulation : CommandBarrier;

/// <summary>After all others of the simulation.</summary>
[InGroup<SimulationGroup>, RunsLast]
public sealed class EndSimulation : CommandBarrier;
