using System;
using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>Plays back its command buffers at a fixed point of the frame, in the order in which they were created.</summary>
public abstract class CommandBarrier : GameSystem
{
    readonly List<CommandBuffer> _buffers = [];

    /// <summary>Returns a buffer to fill until the barrier's next update, which plays it back and disposes it.</summary>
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

/// <summary>
/// Plays back its command buffers at the start of the simulation.
/// Commands that other systems of the simulation record here are played back in the next frame.
/// </summary>
[InGroup<SimulationGroup>, RunsFirst]
public sealed class BeginSimulation : CommandBarrier;

/// <summary>Plays back its command buffers at the end of the simulation.</summary>
[InGroup<SimulationGroup>, RunsLast]
public sealed class EndSimulation : CommandBarrier;
