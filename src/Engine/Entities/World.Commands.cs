using System.Collections.Generic;

namespace Engine.Entities;

// Command buffers are used again, with their memory.
public sealed partial class World
{
    readonly List<CommandBuffer> _commandBuffers = [];
    readonly Stack<CommandBuffer> _freeCommandBuffers = [];

    /// <summary>To fill and play back at once. Dispose it afterwards, then it serves the next one.</summary>
    public CommandBuffer Commands()
    {
        if (_freeCommandBuffers.TryPop(out CommandBuffer? buffer)) return buffer;
        buffer = new CommandBuffer(this);
        _commandBuffers.Add(buffer);
        return buffer;
    }

    internal void TakeBack(CommandBuffer buffer)
    {
        if (!_freeCommandBuffers.Contains(buffer)) _freeCommandBuffers.Push(buffer); // it may be disposed twice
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
