using System;
using System.Collections.Generic;

namespace Engine.Entities;

/// <summary>
/// A set of component types to create entities with, in any world. Jobs can use it directly, but must get an <see cref="Archetype"/> from
/// the main thread.
/// </summary>
public sealed class EntityKind
{
    static readonly List<EntityKind> s_kinds = [];

    internal readonly Type[] types, disabled;
    internal readonly int index;

    public EntityKind(params Type[] types) : this(types, []) { }

    EntityKind(Type[] types, Type[] disabled)
    {
        this.types = types;
        this.disabled = disabled;
        lock (s_kinds)
        {
            index = s_kinds.Count;
            s_kinds.Add(this);
        }
    }

    /// <summary>Returns a new kind that has these component types in addition to those of this kind.</summary>
    public EntityKind With(params ReadOnlySpan<Type> types) => new([.. this.types, .. types], disabled);

    /// <summary>Like <see cref="With"/>, but the added components are disabled in new entities.</summary>
    public EntityKind WithDisabled(params ReadOnlySpan<Type> types) => new([.. this.types, .. types], [.. disabled, .. types]);

    internal static EntityKind At(int index)
    {
        lock (s_kinds) return s_kinds[index];
    }
}
