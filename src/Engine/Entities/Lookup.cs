using System;
using System.Runtime.CompilerServices;
using System.Threading;

namespace Engine.Entities;

/// <summary>A component of any entity, for jobs. Two jobs that run at once must not write to the same entity.</summary>
public readonly unsafe struct Lookup<T> where T : unmanaged, IComponent
{
    readonly EntityTable _table;

    internal Lookup(EntityTable table) => _table = table;

    public bool Has(Entity entity) => _table.Find(entity, TypeIndex<T>.Value) != null;

    /// <summary>False when the entity is gone or lacks the component. Whether that is switched on doesn't matter.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryGet(Entity entity, out T value)
    {
        EntityRecord* record = _table.Find(entity, TypeIndex<T>.Value);
        value = record != null && !TypeIndex<T>.isTag ? ((T*)ChunkData.Column(record->chunk, TypeIndex<T>.Value))[record->row] : default;
        return record != null;
    }

    /// <summary>To write in place. Throws when the entity is gone or lacks the component.</summary>
    public ref T this[Entity entity]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get
        {
            EntityRecord* record = Find(entity);
            return ref ((T*)ChunkData.Column(record->chunk, TypeIndex<T>.Value))[TypeIndex<T>.isTag ? 0 : record->row];
        }
    }

    /// <summary>False also when the entity is gone or lacks the component.</summary>
    public bool IsEnabled(Entity entity)
    {
        EntityRecord* record = _table.Find(entity, TypeIndex<T>.Value);
        return record != null && ChunkData.IsEnabled(record->chunk, TypeIndex<T>.Value, record->row);
    }

    /// <summary>Safe from several jobs at once, though 64 entities share a word.</summary>
    public void SetEnabled(Entity entity, bool isOn)
    {
        EntityRecord* record = Find(entity);
        ulong* bits = ChunkData.Bits(record->chunk, TypeIndex<T>.Value);
        if (bits == null) throw new InvalidOperationException($"{typeof(T).Name} can't be switched off: it isn't {nameof(IEnableable)}");
        ulong bit = 1ul << (record->row & 63);
        if (isOn) Interlocked.Or(ref bits[record->row >> 6], bit);
        else Interlocked.And(ref bits[record->row >> 6], ~bit);
    }

    EntityRecord* Find(Entity entity)
    {
        EntityRecord* record = _table.Find(entity, TypeIndex<T>.Value);
        return record != null ? record : throw new ArgumentException($"{entity} doesn't exist or has no {typeof(T).Name}");
    }
}

/// <summary>A buffer of any entity, for jobs. Two jobs that run at once must not write to the same entity's.</summary>
public readonly unsafe struct BufferLookup<T> where T : unmanaged, IBufferElement
{
    readonly World _world;

    internal BufferLookup(World world) => _world = world;

    public bool Has(Entity entity) => _world.table.Find(entity, TypeIndex<T>.Value) != null;

    /// <summary>False when the entity is gone or has no such buffer.</summary>
    public bool TryGet(Entity entity, out Buffer<T> buffer)
    {
        EntityRecord* record = _world.table.Find(entity, TypeIndex<T>.Value);
        buffer = record != null ? new Buffer<T>(_world, record->chunk, record->row) : default;
        return record != null;
    }

    /// <summary>Throws when the entity is gone or has no such buffer.</summary>
    public Buffer<T> this[Entity entity] => TryGet(entity, out Buffer<T> buffer) ? buffer : throw new ArgumentException($"{entity} doesn't exist or has no buffer of {typeof(T).Name}");
}
