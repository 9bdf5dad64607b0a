using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;

namespace Engine.Entities;

/// <summary>Location of an entity. A record without a chunk is free, or reserved for an entity that a command buffer will create.</summary>
unsafe struct EntityRecord
{
    public ChunkData* chunk;
    public int row;
    public int version;
}

/// <summary>All entities of a world by index. Jobs may read it and reserve entities; the main thread changes it between jobs.</summary>
sealed unsafe class EntityTable
{
    public EntityRecord* records;
    public int count;

    /// <summary>
    /// Lowest version number for <see cref="Reserve"/>; <see cref="Allocate"/> uses lower ones. The two methods use separate free
    /// indices, because the order in which jobs call Reserve varies, and must not affect the ids from Allocate.
    /// </summary>
    const int RESERVED = 1 << 30;

    int _capacity;
    readonly Stack<int> _free = new(1024);
    /// <summary>
    /// Free indices for <see cref="Reserve"/>. Only the first <see cref="_reservableCount"/> are valid; the last of them is taken next.
    /// </summary>
    int[] _reservable = new int[1024];
    /// <summary>
    /// Number of free indices for <see cref="Reserve"/>; -n if n entities are reserved beyond the end of the table.
    /// </summary>
    int _reservableCount;
    string?[] _names = new string?[1024];

    /// <summary>Returns the id for a new entity, on any thread. The entity exists as soon as it gets a row.</summary>
    public Entity Reserve()
    {
        int left = Interlocked.Decrement(ref _reservableCount);
        if (left < 0) return new Entity(count - left - 1, RESERVED);
        int index = _reservable[left];
        return new Entity(index, records[index].version);
    }

    /// <summary>
    /// Like <see cref="Reserve"/>, but only for the main thread while no jobs run.
    /// Faster, because it needs no interlocked operation, which would wait for all earlier memory writes.
    /// </summary>
    public Entity Allocate()
    {
        if (_free.TryPop(out int index)) return new Entity(index, records[index].version);
        AddReserved();
        Grow(count + 1, version: 1);
        return new Entity(count - 1, 1);
    }

    /// <summary>Adds records for the entities that were reserved beyond the end of the table.</summary>
    public void AddReserved()
    {
        if (_reservableCount >= 0) return;
        Grow(count - _reservableCount, RESERVED);
        _reservableCount = 0;
    }

    void Grow(int needed, int version)
    {
        if (needed > _capacity)
        {
            _capacity = Math.Max(needed, Math.Max(1024, _capacity * 2));
            records = (EntityRecord*)NativeMemory.Realloc(records, (nuint)_capacity * (nuint)sizeof(EntityRecord));
        }
        while (count < needed) records[count++] = new EntityRecord { version = version };
    }

    public void Release(int index)
    {
        EntityRecord* record = records + index;
        record->chunk = null;
        if (++record->version <= 0) record->version = 1;
        if (record->version < RESERVED) _free.Push(index);
        else
        {
            if (_reservableCount == _reservable.Length) Array.Resize(ref _reservable, _reservable.Length * 2);
            _reservable[_reservableCount++] = index;
        }
        if (index < _names.Length) _names[index] = null;
    }

    /// <summary>Returns null if the entity doesn't exist.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public EntityRecord* Find(Entity entity)
    {
        if ((uint)entity.Index >= (uint)count) return null;
        EntityRecord* record = records + entity.Index;
        return record->version == entity.Version && record->chunk != null ? record : null;
    }

    /// <summary>Returns null if the entity doesn't exist or lacks the component.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public EntityRecord* Find(Entity entity, int type)
    {
        EntityRecord* record = Find(entity);
        return record != null && ChunkData.Has(record->chunk, type) ? record : null;
    }

    public string? Name(int index) => index < _names.Length ? _names[index] : null;

    public void SetName(int index, string? name)
    {
        if (index >= _names.Length) Array.Resize(ref _names, Math.Max(index + 1, _names.Length * 2));
        _names[index] = name;
    }

    public void Free()
    {
        NativeMemory.Free(records);
        records = null;
        count = 0;
    }
}
