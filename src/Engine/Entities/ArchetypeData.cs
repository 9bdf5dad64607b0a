using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Entities;

/// <summary>
/// An archetype in a world: its component types, and the chunks of all entities that have exactly these types.
/// All chunks but the last are full.
/// </summary>
sealed unsafe class ArchetypeData
{
    const int CHUNK_BYTES = 32 << 10, MIN_ROWS = 8;

    public readonly int index;
    public readonly int[] types;
    public readonly ColumnOffsets* offsets;
    public readonly List<nint> chunks = [];
    /// <summary>
    /// The archetypes to which entities move when they get or lose a component. The key is the component's type. Filled on demand.
    /// </summary>
    public readonly Dictionary<int, ArchetypeData> with = [], without = [];
    /// <summary>Whether entities of this archetype have cleanup components, which remain when the entity is destroyed.</summary>
    public readonly bool hasCleanup;
    /// <summary>
    /// The archetype to which destroyed entities move, which has only the cleanup components.
    /// Null if there are no cleanup components, or until the first entity is destroyed.
    /// </summary>
    public ArchetypeData? whenDestroyed;

    readonly int _capacity, _bytes, _entities;
    /// <summary>An empty chunk for reuse, so that removing and adding a few entities in turn doesn't allocate memory each time.</summary>
    nint _spare;

    public ArchetypeData(int index, int[] types)
    {
        this.index = index;
        this.types = types;
        offsets = (ColumnOffsets*)NativeMemory.Alloc(ComponentTypes.MAX, (nuint)sizeof(ColumnOffsets));
        new Span<ColumnOffsets>(offsets, ComponentTypes.MAX).Fill(new ColumnOffsets { data = -1, bits = -1 });

        int row = sizeof(Entity);
        foreach (int type in types)
        {
            row += ComponentTypes.size[type];
            hasCleanup |= ComponentTypes.isCleanup[type];
        }
        _capacity = Math.Clamp(CHUNK_BYTES / row, MIN_ROWS, ChunkData.MAX_ROWS);

        int at = Align(sizeof(ChunkData), 64);
        _entities = at;
        at = Align(at + _capacity * sizeof(Entity), 8);
        foreach (int type in types)
        {
            if (!ComponentTypes.isEnableable[type]) continue;
            offsets[type].bits = at;
            at += ChunkData.MAX_ROWS / 8;
        }
        foreach (int type in types)
        {
            at = Align(at, 32);
            offsets[type].data = at;
            at += ComponentTypes.size[type] * _capacity;
        }
        // Tags take no space, but references to them may point to the byte after the last column, so the chunk gets one byte more.
        _bytes = at + 1;
    }

    static int Align(int at, int to) => (at + to - 1) & -to;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Has(int type) => offsets[type].data >= 0;

    /// <summary>Adds a row at the end. Its component values aren't initialised.</summary>
    public ChunkData* Append(Entity entity, out int row)
    {
        if (chunks.Count == 0 || ((ChunkData*)chunks[^1])->count == _capacity) chunks.Add(TakeChunk());
        var chunk = (ChunkData*)chunks[^1];
        row = chunk->count++;
        ChunkData.Entities(chunk)[row] = entity;
        return chunk;
    }

    nint TakeChunk()
    {
        nint block = _spare;
        _spare = 0;
        if (block != 0) return block;
        Allocator allocator = Allocator.Persistent;
        var chunk = (ChunkData*)NativeHeap.Allocate(_bytes, ref allocator, clear: false, nameof(ArchetypeData));
        *chunk = new ChunkData { archetype = index, offsets = offsets, entities = _entities };
        return (nint)chunk;
    }

    /// <summary>Removes a row by moving the last one into it. Returns the entity that moved, or the null entity if none did.</summary>
    public Entity RemoveUnordered(ChunkData* chunk, int row)
    {
        var last = (ChunkData*)chunks[^1];
        int lastRow = last->count - 1;
        Entity moved = default;
        if (last != chunk || lastRow != row)
        {
            moved = ChunkData.Entities(last)[lastRow];
            ChunkData.Entities(chunk)[row] = moved;
            foreach (int type in types) CopyValue(last, lastRow, chunk, row, type);
        }
        if (--last->count == 0)
        {
            chunks.RemoveAt(chunks.Count - 1);
            if (_spare == 0) _spare = (nint)last;
            else NativeHeap.Free(last, Allocator.Persistent);
        }
        return moved;
    }

    public static void CopyValue(ChunkData* from, int fromRow, ChunkData* to, int toRow, int type)
    {
        int size = ComponentTypes.size[type];
        if (size != 0) Unsafe.CopyBlockUnaligned(ChunkData.Value(to, type, toRow), ChunkData.Value(from, type, fromRow), (uint)size);
        if (to->offsets[type].bits >= 0) ChunkData.SetEnabled(to, type, toRow, ChunkData.IsEnabled(from, type, fromRow));
    }

    /// <summary>Sets the component's value to zero and enables the component.</summary>
    public static void ClearValue(ChunkData* chunk, int row, int type)
    {
        int size = ComponentTypes.size[type];
        if (size != 0) Unsafe.InitBlockUnaligned(ChunkData.Value(chunk, type, row), 0, (uint)size);
        if (chunk->offsets[type].bits >= 0) ChunkData.SetEnabled(chunk, type, row, true);
    }

    public void Free()
    {
        foreach (nint chunk in chunks) NativeHeap.Free((void*)chunk, Allocator.Persistent);
        NativeHeap.Free((void*)_spare, Allocator.Persistent);
        NativeMemory.Free(offsets);
        chunks.Clear();
    }
}
