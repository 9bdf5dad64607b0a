using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Entities;

enum CommandKind : byte { Create, Instantiate, Destroy, DestroyAll, Name, Add, Set, Remove, Enable, Disable, SetBuffer, Append }

/// <summary>Header of a recorded command, followed by its data. Kept small, because one thread reads the commands of all workers.</summary>
struct Command
{
    public CommandKind kind;
    /// <summary>Set during playback: whether the entity lacks the component that this command adds.</summary>
    public bool isNew;
    /// <summary>The component type.</summary>
    public short type;
    /// <summary>
    /// Size of the data in bytes, without padding.
    /// If the data is an object: the complement of its index in <see cref="CommandStream.objects"/>.
    /// </summary>
    public int size;
    public Entity entity;

    public readonly int length => Unsafe.SizeOf<Command>() + (Math.Max(size, 0) + 3 & ~3);
}

/// <summary>
/// Commands that one thread recorded in consecutive pieces of work, see <see cref="Worker.Sequence"/>.
/// They are played back together, because no commands of other threads belong between them.
/// </summary>
readonly record struct CommandRun(long Sequence, CommandStream Stream, int Start);

/// <summary>The commands that one thread recorded.</summary>
sealed unsafe class CommandStream
{
    // The initial capacity avoids a managed allocation in the middle of the game, when a worker records its first command.
    public readonly List<object?> objects = new(8);
    public readonly List<CommandRun> runs = new(8);
    public byte* data;
    public int length;
    int _capacity;
    long _sequence = -1;

    /// <summary>Adds a command and returns the address for its data.</summary>
    public byte* Write(Command command)
    {
        long sequence = Worker.Sequence;
        if (sequence != _sequence)
        {
            if (FrameMemory.current is null) throw new InvalidOperationException("Only the main thread and jobs can record commands");
            if (sequence != _sequence + 1 || runs.Count == 0) runs.Add(new CommandRun(sequence, this, length));
            _sequence = sequence;
        }
        int needed = length + command.length;
        if (needed > _capacity)
        {
            _capacity = Math.Max(4096, Math.Max(_capacity * 2, needed));
            data = (byte*)NativeMemory.Realloc(data, (nuint)_capacity);
        }
        var head = (Command*)(data + length);
        *head = command;
        length = needed;
        return (byte*)(head + 1);
    }

    /// <summary>
    /// Stores an object that belongs to a command. Returns the value for <see cref="Command.size"/>: the complement of the object's index.
    /// </summary>
    public int StoreObject(object? value)
    {
        objects.Add(value);
        return -objects.Count;
    }

    /// <summary>Returns the offset at which the run ends: the start of the next run, or the end of the data.</summary>
    public int EndOf(CommandRun run)
    {
        int next = runs.BinarySearch(run, s_byStart) + 1;
        return next < runs.Count ? runs[next].Start : length;
    }

    static readonly Comparer<CommandRun> s_byStart = Comparer<CommandRun>.Create(static (a, b) => a.Start.CompareTo(b.Start));

    public void Clear()
    {
        length = 0;
        _sequence = -1;
        objects.Clear();
        runs.Clear();
    }

    public void Free()
    {
        NativeMemory.Free(data);
        data = null;
        _capacity = 0;
        Clear();
    }
}
