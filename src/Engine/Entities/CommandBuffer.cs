using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;

namespace Engine.Entities;

/// <summary>
/// Records changes to entities, which <see cref="Playback"/> then makes on the main thread. Several jobs can record at the same time: their
/// changes are made in the order in which the jobs were scheduled. Changes to missing entities or components are ignored.
/// </summary>
public sealed unsafe partial class CommandBuffer : IDisposable
{
    readonly World _world;
    readonly CommandStream[] _streams = new CommandStream[Worker.Count];
    readonly List<CommandRun> _runs = [];
    /// <summary>Whether a caller of <see cref="World.Commands"/> uses the buffer, so that no other caller may get it.</summary>
    internal bool isInUse;

    internal CommandBuffer(World world)
    {
        _world = world;
        for (int i = 0; i < _streams.Length; i++) _streams[i] = new CommandStream();
    }

    CommandStream stream => _streams[Worker.Index];

    /// <summary>Returns the new entity's final id. The entity exists only after playback.</summary>
    public Entity Create(string? name = null) => Create(0, name);

    public Entity Create(Archetype archetype, string? name = null) => Create(archetype.index, name);

    /// <summary>Creates an entity whose components are all zero, and enabled unless the kind disables them.</summary>
    public Entity Create(EntityKind kind, string? name = null) => Create(~kind.index, name);

    /// <param name="archetype">The index of an archetype; for an <see cref="EntityKind"/>, the bitwise complement of its index.</param>
    Entity Create(int archetype, string? name)
    {
        Entity entity = _world.table.Reserve();
        *(int*)Write(CommandKind.Create, 0, entity, sizeof(int)) = archetype;
        if (name is not null) SetName(entity, name);
        return entity;
    }

    /// <summary>Copies the template, with the values that it has during playback. See <see cref="World.Instantiate"/>.</summary>
    public Entity Instantiate(Entity template)
    {
        Entity entity = _world.table.Reserve();
        *(Entity*)Write(CommandKind.Instantiate, 0, entity, sizeof(Entity)) = template;
        return entity;
    }

    /// <summary>Destroying an entity a second time does nothing.</summary>
    public void Destroy(Entity entity) => Write(CommandKind.Destroy, 0, entity);

    /// <summary>Destroys all entities that match the query when the buffer is played back.</summary>
    public void Destroy(Query query) => stream.Write(new Command { kind = CommandKind.DestroyAll, size = stream.StoreObject(query) });

    public void SetName(Entity entity, string name) =>
        stream.Write(new Command { kind = CommandKind.Name, entity = entity, size = stream.StoreObject(name) });

    /// <summary>Adds the component, or sets its value if the entity already has it.</summary>
    public void Add<T>(Entity entity, in T value = default!) where T : IComponent => Write(CommandKind.Add, entity, value);

    public void Set<T>(Entity entity, in T value) where T : IComponent => Write(CommandKind.Set, entity, value);

    /// <summary>Removes a component or a buffer.</summary>
    public void Remove<T>(Entity entity) => Write(CommandKind.Remove, TypeIndex<T>.Value, entity);

    public void SetEnabled<T>(Entity entity, bool isOn) where T : IEnableable =>
        Write(isOn ? CommandKind.Enable : CommandKind.Disable, TypeIndex<T>.Value, entity);

    /// <summary>Adds a buffer with these items. Replaces the content if the entity already has such a buffer.</summary>
    public void AddBuffer<T>(Entity entity, ReadOnlySpan<T> items = default) where T : unmanaged, IBufferElement
    {
        byte* data = Write(CommandKind.SetBuffer, TypeIndex<T>.Value, entity, items.Length * sizeof(T));
        items.CopyTo(new Span<T>(data, items.Length));
    }

    /// <summary>Adds an item to a buffer that the entity already has.</summary>
    public void Append<T>(Entity entity, in T item) where T : unmanaged, IBufferElement =>
        *(T*)Write(CommandKind.Append, TypeIndex<T>.Value, entity, sizeof(T)) = item;

    byte* Write(CommandKind kind, int type, Entity entity, int size = 0) =>
        stream.Write(new Command { kind = kind, type = (short)type, entity = entity, size = size });

    void Write<T>(CommandKind kind, Entity entity, in T value)
    {
        int type = TypeIndex<T>.Value;
        if (typeof(T).IsValueType)
        {
            int size = ComponentTypes.size[type];
            byte* data = Write(kind, type, entity, size);
            if (size != 0) Unsafe.WriteUnaligned(data, value);
        }
        else stream.Write(new Command { kind = kind, type = (short)type, entity = entity, size = stream.StoreObject(value) });
    }
}
