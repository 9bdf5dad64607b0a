using System.Runtime.CompilerServices;

namespace Engine.Entities;

// Access to the components of single entities, on the main thread.
public sealed unsafe partial class World
{
    public bool Has<T>(Entity entity) => table.Find(entity, TypeIndex<T>.Value) != null;

    /// <summary>
    /// Returns a reference to the component's value. Use it immediately, because structural changes can make it invalid. The value of a
    /// managed component may be null.
    /// </summary>
    public ref T Get<T>(Entity entity) where T : IComponent
    {
        EntityRecord* record = Find(entity, TypeIndex<T>.Value);
        return ref Value<T>(record->chunk, record->row);
    }

    /// <summary>Returns false if the entity doesn't exist or lacks the component.</summary>
    public bool TryGet<T>(Entity entity, out T value) where T : IComponent
    {
        EntityRecord* record = table.Find(entity, TypeIndex<T>.Value);
        value = record != null ? Value<T>(record->chunk, record->row) : default!;
        return record != null;
    }

    internal ref T Value<T>(ChunkData* chunk, int row) where T : IComponent
    {
        byte* value = ChunkData.Value(chunk, TypeIndex<T>.Value, row);
        if (typeof(T).IsValueType) return ref Unsafe.AsRef<T>(value);
        return ref Unsafe.As<object?, T>(ref managed.Get(ref *(int*)value));
    }

    /// <summary>Adds the component, or sets its value if the entity already has it.</summary>
    public void Add<T>(Entity entity, in T value = default!) where T : IComponent
    {
        if (Change(entity, TypeIndex<T>.Value, isAdded: true)) SetValue(table.records + entity.Index, value);
    }

    public void Set<T>(Entity entity, in T value) where T : IComponent => SetValue(Find(entity, TypeIndex<T>.Value), value);

    void SetValue<T>(EntityRecord* record, in T value) where T : IComponent
    {
        if (!TypeIndex<T>.isTag) Value<T>(record->chunk, record->row) = value;
    }

    /// <summary>Removes a component or a buffer. Does nothing if the entity doesn't have it.</summary>
    public void Remove<T>(Entity entity) => Change(entity, TypeIndex<T>.Value, isAdded: false);

    /// <summary>Adds or removes a component type. Returns whether the entity has it afterwards.</summary>
    bool Change(Entity entity, int type, bool isAdded)
    {
        BeginChange();
        table.AddReserved();
        ArchetypeData archetype = archetypes[Find(entity)->chunk->archetype];
        ArchetypeData changed = isAdded ? With(archetype, type) : Without(archetype, type);
        Move(entity, changed);
        return changed.Has(type);
    }

    public bool IsEnabled<T>(Entity entity) where T : IEnableable
    {
        EntityRecord* record = Find(entity, TypeIndex<T>.Value);
        return ChunkData.IsEnabled(record->chunk, TypeIndex<T>.Value, record->row);
    }

    public void SetEnabled<T>(Entity entity, bool isOn) where T : IEnableable
    {
        EntityRecord* record = Find(entity, TypeIndex<T>.Value);
        ChunkData.SetEnabled(record->chunk, TypeIndex<T>.Value, record->row, isOn);
    }

    /// <summary>Returns the entity's buffer. Adds an empty one if it has none.</summary>
    public Buffer<T> AddBuffer<T>(Entity entity) where T : unmanaged, IBufferElement
    {
        Change(entity, TypeIndex<T>.Value, isAdded: true);
        return Buffer<T>(entity);
    }

    public Buffer<T> Buffer<T>(Entity entity) where T : unmanaged, IBufferElement
    {
        EntityRecord* record = Find(entity, TypeIndex<T>.Value);
        return new Buffer<T>(this, record->chunk, record->row);
    }

    /// <summary>Returns the number that identifies a component type in this process. It is never 0.</summary>
    public static int IndexOf<T>() where T : IComponent => TypeIndex<T>.Value;

    /// <summary>Access to entities by their ids, also in jobs.</summary>
    public EntityRows Entities => new(this);
}
