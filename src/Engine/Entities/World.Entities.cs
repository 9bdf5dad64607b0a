using System;
using System.Collections.Generic;

namespace Engine.Entities;

// Creates, copies and destroys entities, and moves them between archetypes.
public sealed unsafe partial class World
{
    /// <summary>Creates an entity whose components are all zero and enabled.</summary>
    public Entity Create(Archetype archetype, string? name = null)
    {
        BeginChange();
        Entity entity = table.Allocate();
        AddNew(entity, archetypes[archetype.index]);
        if (name is not null) table.SetName(entity.Index, name);
        return entity;
    }

    public Entity Create(string? name = null) => Create(default(Archetype), name);

    /// <summary>
    /// Creates an entity with copies of all components of the template except <see cref="Engine.Entities.Template"/>.
    /// The items of buffers are copied; managed components are shared.
    /// </summary>
    public Entity Instantiate(Entity template)
    {
        BeginChange();
        ArchetypeData archetype = ArchetypeOfCopy(template) ?? throw new ArgumentException($"{template} doesn't exist");
        Entity entity = table.Allocate();
        AddCopy(entity, template, archetype);
        return entity;
    }

    /// <summary>Destroys an entity if it exists. If it has cleanup components, it keeps only these until they are removed.</summary>
    public void Destroy(Entity entity)
    {
        BeginChange();
        table.AddReserved();
        DestroyNow(entity);
    }

    /// <summary>Destroys all entities that match now.</summary>
    public void Destroy(Query query)
    {
        using NativeArray<Entity> entities = query.ToEntities(Allocator.Temporary);
        foreach (Entity entity in entities) Destroy(entity);
    }

    /// <summary>Whether the entity exists. A destroyed entity continues to exist while it has cleanup components.</summary>
    public bool Exists(Entity entity) => table.Find(entity) != null;

    internal bool IsAlive(Entity entity) => Entities[entity].IsAlive;

    /// <summary>Returns an empty string if the entity has no name or doesn't exist.</summary>
    public string NameOf(Entity entity) => Exists(entity) ? table.Name(entity.Index) ?? "" : "";

    public void SetName(Entity entity, string name)
    {
        Find(entity);
        table.SetName(entity.Index, name);
    }

    internal void AddNew(Entity entity, ArchetypeData archetype)
    {
        ChunkData* chunk = archetype.Append(entity, out int row);
        foreach (int type in archetype.types) ArchetypeData.ClearValue(chunk, row, type);
        EntityRecord* record = table.records + entity.Index;
        record->chunk = chunk;
        record->row = row;
    }

    /// <summary>Returns the archetype for a copy of the template. Null if the template doesn't exist or was destroyed.</summary>
    internal ArchetypeData? ArchetypeOfCopy(Entity template) => IsAlive(template)
        ? Without(archetypes[table.records[template.Index].chunk->archetype], TypeIndex<Template>.Value)
        : null;

    /// <param name="to">Archetype of the new entity. It may have more or fewer components than the template.</param>
    internal void AddCopy(Entity entity, Entity template, ArchetypeData to)
    {
        EntityRecord* source = Find(template);
        ChunkData* chunk = to.Append(entity, out int row);
        // The template's chunk is still valid here: Append may add a chunk, but never moves existing ones.
        foreach (int type in to.types)
        {
            bool isCopied = ChunkData.Has(source->chunk, type);
            if (isCopied && ComponentTypes.kind[type] == ComponentKind.Plain)
            {
                ArchetypeData.CopyValue(source->chunk, source->row, chunk, row, type);
                continue;
            }
            ArchetypeData.ClearValue(chunk, row, type);
            if (!isCopied) continue;
            if (chunk->offsets[type].bits >= 0)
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
        if (ArchetypeWhenDestroyed(archetype) is { } kept)
        {
            Move(entity, kept);
            return;
        }
        foreach (int type in archetype.types) FreeValue(record->chunk, record->row, type);
        RemoveRow(archetype, record->chunk, record->row);
        table.Release(entity.Index);
    }

    /// <summary>
    /// Moves an entity to another archetype, with the values of the components that both have.
    /// Removes a destroyed entity that loses its last cleanup component.
    /// </summary>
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
            if (!to.Has(type)) FreeValue(chunk, row, type);
        RemoveRow(from, chunk, row);
        record->chunk = newChunk;
        record->row = newRow;
        if (to.types.Length != 1 || to.types[0] != TypeIndex<Dead>.Value) return;
        RemoveRow(to, newChunk, newRow);
        table.Release(entity.Index);
    }

    void RemoveRow(ArchetypeData archetype, ChunkData* chunk, int row)
    {
        Entity moved = archetype.RemoveUnordered(chunk, row);
        if (moved == Entity.Null) return;
        table.records[moved.Index].chunk = chunk;
        table.records[moved.Index].row = row;
    }

    /// <summary>Frees what a component stores outside of its chunk: the items of a buffer, or a managed component.</summary>
    internal void FreeValue(ChunkData* chunk, int row, int type)
    {
        if (ComponentTypes.kind[type] == ComponentKind.Plain) return;
        byte* value = ChunkData.Value(chunk, type, row);
        if (ComponentTypes.kind[type] == ComponentKind.Buffer) BufferHead.Free((BufferHead*)value);
        else managed.Release(*(int*)value);
    }

    void FreeBuffers(ArchetypeData archetype)
    {
        foreach (int type in archetype.types)
            if (ComponentTypes.kind[type] == ComponentKind.Buffer)
                foreach (nint chunk in archetype.chunks)
                    for (int row = 0; row < ((ChunkData*)chunk)->count; row++) FreeValue((ChunkData*)chunk, row, type);
    }

    /// <summary>Returns the archetype that entities change to when they are destroyed; null if they are removed immediately.</summary>
    ArchetypeData? ArchetypeWhenDestroyed(ArchetypeData archetype)
    {
        if (!archetype.hasCleanup || archetype.whenDestroyed is not null) return archetype.whenDestroyed;
        int dead = TypeIndex<Dead>.Value;
        if (archetype.Has(dead)) return archetype.whenDestroyed = archetype;
        List<int> kept = [];
        foreach (int type in archetype.types)
            if (ComponentTypes.isCleanup[type]) kept.Add(type);
        kept.Add(dead);
        return archetype.whenDestroyed = FindArchetype([.. kept]);
    }

    /// <summary>Throws if the entity doesn't exist.</summary>
    EntityRecord* Find(Entity entity)
    {
        EntityRecord* record = table.Find(entity);
        return record != null ? record : throw new ArgumentException($"{entity} doesn't exist");
    }

    /// <summary>Throws if the entity doesn't exist or lacks the component.</summary>
    EntityRecord* Find(Entity entity, int type)
    {
        EntityRecord* record = Find(entity);
        return ChunkData.Has(record->chunk, type) ? record : throw new ArgumentException($"{entity} has no {ComponentTypes.Name(type)}");
    }
}
