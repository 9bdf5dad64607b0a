using System;
using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Threading;

namespace Engine.Entities;

/// <summary>
/// Gives jobs access to entities outside of their chunk. A job must not write values that another job uses at the same time.
/// </summary>
public readonly unsafe struct EntityRows
{
    readonly World _world;

    internal EntityRows(World world) => _world = world;

    /// <summary>
    /// Finds an entity. If there is none, <see cref="EntityRow.Exists"/> is false. Keep the result to access several components.
    /// </summary>
    public EntityRow this[Entity entity]
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => new(_world, entity, _world.table.Find(entity));
    }
}

/// <summary>Access to the components of one entity. Valid until the next structural change.</summary>
public readonly unsafe ref struct EntityRow
{
    readonly World _world;
    readonly Entity _entity;
    /// <summary>Null if the entity doesn't exist.</summary>
    readonly EntityRecord* _record;
#if DEBUG
    readonly int _structure;
#endif

    internal EntityRow(World world, Entity entity, EntityRecord* record)
    {
        _world = world;
        _entity = entity;
        _record = record;
#if DEBUG
        _structure = world.structure;
#endif
    }

    public bool Exists => _record != null;

    /// <summary>False also for a destroyed entity that still exists because of its cleanup components.</summary>
    public bool IsAlive => Exists && !Has<Dead>();

    /// <summary>Whether the entity has the component or buffer, enabled or not.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Has<T>()
    {
        Check();
        return _record != null && ChunkData.Has(_record->chunk, TypeIndex<T>.Value);
    }

    /// <summary>Returns false if the entity doesn't exist or lacks the component.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryGet<T>(out T value) where T : unmanaged, IComponent
    {
        bool has = Has<T>();
        if (has) DependencyChecker.RecordAccess(_record->chunk, TypeIndex<T>.Value, DependencyChecker.Access.Read);
        value = has && !TypeIndex<T>.isTag ? Column<T>()[_record->row] : default;
        return has;
    }

    /// <summary>Returns false if the entity doesn't exist or lacks the buffer.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryGet<T>(out Buffer<T> buffer) where T : unmanaged, IBufferElement
    {
        bool has = Has<T>();
        buffer = has ? new Buffer<T>(_world, _record->chunk, _record->row) : default;
        return has;
    }

    /// <summary>Returns a reference for writing. Throws if the entity doesn't exist or lacks the component.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ref T Get<T>() where T : unmanaged, IComponent
    {
        if (!Has<T>()) ThrowMissing<T>(_entity);
        DependencyChecker.RecordAccess(_record->chunk, TypeIndex<T>.Value, DependencyChecker.Access.Reference);
        return ref Column<T>()[TypeIndex<T>.isTag ? 0 : _record->row];
    }

    /// <summary>Returns false also if the entity doesn't exist or lacks the component.</summary>
    public bool IsEnabled<T>() where T : IEnableable => Has<T>() && ChunkData.IsEnabled(_record->chunk, TypeIndex<T>.Value, _record->row);

    /// <summary>
    /// Enables or disables the component. Several threads can call this at the same time. Throws if the entity doesn't exist or lacks the
    /// component.
    /// </summary>
    public void SetEnabled<T>(bool isOn) where T : IEnableable
    {
        if (!Has<T>()) ThrowMissing<T>(_entity);
        ref ulong word = ref ChunkData.Bits(_record->chunk, TypeIndex<T>.Value)[_record->row >> 6];
        ulong bit = 1ul << (_record->row & 63);
        // Interlocked, because other threads may change the bits of other entities in the same word.
        if (isOn) Interlocked.Or(ref word, bit);
        else Interlocked.And(ref word, ~bit);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    T* Column<T>() where T : unmanaged => (T*)ChunkData.Column(_record->chunk, TypeIndex<T>.Value);

    [Conditional("DEBUG")]
    void Check()
    {
#if DEBUG
        _world.CheckStructure(_structure);
#endif
    }

    /// <summary>Static, so that the caller's fields can stay in registers.</summary>
    static void ThrowMissing<T>(Entity entity) => throw new ArgumentException($"{entity} doesn't exist or has no {typeof(T).Name}");
}
