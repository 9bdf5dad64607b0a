using System;

namespace Engine;

/// <summary>
/// Marks a partial class or struct that can be stored in files. Its public fields are normally stored, but not delegates and read-only
/// fields. Private fields are only stored if they have this attribute, too; their stored names have no leading underscore. A private method
/// with this attribute can be called by its name.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Field | AttributeTargets.Method, Inherited = false)]
public sealed class StoredAttribute : Attribute
{
    /// <summary>
    /// For a struct that consists of numbers: arrays of it are stored as a copy of their memory, which is fast. The struct's fields must
    /// never change, or older files can't be read.
    /// </summary>
    public bool asBytes { get; set; }

    /// <summary>
    /// For a component's field: whether animations write the field directly, without calling the setter of its property. This avoids side
    /// effects of the setter, such as events. The component can implement <see cref="IAnimated"/> to react to the new value.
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
/// Stores an object by reference although it isn't an engine object: it keeps its concrete type, and fields that refer to the same object
/// still do so after loading or copying. Without this attribute, each field gets an object of its own. On a class: applies to all fields
/// whose type is this class or derived from it.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Class)]
public sealed class SharedAttribute : Attribute;
