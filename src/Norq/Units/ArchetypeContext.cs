using System;
using System.Collections.Generic;
using Engine.Entities;

namespace Norq;

/// <summary>A list of components that several kinds of entities have in common.</summary>
public interface IArchetypeTrait
{
    Type[] GetComponents();
}

/// <summary>What a kind of entity is made of.</summary>
public interface IArchetype
{
    static abstract ArchetypeBuilder Parts { get; }
}

/// <summary>Keeps the archetype of each kind, made when the first one of that kind is born.</summary>
public sealed class ArchetypeContext : GameSystem
{
    protected override void OnCreate() => Enabled = false;

    public static Archetype Get<T>(World world) where T : IArchetype
    {
        Entity keeper = world.System<ArchetypeContext>().Self;
        if (!world.TryGet(keeper, out Made<T> made)) world.Add(keeper, made = new Made<T> { value = T.Parts.Build(world) });
        return made.value;
    }

    struct Made<T> : IComponent
    {
        public Archetype value;
    }
}

/// <summary>Collects components; one that is there already isn't added again.</summary>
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
