using System;
using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>
/// What entities of one kind are made of, for all worlds. Jobs may make them too, unlike those of an <see cref="Archetype"/>:
/// each world looks for the archetype when the first of a kind comes into being.
/// </summary>
public sealed class EntityKind
{
    static readonly List<EntityKind> s_kinds = [];

    internal readonly Type[] parts, off;
    internal readonly int index;

    public EntityKind(params Type[] parts) : this(parts, []) { }

    EntityKind(Type[] parts, Type[] off)
    {
        this.parts = parts;
        this.off = off;
        lock (s_kinds)
        {
            index = s_kinds.Count;
            s_kinds.Add(this);
        }
    }

    /// <summary>The same and more.</summary>
    public EntityKind With(params ReadOnlySpan<Type> parts) => new([.. this.parts, .. parts], off);

    /// <summary>The same and more, which begins switched off.</summary>
    public EntityKind WithOff(params ReadOnlySpan<Type> parts) => new([.. this.parts, .. parts], [.. off, .. parts]);

    internal static EntityKind At(int index)
    {
        lock (s_kinds) return s_kinds[index];
    }
}
