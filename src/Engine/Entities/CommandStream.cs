using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Entities;

enum CommandKind : byte { Create, Instantiate, Destroy, DestroyAll, Name, Add, Set, Remove, Enable, Disable, SetBuffer, Append }

/// <summary>The head of a recorded command; its data follows. Small, for what is recorded on all workers is read by one.</summary>
struct Command
{
    public CommandKind kind;
    /// <summary>Found out at playback: the entity doesn't have what this adds.</summary>
    public bool isNew;
    /// <summary>The component type.</summary>
    public short type;
    /// <summary>
    /// Bytes of data, without what fills up to the next command.
    /// When the data is an object, the complement of its place in <see cref="CommandStream.objects"/>.
    /// </summary>
    public int size;
    public Entity entity;

    public readonly int length => Unsafe.SizeOf<Command>() + (Math.Max(size, 0) + 3 & ~3);
}

/// <summary>
/// Commands that one thread recorded in neighbouring pieces of work, see <see cref="Worker.Sequence"/>: nobody else's come between them.
/// </summary>
readonly record struct CommandRun(long Sequence, CommandStream Stream, int Start);

/// <summary>What one thread recorded.</summary>
sealed unsafe class CommandStream
{
    // With room from the start: which worker records when is chance, and a first time could come after hours.
    public readonly List<object?> objects = new(8);
    public readonly List<CommandRun> runs = new(8);
    public byte* data;
    public int length;
    int _capacity;
    long _sequence = -1;

    /// <summary>Returns the place for the data.</summary>
    public byte* Write(Command command)
    {
        long sequence = Worker.Sequence;
        if (sequence != _sequence)
        {
            if (FrameMemory.current is null) throw new InvalidOperationException("Only the main thread and jobs record commands");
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

    /// <summary>Returns the size that stands for the object.</summary>
    public int Keep(object? value)
    {
        objects.Add(value);
        return -objects.Count;
    }

    /// <summary>The end of a run is the start of the next one.</summary>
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
