using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine.Entities;

// Finds entities by their components.
public sealed partial class World
{
    readonly List<Query> _queries = [];
    /// <summary>
    /// The archetype of each entity kind, and the component types that are disabled in new entities of the kind.
    /// Indexed by <see cref="EntityKind.index"/>.
    /// </summary>
    (ArchetypeData archetype, int[] off)[] _kinds = [];
    /// <summary>For each component type, the query for entities that have such a component. Indexed by the type's number.</summary>
    Query?[] _singletons = [];

    public QueryBuilder Query() => new(this);

    internal Query FindQuery(QueryTerms terms)
    {
        foreach (Query known in _queries)
            if (known.terms.IsSame(terms)) return known;
        var query = new Query(this, terms);
        _queries.Add(query);
        return query;
    }

    /// <summary>Returns the archetype of entities with these components and buffers. Repeated types are ignored.</summary>
    public Archetype Archetype(params ReadOnlySpan<Type> types)
    {
        Span<int> indices = stackalloc int[types.Length];
        for (int i = 0; i < types.Length; i++) indices[i] = ComponentTypes.IndexOf(types[i]);
        return new Archetype(FindArchetype(indices).index);
    }

    ArchetypeData FindArchetype(Span<int> types)
    {
        types.Sort();
        int count = 0;
        foreach (int type in types)
            if (count == 0 || types[count - 1] != type) types[count++] = type;
        types = types[..count];
        foreach (ArchetypeData known in archetypes)
            if (types.SequenceEqual(known.types)) return known;
        var archetype = new ArchetypeData(archetypes.Count, types.ToArray());
        archetypes.Add(archetype);
        foreach (Query query in _queries) query.AddArchetype(archetype);
        return archetype;
    }

    /// <summary>Returns the archetype of new entities of a kind, and which of their components are disabled at first.</summary>
    internal (ArchetypeData archetype, int[] off) KindAt(int index)
    {
        if (index >= _kinds.Length) Array.Resize(ref _kinds, index + 8);
        if (_kinds[index].archetype is not null) return _kinds[index];
        EntityKind kind = EntityKind.At(index);
        return _kinds[index] = (archetypes[Archetype(kind.types).index], Array.ConvertAll(kind.disabled, ComponentTypes.IndexOf));
    }

    /// <summary>
    /// Returns the archetype with this type added. Destroyed entities get no new components: their archetype stays the same.
    /// </summary>
    internal ArchetypeData With(ArchetypeData archetype, int type)
    {
        if (archetype.Has(type) || archetype.Has(TypeIndex<Dead>.Value)) return archetype;
        if (!archetype.with.TryGetValue(type, out ArchetypeData? neighbour))
            archetype.with[type] = neighbour = FindArchetype([.. archetype.types, type]);
        return neighbour;
    }

    internal ArchetypeData Without(ArchetypeData archetype, int type)
    {
        if (!archetype.Has(type)) return archetype;
        if (!archetype.without.TryGetValue(type, out ArchetypeData? neighbour))
        {
            List<int> others = [.. archetype.types];
            others.Remove(type);
            archetype.without[type] = neighbour = FindArchetype(CollectionsMarshal.AsSpan(others));
        }
        return neighbour;
    }

    /// <summary>
    /// Returns the component of the only entity that has it, which may be a system's entity. Use the reference immediately, see
    /// <see cref="Get"/>.
    /// </summary>
    public ref T Singleton<T>() where T : IComponent => ref Get<T>(SingletonEntity<T>());

    public bool HasSingleton<T>() where T : IComponent => !QueryWith<T>().IsEmpty;

    public Entity SingletonEntity<T>() where T : IComponent
    {
        Entity found = default;
        foreach (Chunk chunk in QueryWith<T>())
            foreach (int i in chunk)
            {
                if (found != Entity.Null) throw new InvalidOperationException($"More than one entity has {typeof(T).Name}");
                found = chunk.Entities[i];
            }
        return found != Entity.Null ? found : throw new InvalidOperationException($"No entity has {typeof(T).Name}");
    }

    internal Query QueryWith<T>()
    {
        int type = TypeIndex<T>.Value;
        if (type >= _singletons.Length) Array.Resize(ref _singletons, Math.Max(type + 1, _singletons.Length * 2));
        return _singletons[type] ??= Query().Present<T>().WithSystems().Build();
    }
}
