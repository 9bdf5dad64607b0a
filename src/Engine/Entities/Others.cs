using System;
using System.Runtime.CompilerServices;

namespace Engine.Entities;

/// <summary>All entities, for jobs that look beyond their own chunk. Two jobs that run at once must not write to the same entity.</summary>
public readonly unsafe struct Others
{
    readonly World _world;

    internal Others(World world) => _world = world;

    /// <summary>One entity, found once for all that is asked of it.</summary>
    public Other this[Entity entity]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => new(_world, _world.table.Find(entity));
    }
}

public readonly unsafe ref struct Other
{
    readonly World _world;
    readonly EntityRecord* _record;

    internal Other(World world, EntityRecord* record)
    {
        _world = world;
        _record = record;
    }

    public bool Exists => _record != null;
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Has<T>() => _record != null && ChunkData.Has(_record->chunk, TypeIndex<T>.Value);

    /// <summary>False when the entity is gone or lacks the component.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryGet<T>(out T value) where T : unmanaged, IComponent
    {
        bool has = Has<T>();
        value = has && !TypeIndex<T>.isTag ? ((T*)ChunkData.Column(_record->chunk, TypeIndex<T>.Value))[_record->row] : default;
        return has;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ref T Get<T>() where T : unmanaged, IComponent
    {
        if (!Has<T>()) throw new ArgumentException($"The entity is gone or has no {typeof(T).Name}");
        return ref ((T*)ChunkData.Column(_record->chunk, TypeIndex<T>.Value))[_record->row];
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryGet<T>(out Buffer<T> buffer) where T : unmanaged, IBufferElement
    {
        bool has = Has<T>();
        buffer = has ? new Buffer<T>(_world, _record->chunk, _record->row) : default;
        return has;
    }
}
