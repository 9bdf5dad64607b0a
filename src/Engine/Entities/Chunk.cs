using System;
using System.Diagnostics;
using System.Numerics;
using System.Runtime.CompilerServices;

namespace Engine.Entities;

/// <summary>
/// Up to 128 entities with the same component types, one in each row. <c>foreach (int i in chunk)</c> enumerates the rows that match the
/// query. The spans of <see cref="Read"/> and <see cref="Write"/> also contain the other rows.
/// </summary>
public readonly unsafe ref struct Chunk
{
    readonly ChunkData* _data;
    readonly World _world;
    readonly ulong _low, _high;
#if DEBUG
    readonly int _structure;
#endif

    /// <summary>Index of the chunk among all chunks of the query.</summary>
    public int Index { get; }

    /// <summary>Number of matching entities in the query's previous chunks. In jobs, it is counted when the job is scheduled.</summary>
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

    /// <summary>
    /// Number of rows that match the query. There is deliberately no count of all rows: loops would also visit rows that don't match.
    /// </summary>
    public int MatchingCount => BitOperations.PopCount(_low) + BitOperations.PopCount(_high);

    public ReadOnlySpan<Entity> Entities
    {
        get
        {
            Check();
            return new ReadOnlySpan<Entity>(ChunkData.Entities(_data), _data->count);
        }
    }

    /// <summary>Returns the components of all rows; an empty span for tags and for types that the chunk's entities don't have.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ReadOnlySpan<T> Read<T>() where T : unmanaged, IComponent
    {
        DependencyChecker.RecordAccess(_data, TypeIndex<T>.Value, DependencyChecker.Access.Read);
        return Column<T>();
    }

    /// <summary>Returns the components of all rows; an empty span for tags and for types that the chunk's entities don't have.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public Span<T> Write<T>() where T : unmanaged, IComponent
    {
        DependencyChecker.RecordAccess(_data, TypeIndex<T>.Value, DependencyChecker.Access.Write);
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

    /// <summary>Returns a reference to a managed component. Main thread only.</summary>
    public ref T Managed<T>(int row) where T : class, IManagedComponent
    {
        CheckRow<T>(row);
        return ref _world.Value<T>(_data, row);
    }

    public bool Has<T>() => ChunkData.Has(_data, TypeIndex<T>.Value);

    /// <summary>Whether the component in this row is enabled; false if the chunk's entities don't have such a component.</summary>
    public bool IsEnabled<T>(int row) where T : IEnableable => Has<T>() && ChunkData.IsEnabled(_data, TypeIndex<T>.Value, row);

    /// <summary>
    /// Enables or disables the component in a row. Meanwhile, no other thread may do so for the same component in this chunk, not even with
    /// <see cref="EntityRow.SetEnabled"/>.
    /// </summary>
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
    /// The matching rows as ranges, for the most time-critical code: looping over each range can be faster than enumerating single rows.
    /// </summary>
    public RowRuns Runs
    {
        get
        {
            Check();
            return new RowRuns(_low, _high);
        }
    }

    /// <summary>
    /// Enumerates the rows of a chunk that match the query. These rows are determined before the loop: enabling or disabling components in
    /// the loop doesn't change them.
    /// </summary>
    public ref struct Rows
    {
        // At most four fields, and no method may take their address: otherwise, the compiler wouldn't keep them in registers, and loops
        // would be slower.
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
