using System;
using System.Collections.Generic;

namespace Engine.Entities;

// How entities come, change their components and go.
public sealed unsafe partial class World
{
    /// <summary>All components are zero and switched on.</summary>
    public Entity Create(Archetype archetype, string? name = null)
    {
        BeginChange();
        Entity entity = table.Take();
        PlaceNew(entity, archetypes[archetype.index]);
        if (name is not null) table.SetName(entity.Index, name);
        return entity;
    }

    public Entity Create(string? name = null) => Create(default(Archetype), name);

    /// <summary>
    /// A new entity with copies of all components but the template's mark.
    /// Buffers are copied whole; managed components are shared.
    /// </summary>
    public Entity Instantiate(Entity template)
    {
        BeginChange();
        ArchetypeData archetype = ArchetypeOfCopy(template) ?? throw new ArgumentException($"{template} doesn't exist");
        Entity entity = table.Take();
        PlaceCopy(entity, template, archetype);
        return entity;
    }

    /// <summary>Also for one that is already gone. With cleanup components it lives on with just these.</summary>
    public void Destroy(Entity entity)
    {
        BeginChange();
        table.Settle();
        DestroyNow(entity);
    }

    /// <summary>All that match now.</summary>
    public void Destroy(Query query)
    {
        using NativeArray<Entity> entities = query.ToEntities(Allocator.Temporary);
        foreach (Entity entity in entities) Destroy(entity);
    }

    /// <summary>Also true for a destroyed one that cleanup components still keep; <see cref="Everything"/> doesn't match that.</summary>
    public bool Exists(Entity entity) => table.Find(entity) != null;

    internal bool IsAlive(Entity entity) => Entities[entity].IsAlive;

    /// <summary>Empty when it has none.</summary>
    public string NameOf(Entity entity) => Exists(entity) ? table.Name(entity.Index) ?? "" : "";

    public void SetName(Entity entity, string name)
    {
        Find(entity);
        table.SetName(entity.Index, name);
    }

    internal void PlaceNew(Entity entity, ArchetypeData archetype)
    {
        ChunkData* chunk = archetype.Append(entity, out int row);
        foreach (int type in archetype.types) ArchetypeData.ClearValue(chunk, row, type);
        EntityRecord* record = table.records + entity.Index;
        record->chunk = chunk;
        record->row = row;
    }

    /// <summary>All that a copy has of its template. Null when that is gone.</summary>
    internal ArchetypeData? ArchetypeOfCopy(Entity template) => IsAlive(template)
        ? Without(archetypes[table.records[template.Index].chunk->archetype], TypeIndex<Template>.Value)
        : null;

    /// <param name="to">It may have more than the template, or less.</param>
    internal void PlaceCopy(Entity entity, Entity template, ArchetypeData to)
    {
        EntityRecord* source = Find(template);
        ChunkData* chunk = to.Append(entity, out int row);
        // The chunk's list may have grown, the chunk of the template is where it was.
        foreach (int type in to.types)
        {
            bool isKnown = ChunkData.Has(source->chunk, type);
            if (isKnown && ComponentTypes.kind[type] == ComponentKind.Plain)
            {
                ArchetypeData.CopyValue(source->chunk, source->row, chunk, row, type);
                continue;
            }
            ArchetypeData.ClearValue(chunk, row, type);
            if (!isKnown) continue;
            if (chunk->places[type].bits >= 0)
                ChunkData.SetEnabled(chunk, type, row, ChunkData.IsEnabled(source->chunk, type, source->row));
            byte* original = ChunkData.Value(source->chunk, type, source->row), copy = ChunkData.Value(chunk, type, row);
            if (ComponentTypes.kind[type] == ComponentKind.Buffer)
            {
                var head = (BufferHead*)original;
                BufferHead.Copy((BufferHead*)copy, head->items, head->length, ComponentTypes.elementSize[type]);
            }
            else if (*(int*)original != 0)
                managed.Get(ref *(int*)copy) = managed.Read(*(int*)original);
        }
        EntityRecord* record = table.records + entity.Index;
        record->chunk = chunk;
        record->row = row;
    }

