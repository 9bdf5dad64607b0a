using System.Collections.Generic;

namespace Engine.Entities;

// Provides command buffers, which are reused together with their memory.
public sealed partial class World
{
    readonly List<CommandBuffer> _commandBuffers = [];

    /// <summary>Returns a command buffer to fill and play back immediately. Dispose it afterwards, so that it can be reused.</summary>
    public CommandBuffer Commands()
    {
        // Takes the first free buffer. So a caller gets the same one in each frame, which has already grown to the size that it needs.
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
