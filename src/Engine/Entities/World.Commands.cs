using System.Collections.Generic;

namespace Engine.Entities;

// Command buffers are used again, with their memory.
public sealed partial class World
{
    readonly List<CommandBuffer> _commandBuffers = [];

    /// <summary>To fill and play back at once. Dispose it afterwards, then it serves the next one.</summary>
    public CommandBuffer Commands()
    {
        // The first that is free, so that whoever asks gets the same one in each frame: it has grown to his needs.
        CommandBuffer? buffer = _commandBuffers.Find(static made => !made.isLent);
        if (buffer is null) _commandBuffers.Add(buffer = new CommandBuffer(this));
        buffer.isLent = true;
        return buffer;
    }

    internal void BeginPlayback()
    {
        BeginChange();
        table.Settle();
    }

    void FreeCommands()
    {
        foreach (CommandBuffer buffer in _commandBuffers) buffer.Free();
    }
}
