using System;

namespace Engine.Entities;

/// <summary>The conditions of a query. Each list contains the numbers of component types, sorted.</summary>
sealed class QueryTerms
{
    /// <summary>The entity must have an enabled component of each of these types.</summary>
    public int[] all = [];
    /// <summary>The entity must have an enabled component of at least one of these types.</summary>
    public int[] any = [];
    /// <summary>The entity must not have an enabled component of any of these types.</summary>
    public int[] none = [];
    /// <summary>The entity must have a disabled component of each of these types.</summary>
    public int[] disabled = [];
    /// <summary>The entity must have a component of each of these types, enabled or disabled.</summary>
    public int[] present = [];
    /// <summary>The entity must not have a component of any of these types, not even a disabled one.</summary>
    public int[] absent = [];
    public bool includesSystems;

    public bool Match(ArchetypeData archetype)
    {
        return HasAll(archetype, all) && HasAll(archetype, disabled) && HasAll(archetype, present)
            && (any.Length == 0 || HasOne(archetype, any, ignoresEnableable: false))
            && !HasOne(archetype, none, ignoresEnableable: true) && !HasOne(archetype, absent, ignoresEnableable: false)
            && (!archetype.Has(TypeIndex<Template>.Value) || Includes(TypeIndex<Template>.Value))
            && (includesSystems || !archetype.Has(TypeIndex<SystemEntity>.Value) || Includes(TypeIndex<SystemEntity>.Value));
    }

    static bool HasAll(ArchetypeData archetype, int[] types)
    {
        foreach (int type in types)
            if (!archetype.Has(type)) return false;
        return true;
    }

    static bool HasOne(ArchetypeData archetype, int[] types, bool ignoresEnableable)
    {
        foreach (int type in types)
            if (archetype.Has(type) && !(ignoresEnableable && ComponentTypes.isEnableable[type])) return true;
        return false;
    }

    bool Includes(int marker) => Array.IndexOf(all, marker) >= 0 || Array.IndexOf(any, marker) >= 0 || Array.IndexOf(present, marker) >= 0;

    public bool IsSame(QueryTerms other) =>
        includesSystems == other.includesSystems
        && all.AsSpan().SequenceEqual(other.all) && any.AsSpan().SequenceEqual(other.any) && none.AsSpan().SequenceEqual(other.none)
        && disabled.AsSpan().SequenceEqual(other.disabled) && present.AsSpan().SequenceEqual(other.present)
        && absent.AsSpan().SequenceEqual(other.absent);
}
