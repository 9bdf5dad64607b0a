using System;
using System.Diagnostics;
using System.Numerics;
using System.Runtime.CompilerServices;

namespace Engine.Entities;

/// <summary>
/// Up to 128 entities of a query that lie side by side.
/// Spans over the columns, and <c>foreach (int i in chunk)</c> for the rows that match: there is no count of all rows,
/// so that nobody forgets those switched off.
/// </summary>
public readonly unsafe ref struct Chunk
{
    readonly ChunkData* _data;
    readonly World _world;
    readonly ulong _low, _high;
#if DEBUG
    readonly int _structure;
#endif

    /// <summary>Its number in the query.</summary>
    public int Index { get; }

    /// <summary>The place of its first entity in <see cref="Query.ToEntities"/>, as things stood when the job was scheduled.</summary>
    public int FirstIndex { get; }

    internal Chunk(Query query, ChunkData* data, int index, int firstIndex)
    {
        _data = data;
        _world = query.world;
        query.Mask(data, out _low, out _high);
        Index = index;
        FirstIndex = firstIndex;
#if DEBUG
        _structure = _world.structure;
#endif
    }

    /// <summary>How many rows match, for jobs that keep a list of them.</summary>
    public int Matching => BitOperations.PopCount(_low) + BitOperations.PopCount(_high);

    public ReadOnlySpan<Entity> Entities
    {
        get
        {
            Check();
            return new ReadOnlySpan<Entity>(ChunkData.Entities(_data), _data->count);
        }
    }

    /// <summary>Empty for tags and for what these entities lack.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ReadOnlySpan<T> Read<T>() where T : unmanaged, IComponent
    {
        JobOrder.Touch(_data, TypeIndex<T>.Value, JobOrder.Access.Read);
        return Column<T>();
    }

    /// <summary>Empty for tags and for what these entities lack.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public Span<T> Write<T>() where T : unmanaged, IComponent
    {
        JobOrder.Touch(_data, TypeIndex<T>.Value, JobOrder.Access.Write);
        return Column<T>();
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    Span<T> Column<T>() where T : unmanaged, IComponent
    {
        Check();
        int type = TypeIndex<T>.Value;
        return !TypeIndex<T>.isTag && ChunkData.Has(_data, type) ? new Span<T>(ChunkData.Column(_data, type), _data->count) : default;
    }

    public Buffer<T> Buffer<T>(int row) where T : unmanaged, IBufferElement
    {
        CheckRow<T>(row);
        return new Buffer<T>(_world, _data, row);
    }

    /// <summary>On the main thread only.</summary>
    public ref T Managed<T>(int row) where T : class, IManagedComponent
    {
        CheckRow<T>(row);
        return ref _world.Value<T>(_data, row);
    }

    public bool Has<T>() => ChunkData.Has(_data, TypeIndex<T>.Value);

    /// <summary>False also when these entities lack it.</summary>
    public bool IsEnabled<T>(int row) where T : IEnableable => Has<T>() && ChunkData.IsEnabled(_data, TypeIndex<T>.Value, row);

    /// <summary>For a job's own chunk. It must not reach the same component of others by <see cref="EntityRow.SetEnabled"/> too.</summary>
    public void SetEnabled<T>(int row, bool isOn) where T : IEnableable
    {
        CheckRow<T>(row);
        ChunkData.SetEnabled(_data, TypeIndex<T>.Value, row, isOn);
    }

    void CheckRow<T>(int row)
    {
        Check();
        if (!Has<T>()) throw new InvalidOperationException($"These entities have no {typeof(T).Name}");
        if ((uint)row >= (uint)_data->count) throw new ArgumentOutOfRangeException(nameof(row), row, $"The chunk has {_data->count} rows");
    }

    [Conditional("DEBUG")]
    void Check()
    {
#if DEBUG
        _world.CheckStructure(_structure);
#endif
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public Rows GetEnumerator() => new(this);

    /// <summary>
    /// The same rows for the hottest loops: a plain <c>for</c> within each run spares the bounds checks,
    /// which is up to a quarter of a short body.
    /// </summary>
    public RowRuns Runs
    {
        get
        {
            Check();
            return new RowRuns(_low, _high);
        }
    }

    /// <summary>The matching rows as they were when the chunk was handed out.</summary>
    public ref struct Rows
    {
        // No more than four fields, and no method that takes their address: then they live in registers.
        readonly ulong _low, _high;
        int _current, _end;
#if DEBUG
        readonly Chunk _chunk;
#endif

        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        internal Rows(scoped in Chunk chunk)
        {
            _low = chunk._low;
            _high = chunk._high;
            _current = -1;
#if DEBUG
            _chunk = chunk;
#endif
        }

        public readonly int Current => _current;

        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        public bool MoveNext()
        {
#if DEBUG
            _chunk.Check();
#endif
            if (++_current < _end) return true;
            (_current, _end) = RowRuns.Next(_low, _high, _end);
            return _current < _end;
        }
    }
}
