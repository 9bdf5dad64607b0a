using System;

namespace Engine;

/// <summary>
/// Gives a partial class or struct an entry in the type table, so that files can contain it. Its public fields are stored, in order.
/// On a private field or method: adds it to the entry. Stored names don't include a leading underscore.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Field | AttributeTargets.Method, Inherited = false)]
public sealed class StoredAttribute : Attribute
{
    /// <summary>
    /// For a struct of numbers: its arrays are stored as a copy of their memory, which is fast.
    /// The struct's fields must never change, or older files can't be read.
    /// </summary>
    public bool asBytes { get; set; }

    /// <summary>
    /// For a component's field: animations write it directly instead of using its property, which would notify listeners or cost too much.
    /// Afterwards the component is notified if it implements <see cref="IAnimated"/>.
    /// </summary>
    public bool isQuiet { get; set; }
}

/// <summary>A public field that isn't stored.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NotStoredAttribute : Attribute;

/// <summary>A former name of the field, so that older files can still be read.</summary>
[AttributeUsage(AttributeTargets.Field, AllowMultiple = true)]
public sealed class FormerNameAttribute(string name) : Attribute
{
    public string Name => name;
}

/// <summary>
/// Stores a plain object by reference: it keeps its concrete type, and fields that refer to the same object still do so after loading or
/// copying. Other plain objects belong to a single owner. On a class: for all fields whose type is this class or derived from it.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Class)]
public sealed class SharedAttribute : Attribute;
