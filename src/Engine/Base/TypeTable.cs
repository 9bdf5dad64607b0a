using System;
using System.Collections.Concurrent;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// All types that stored files can refer to by name, or whose methods can be called by name.
/// Generated code fills the table when an assembly is first used.
/// </summary>
public static class TypeTable
{
    static readonly ConcurrentDictionary<string, Func<StoredType>> s_makers = new();
    static readonly ConcurrentDictionary<string, StoredType> s_byName = new();
    static readonly ConcurrentDictionary<Type, StoredType?> s_byType = new();

    /// <summary>The full names of all types in the table.</summary>
    public static ICollection<string> Names => s_makers.Keys;

    /// <summary>Finds a type by its full name, as in "Engine.UI.Image". Returns null if it has no entry.</summary>
    public static StoredType? Find(string fullName)
    {
        if (s_byName.TryGetValue(fullName, out StoredType? type)) return type;
        return s_makers.TryGetValue(fullName, out Func<StoredType>? maker) ? s_byName.GetOrAdd(fullName, maker()) : null;
    }

    /// <summary>Returns null if the type has no entry.</summary>
    public static StoredType? Find(Type type)
    {
        if (!s_byType.TryGetValue(type, out StoredType? found)) s_byType[type] = found = Find(type.FullName!);
        return found;
    }

    public static StoredType Get(Type type) => Find(type)
        ?? throw new InvalidOperationException($"{type.FullName} has no entry in the type table: mark it [Stored].");

    /// <summary>Called by generated code.</summary>
    public static void Add(string fullName, Func<StoredType> maker) => s_makers[fullName] = maker;
}
