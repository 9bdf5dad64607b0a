/*
 * Replays recorded commands against the world, or discards them and gives back the entity indices
 * that they reserved. Both paths first merge the runs of all streams into one list in sequence
 * order, then step through the bytes from header to header, and clear the streams at the end.
 * During playback, Apply goes twice over neighbouring commands for one entity: first to find its
 * final archetype, then to let ApplyValue write names, values, buffer items and enabled bits.
 */
using System;

namespace Engine.Entities;

// Playback: makes the recorded changes.
public sealed unsafe partial class CommandBuffer
{
    /// <summary>
    /// Runs of different streams interleave: if one stream has runs 5 and 9 and another has run 7,
    /// they are played back as 5, 7, 9.
    /// </summary>
    static readonly Comparison<CommandRun> s_inOrder = static (a, b) => a.Sequence.CompareTo(b.Sequence);

    /// <summary>Makes all recorded changes now. Afterwards the buffer is empty and can be filled again.</summary>
    public void Playback()
    {
        // Stands before the try, so that an exception here leaves the recorded commands in the
        // buffer.
        _world.BeginPlayback();
        try
        {
            CollectRuns();
            foreach (CommandRun run in _runs)
            {
                byte* at = run.Stream.data + run.Start, end = run.Stream.data + run.Stream.EndOf(run);
                while (at < end) at = Apply(run.Stream, at, end);
            }
        }
        finally
        {
            // Clears the buffer even after an exception, so that no change is made twice.
            Clear();
        }
    }

    /// <summary>Discards commands that weren't played back, and lets the world reuse the buffer.</summary>
    public void Dispose()
    {
        CollectRuns();
        // Create and Instantiate reserved an index while recording, and nothing will add those
        // entities now. After a playback no runs are left, so the indices of entities that it
        // created aren't released here.
        if (_runs.Count > 0)
        {
            _world.BeginPlayback();
            foreach (CommandRun run in _runs)
            {
                byte* at = run.Stream.data + run.Start, end = run.Stream.data + run.Stream.EndOf(run);
                for (; at < end; at += ((Command*)at)->length)
                    if (((Command*)at)->kind is CommandKind.Create or CommandKind.Instantiate)
                        _world.table.Release(((Command*)at)->entity.Index);
            }
        }
        Clear();
        isInUse = false;
    }

    void CollectRuns()
    {
        _runs.Clear();
        foreach (CommandStream stream in _streams) _runs.AddRange(stream.runs);
        if (_runs.Count > 1) _runs.Sort(s_inOrder);
    }

    void Clear()
    {
        _runs.Clear();
        foreach (CommandStream stream in _streams) stream.Clear();
    }

    internal void Free()
    {
        foreach (CommandStream stream in _streams) stream.Free();
    }

