using System;
using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>
/// What entities of one kind are made of, for all worlds. Jobs may make them too, unlike those of an <see cref="Archetype"/>: each world looks for the archetype
/// when the first of a kind comes into being.
/// </summary>
public sealed class EntityKind
{
    static readonly List<EntityKind> s_kinds = [];

    readonly Type[] _parts;
    internal readonly int index;

    public EntityKind(params Type[] parts)
    {
        _parts = parts;
        lock (s_kinds)
        {
            index = s_kinds.Count;
            s_kinds.Add(this);
        }
    }

    /// <summary>The same and more.</summary>
    public EntityKind With(params ReadOnlySpan<Type> parts) => new([.. _parts, .. parts]);

    internal static Type[] PartsOf(int index)
    {
        lock (s_kinds) return s_kinds[index]._parts;
    }
}
