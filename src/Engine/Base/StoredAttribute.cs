using System;

namespace Engine;

/// <summary>
/// Marks a partial class or struct that can be stored in files. Public fields are normally stored, except delegates and read-only fields.
/// On a private field: stores it, too, under its name without the leading underscore.
/// On a private method: allows calling it by its name.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Field | AttributeTargets.Method, Inherited = false)]
public sealed class StoredAttribute : Attribute
{
    /// <summary>
    /// For structs of numbers: whether arrays are stored as raw memory, which is fast. The struct's fields must then never change, or older
    /// files can't be read.
    /// </summary>
    public bool asBytes { get; set; }

    /// <summary>
    /// Whether animations write this field of a component directly, without the side effects of its property's setter. The component can
    /// react with <see cref="IAnimated"/>.
    /// </summary>
    public bool isQuiet { get; set; }
}

/// <summary>Marks a public field that isn't stored.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class NotStoredAttribute : Attribute;

/// <summary>A former name of the field, so that older files can still be read.</summary>
[AttributeUsage(AttributeTargets.Field, AllowMultiple = true)]
public sealed class FormerNameAttribute(string name) : Attribute
{
    public string Name => name;
}

/// <summary>
/// Stores an object by reference, so that several fields can share it and it keeps its concrete type. On a class: applies to all fields
/// whose type is this class or derived from it.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Class)]
public sealed class SharedAttribute : Attribute;
