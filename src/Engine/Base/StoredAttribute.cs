using System;

namespace Engine;

/// <summary>
/// On a partial class or struct: it has an entry in the type table and can stand in stored files. Stored are its public fields, in order.
/// On a private field or method: it belongs to the entry too. A leading underscore is no part of a stored name.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Field | AttributeTargets.Method, Inherited = false)]
public sealed class StoredAttribute : Attribute
{
    /// <summary>
    /// For a struct of numbers: an array of it is stored as it stands in memory, which is fast.
    /// Its fields must stay as they are for ever.
    /// </summary>
    public bool asBytes { get; set; }

    /// <summary>
    /// For a component's field: animations write past its property, which would tell listeners or cost too much.
    /// The component then hears of it as an <see cref="IAnimated"/>.
    /// </summary>
    public bool isQuiet { get; set; }
}

/// <summary>A public field that isn't stored.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NotStoredAttribute : Attribute;

/// <summary>Files that know the field by an older name can still be read.</summary>
[AttributeUsage(AttributeTargets.Field, AllowMultiple = true)]
public sealed class FormerNameAttribute(string name) : Attribute
{
    public string Name => name;
}

/// <summary>
/// A plain object in this field keeps its concrete type, and fields that name the same one still do after loading and after copying.
/// Without the mark a plain object belongs to its owner alone. On a class it marks all fields of that class and of those derived from it.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Class)]
public sealed class SharedAttribute : Attribute;
