using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;

namespace Engine.Entities;

/// <summary>
/// Finds entities by their components; always up to date.
/// The order of entities only changes when entities are created or destroyed, or get or lose components.
/// </summary>
public sealed unsafe class Query
{
    internal readonly World world;
    internal readonly QueryTerms terms;
    readonly List<ArchetypeData> _archetypes = [];
    bool[] _matches = [];
    /// <summary>
    /// Component types to check for each entity: all in _on must be enabled, none in _off, and at least one in _any.
    /// Empty if the archetype alone decides.
    /// </summary>
    readonly int[] _on, _off, _any;

    internal Query(World world, QueryTerms terms)
    {
        this.world = world;
        this.terms = terms;
        _on = Array.FindAll(terms.all, static type => ComponentTypes.isEnableable[type]);
        _off = Array.FindAll([.. terms.none, .. terms.disabled], static type => ComponentTypes.isEnableable[type]);
        _any = Array.Exists(terms.any, static type => ComponentTypes.isEnableable[type]) ? terms.any : [];
        foreach (ArchetypeData archetype in world.archetypes) AddArchetype(archetype);
    }

    internal void AddArchetype(ArchetypeData archetype)
    {
        if (archetype.index >= _matches.Length) Array.Resize(ref _matches, Math.Max(archetype.index + 1, _matches.Length * 2));
        _matches[archetype.index] = terms.Match(archetype);
        if (_matches[archetype.index]) _archetypes.Add(archetype);
    }

    /// <summary>Whether the entity exists and matches the query now. Jobs may call this, too.</summary>
    public bool Matches(Entity entity)
    {
        EntityRecord* record = world.table.Find(entity);
        if (record == null || !_matches[record->chunk->archetype]) return false;
        if (!filtersRows) return true;
        Mask(record->chunk, out ulong low, out ulong high);
        return ((record->row < 64 ? low : high) >> (record->row & 63) & 1) != 0;
    }

    bool filtersRows => _on.Length + _off.Length + _any.Length != 0;

    /// <summary>Sets a bit for each matching row: rows 0 to 63 in <paramref name="low"/>, the others in <paramref name="high"/>.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    internal void Mask(ChunkData* chunk, out ulong low, out ulong high)
    {
        int count = chunk->count;
        low = count >= 64 ? ~0ul : (1ul << count) - 1;
        high = count >= 128 ? ~0ul : count > 64 ? (1ul << (count - 64)) - 1 : 0;
        if (filtersRows) Filter(chunk, ref low, ref high);
    }

    void Filter(ChunkData* chunk, ref ulong low, ref ulong high)
    {
        foreach (int type in _on)
        {
            ulong* bits = ChunkData.Bits(chunk, type);
            low &= bits[0];
            high &= bits[1];
        }
        foreach (int type in _off)
        {
            ulong* bits = ChunkData.Bits(chunk, type);
            if (bits == null) continue;
            low &= ~bits[0];
            high &= ~bits[1];
        }
        if (_any.Length == 0) return;
        ulong anyLow = 0, anyHigh = 0;
        foreach (int type in _any)
        {
            if (!ChunkData.Has(chunk, type)) continue;
            ulong* bits = ChunkData.Bits(chunk, type);
            anyLow |= bits == null ? ~0ul : bits[0];
            anyHigh |= bits == null ? ~0ul : bits[1];
        }
        low &= anyLow;
        high &= anyHigh;
    }

    public bool IsEmpty
    {
        get
        {
            if (filtersRows)
            {
                foreach (Chunk chunk in this)
                    if (chunk.MatchingCount > 0) return false;
                return true;
            }
            foreach (ArchetypeData archetype in _archetypes)
                if (archetype.chunks.Count > 0) return false;
            return true;
        }
    }

    public int Count
    {
        get
        {
            int count = 0;
            foreach (Chunk chunk in this) count += chunk.MatchingCount;
            return count;
        }
    }

    /// <summary>Returns all matching entities, in the order in which a loop over the query visits them.</summary>
    public NativeArray<Entity> ToEntities(Allocator allocator)
    {
        var entities = new NativeArray<Entity>(Count, allocator, clear: false);
        int count = 0;
        foreach (Chunk chunk in this)
        {
            ReadOnlySpan<Entity> all = chunk.Entities;
            foreach (int i in chunk) entities[count++] = all[i];
        }
        return entities;
    }

    /// <summary>Returns copies of the components, in the order of <see cref="ToEntities"/>.</summary>
    public NativeArray<T> ToComponents<T>(Allocator allocator) where T : unmanaged, IComponent
    {
        var values = new NativeArray<T>(Count, allocator, clear: true);
        int count = 0;
        foreach (Chunk chunk in this)
        {
            ReadOnlySpan<T> all = chunk.Read<T>();
            foreach (int i in chunk) values[count++] = all.IsEmpty ? default : all[i];
        }
        return values;
    }

    /// <summary>
    /// Writes all chunks to the first array, and for each chunk the number of matching entities in earlier chunks to the second array.
    /// Returns the number of chunks.
    /// </summary>
    internal int Gather(ref nint[] chunks, ref int[] firsts)
    {
        int count = 0, first = 0;
        foreach (ArchetypeData archetype in _archetypes)
            foreach (nint chunk in archetype.chunks)
            {
                if (count == chunks.Length)
                {
                    Array.Resize(ref chunks, Math.Max(16, count * 2));
                    Array.Resize(ref firsts, chunks.Length);
                }
                chunks[count] = chunk;
                firsts[count++] = first;
                first += filtersRows ? new Chunk(this, (ChunkData*)chunk, 0, 0).MatchingCount : ((ChunkData*)chunk)->count;
            }
        return count;
    }

    /// <summary>
    /// Enumerates the entities that match now, but skips those that no longer match when it reaches them.
    /// The loop's body may create, change and destroy entities.
    /// </summary>
    public Walk OneByOne() => new(this);

    public ref struct Walk(Query query)
    {
        readonly NativeArray<Entity> _entities = query.IsEmpty ? default : query.ToEntities(Allocator.Temporary);
        int _next;

        public Entity Current { get; private set; }
        public readonly Walk GetEnumerator() => this;

        public bool MoveNext()
        {
            while (_next < _entities.Length)
                if (query.Matches(Current = _entities[_next++])) return true;
            return false;
        }
    }

    /// <summary>Enumerates the chunks. Main thread only.</summary>
    public Chunks GetEnumerator() => new(this);

    public ref struct Chunks(Query query)
    {
        int _archetype, _chunk = -1, _index = -1, _first;

        public Chunk Current { get; private set; }

        public bool MoveNext()
        {
            List<ArchetypeData> archetypes = query._archetypes;
            if (_index >= 0) _first += Current.MatchingCount;
            while (_archetype < archetypes.Count)
            {
                if (++_chunk < archetypes[_archetype].chunks.Count)
                {
                    Current = new Chunk(query, (ChunkData*)archetypes[_archetype].chunks[_chunk], ++_index, _first);
                    return true;
                }
                _archetype++;
                _chunk = -1;
            }
            return false;
        }
    }
}
