using System;
using System.Collections.Generic;
using Engine.Entities;

namespace Norq;

/// <summary>A list of components that are added to an archetype together.</summary>
public interface IArchetypeTrait
{
    Type[] GetComponents();
}

/// <summary>Defines the components of a kind of entity.</summary>
public interface IArchetype
{
    static abstract ArchetypeBuilder Parts { get; }
}

/// <summary>Caches the archetype of each kind of entity for the most recently used world.</summary>
public static class ArchetypeContext
{
    public static Archetype Get<T>(World world) where T : struct, IArchetype
    {
        if (Cached<T>.world != world)
        {
            Cached<T>.archetype = T.Parts.Build(world);
            Cached<T>.world = world;
        }
        return Cached<T>.archetype;
    }

    static class Cached<T>
    {
        public static World? world;
        public static Archetype archetype;
    }
}

/// <summary>Collects the components of an archetype. Adding a component again has no effect.</summary>
public sealed class ArchetypeBuilder
{
    readonly List<Type> _components = [];

    public ArchetypeBuilder Add(Type component)
    {
        if (!_components.Contains(component)) _components.Add(component);
        return this;
    }

    public ArchetypeBuilder Add<T>() => Add(typeof(T));

    public ArchetypeBuilder Add(IArchetypeTrait trait)
    {
        foreach (Type component in trait.GetComponents()) Add(component);
        return this;
    }

    public Archetype Build(World world) => world.Archetype([.. _components]);
}