    internal void DestroyNow(Entity entity)
    {
        EntityRecord* record = table.Find(entity);
        if (record == null) return;
        ArchetypeData archetype = archetypes[record->chunk->archetype];
        if (RemainsOf(archetype) is { } remains)
        {
            Move(entity, remains);
            return;
        }
        foreach (int type in archetype.types) Drop(record->chunk, record->row, type);
        TakeRow(archetype, record->chunk, record->row);
        table.Release(entity.Index);
    }

    /// <summary>Values of common components go along. A destroyed entity that loses its last cleanup component is gone.</summary>
    internal void Move(Entity entity, ArchetypeData to)
    {
        EntityRecord* record = table.records + entity.Index;
        ChunkData* chunk = record->chunk;
        int row = record->row;
        ArchetypeData from = archetypes[chunk->archetype];
        if (from == to) return;
        ChunkData* newChunk = to.Append(entity, out int newRow);
        foreach (int type in to.types)
            if (from.Has(type)) ArchetypeData.CopyValue(chunk, row, newChunk, newRow, type);
            else ArchetypeData.ClearValue(newChunk, newRow, type);
        foreach (int type in from.types)
            if (!to.Has(type)) Drop(chunk, row, type);
        TakeRow(from, chunk, row);
        record->chunk = newChunk;
        record->row = newRow;
        if (to.types.Length != 1 || to.types[0] != TypeIndex<Dead>.Value) return;
        TakeRow(to, newChunk, newRow);
        table.Release(entity.Index);
    }

    void TakeRow(ArchetypeData archetype, ChunkData* chunk, int row)
    {
        Entity moved = archetype.RemoveUnordered(chunk, row);
        if (moved == Entity.Null) return;
        table.records[moved.Index].chunk = chunk;
        table.records[moved.Index].row = row;
    }

    /// <summary>Frees what a value owns beyond its row.</summary>
    internal void Drop(ChunkData* chunk, int row, int type)
    {
        if (ComponentTypes.kind[type] == ComponentKind.Plain) return;
        byte* value = ChunkData.Value(chunk, type, row);
        if (ComponentTypes.kind[type] == ComponentKind.Buffer) BufferHead.Free((BufferHead*)value);
        else managed.Release(*(int*)value);
    }

    void DropAll(ArchetypeData archetype)
    {
        foreach (int type in archetype.types)
            if (ComponentTypes.kind[type] == ComponentKind.Buffer)
                foreach (nint chunk in archetype.chunks)
                    for (int row = 0; row < ((ChunkData*)chunk)->count; row++) Drop((ChunkData*)chunk, row, type);
    }

    /// <summary>Null when a destroyed entity just vanishes.</summary>
    ArchetypeData? RemainsOf(ArchetypeData archetype)
    {
        if (!archetype.hasCleanup || archetype.remains is not null) return archetype.remains;
        int dead = TypeIndex<Dead>.Value;
        if (archetype.Has(dead)) return archetype.remains = archetype;
        List<int> kept = [];
        foreach (int type in archetype.types)
            if (ComponentTypes.isCleanup[type]) kept.Add(type);
        kept.Add(dead);
        return archetype.remains = FindArchetype([.. kept]);
    }

    /// <summary>Throws for an entity that is gone.</summary>
    EntityRecord* Find(Entity entity)
    {
        EntityRecord* record = table.Find(entity);
        return record != null ? record : throw new ArgumentException($"{entity} doesn't exist");
    }

    /// <summary>Throws for an entity that is gone or lacks the component.</summary>
    EntityRecord* Find(Entity entity, int type)
    {
        EntityRecord* record = Find(entity);
        return ChunkData.Has(record->chunk, type) ? record : throw new ArgumentException($"{entity} has no {ComponentTypes.Name(type)}");
    }
}
