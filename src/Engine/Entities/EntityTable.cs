using System;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;

namespace Engine.Entities;

/// <summary>Where an entity lies. A place without a chunk is free, or reserved for an entity that a command buffer will make.</summary>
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

    int _capacity;
    /// <summary>
    /// Free indices; those from <see cref="_freeCount"/> on are taken.
    /// Below 0 it counts those reserved behind the end of the table.
    /// </summary>
    int[] _free = new int[1024];
    int _freeCount;
    string?[] _names = new string?[1024];

    /// <summary>Hands out an entity at once, on any thread. It exists when it gets its row.</summary>
    public Entity Reserve()
    {
        int left = Interlocked.Decrement(ref _freeCount);
        if (left < 0) return new Entity(count - left - 1, 1);
        int index = _free[left];
        return new Entity(index, records[index].version);
    }

    /// <summary>The same between jobs, and so without a lock: that would wait for all that was written before.</summary>
    public Entity Take()
    {
        Settle();
        _freeCount--;
        if (_freeCount >= 0) return new Entity(_free[_freeCount], records[_free[_freeCount]].version);
        Settle();
        return new Entity(count - 1, 1);
    }

    /// <summary>Gives all reserved entities their place in the table.</summary>
    public void Settle()
    {
        if (_freeCount >= 0) return;
        int needed = count - _freeCount;
        if (needed > _capacity)
        {
            _capacity = Math.Max(needed, Math.Max(1024, _capacity * 2));
            records = (EntityRecord*)NativeMemory.Realloc(records, (nuint)_capacity * (nuint)sizeof(EntityRecord));
        }
        while (count < needed) records[count++] = new EntityRecord { version = 1 };
        _freeCount = 0;
    }

    public void Release(int index)
    {
        EntityRecord* record = records + index;
        record->chunk = null;
        if (++record->version <= 0) record->version = 1;
        if (_freeCount == _free.Length) Array.Resize(ref _free, _free.Length * 2);
        _free[_freeCount++] = index;
        if (index < _names.Length) _names[index] = null;
    }

    /// <summary>Null for one that doesn't exist.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public EntityRecord* Find(Entity entity)
    {
        if ((uint)entity.Index >= (uint)count) return null;
        EntityRecord* record = records + entity.Index;
        return record->version == entity.Version && record->chunk != null ? record : null;
    }

    /// <summary>Null for one that doesn't exist or lacks the component.</summary>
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
