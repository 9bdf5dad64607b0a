using System.Collections.Generic;

namespace Engine.Entities;

// Provides command buffers, which are reused together with their memory.
public sealed partial class World
{
    readonly List<CommandBuffer> _commandBuffers = [];

    /// <summary>Returns an empty command buffer. Dispose it after playback, so that it can be reused.</summary>
    public CommandBuffer Commands()
    {
        // Takes the first free buffer, so that callers usually get the same buffer in each frame, which is already large enough.
        CommandBuffer? buffer = _commandBuffers.Find(static made => !made.isInUse);
        if (buffer is null) _commandBuffers.Add(buffer = new CommandBuffer(this));
        buffer.isInUse = true;
        return buffer;
    }

    internal void BeginPlayback()
    {
        BeginChange();
        table.AddReserved();
    }

    void FreeCommands()
    {
        foreach (CommandBuffer buffer in _commandBuffers) buffer.Free();
    }
}