    /// <summary>
    /// Applies one or more commands, and returns the address of the next one. Combines consecutive changes to an entity's components, so
    /// that the entity changes its archetype at most once.
    /// </summary>
    byte* Apply(CommandStream stream, byte* at, byte* end)
    {
        var first = (Command*)at;
        Entity entity = first->entity;
        switch (first->kind)
        {
            case CommandKind.Destroy:
                _world.DestroyNow(entity);
                return at + first->length;
            case CommandKind.DestroyAll:
                _world.Destroy((Query)stream.objects[~first->size]!);
                return at + first->length;
            // These commands don't change the entity's archetype, so there is no need to combine them with the following ones.
            case CommandKind.Set or CommandKind.Enable or CommandKind.Disable or CommandKind.Append:
                if (_world.table.Find(entity) is var target && target != null) ApplyValue(stream, first, target);
                return at + first->length;
        }

        bool isCopy = first->kind == CommandKind.Instantiate, isNew = isCopy || first->kind == CommandKind.Create;
        if (isNew) at += first->length;
        EntityRecord* record = _world.table.Find(entity);
        ArchetypeData? archetype = null;
        int[] disabled = [];
        Entity template = isCopy ? *(Entity*)(first + 1) : default;
        // The int after a Create header is the index of an archetype or, if negative, the
        // complement of a kind's index: -3 means kind 2.
        if (isCopy) archetype = _world.ArchetypeOfCopy(template);
        else if (isNew && *(int*)(first + 1) is < 0 and int kind) (archetype, disabled) = _world.KindAt(~kind);
        else if (isNew) archetype = _world.archetypes[*(int*)(first + 1)];
        else if (record != null) archetype = _world.archetypes[record->chunk->archetype];
        byte* next = at;
        for (; next < end; next += ((Command*)next)->length)
        {
            var command = (Command*)next;
            // Relies on the order of CommandKind: the four kinds before Name create or destroy
            // entities and end the batch. For an existing entity, the first command passes both
            // tests, so that each call gets past at least one command.
            if (command->entity != entity || command->kind < CommandKind.Name) break;
            if (archetype is null) continue;
            if (command->kind is CommandKind.Add or CommandKind.SetBuffer)
            {
                // Compares with the archetype as changed so far, not with the entity's present
                // one: if the entity has the component, Remove and then Add gives true here, and a
                // second Add gives false.
                command->isNew = !archetype.Has(command->type);
                archetype = _world.With(archetype, command->type);
            }
            else if (command->kind == CommandKind.Remove) archetype = _world.Without(archetype, command->type);
        }
        // Without an archetype there is no row to write to, so the whole batch is skipped. A copy
        // also gives back its reserved index.
        if (archetype is null)
        {
            if (isCopy) _world.table.Release(entity.Index);
            return next;
        }

        if (isCopy) _world.AddCopy(entity, template, archetype);
        else if (isNew) _world.AddNew(entity, archetype);
        else _world.Move(entity, archetype);
        // The lookup above came too early for a new entity, which has only now been added.
        record = _world.table.Find(entity);
        if (record == null) return next;
        // Comes before the recorded values, so that an Enable in the same batch wins over the
        // kind's default.
        foreach (int type in disabled) ChunkData.SetEnabled(record->chunk, type, record->row, false);
        for (; at < next; at += ((Command*)at)->length) ApplyValue(stream, (Command*)at, record);
        return next;
    }

    void ApplyValue(CommandStream stream, Command* command, EntityRecord* record)
    {
        if (command->kind == CommandKind.Name)
        {
            _world.table.SetName(command->entity.Index, (string?)stream.objects[~command->size]);
            return;
        }
        int type = command->type;
        ChunkData* chunk = record->chunk;
        // Ignores a Set of a missing component, and also an Add that a later Remove in the same
        // batch undid.
        if (!ChunkData.Has(chunk, type)) return;
        if (command->isNew)
        {
            // If the combined commands removed the component and added it again, the row still has the old value.
            _world.FreeValue(chunk, record->row, type);
            ArchetypeData.ClearValue(chunk, record->row, type);
        }
        switch (command->kind)
        {
            case CommandKind.Add or CommandKind.Set:
                byte* value = ChunkData.Value(chunk, type, record->row);
                // A managed value is stored through the int slot in the row. A tag has size 0, so
                // nothing is copied.
                if (command->size < 0) _world.managed.Get(ref *(int*)value) = stream.objects[~command->size];
                else Buffer.MemoryCopy(command + 1, value, command->size, command->size);
                break;
            case CommandKind.Enable or CommandKind.Disable:
                ChunkData.SetEnabled(chunk, type, record->row, command->kind == CommandKind.Enable);
                break;
            case CommandKind.SetBuffer:
                int size = ComponentTypes.elementSize[type];
                BufferHead.Copy((BufferHead*)ChunkData.Value(chunk, type, record->row), command + 1, command->size / size, size);
                break;
            case CommandKind.Append:
                var head = (BufferHead*)ChunkData.Value(chunk, type, record->row);
                BufferHead.Grow(head, head->length + 1, command->size);
                // Reads items only after Grow has made room. With 3 items of 8 bytes, the new one
                // goes to byte 24 and length becomes 4; the cast to long keeps the offset from
                // overflowing an int.
                Buffer.MemoryCopy(command + 1, (byte*)head->items + (long)head->length++ * command->size, command->size, command->size);
                break;
        }
    }
}
