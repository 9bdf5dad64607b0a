using System;
using System.Text.Json;

namespace Engine;

/// <summary>What the fields of an object need from the file that they are read from.</summary>
public abstract class StoredReader
{
    /// <summary>
    /// The engine object or shared plain object that the value names; null for none.
    /// The value may have any form that the file allows.
    /// </summary>
    public abstract object? ReadReference(ref Utf8JsonReader json, Type type);

    /// <summary>The bytes that an object {"$blob": ...} names. Their length is a multiple of the stride.</summary>
    public abstract ReadOnlySpan<byte> ReadBlob(ref Utf8JsonReader json, int stride);

    /// <summary>The file has a field that the type doesn't.</summary>
    public abstract void UnknownField(StoredType type, string name);

    /// <summary>A plain object inside another one is complete; its hooks are due.</summary>
    public virtual void OwnedRead(object value) { }

    /// <summary>
    /// Called after each field of a class, with the place of its value in the text, so that a reader may come back to it.
    /// </summary>
    public virtual void FieldRead(object owner, StoredField field, long start, long end) { }
}

/// <summary>What the fields of an object need from the file that they are written to.</summary>
public abstract class StoredWriter
{
    /// <summary>Where the fields of the present object go.</summary>
    public Utf8JsonWriter Json { get; protected set; } = null!;

    /// <summary>Writes the name of an engine object or of a shared plain object, and sees to it that the object is stored.</summary>
    public abstract void WriteReference(object? target);
    public abstract void WriteBlob(ReadOnlySpan<byte> bytes, int stride);
}

/// <summary>Says where references of copied objects lead.</summary>
public abstract class StoredCopier
{
    /// <summary>The copy of an object that is copied too, else the object itself.</summary>
    public abstract Object Remap(Object original);

    /// <summary>The copy of a shared plain object: the same one for each field that names it.</summary>
    public abstract object RemapShared(object original);

    /// <summary>A plain object inside another one is complete; its hooks are due.</summary>
    public virtual void OwnedCopied(object copy) { }

    public T? Reference<T>(T? original) where T : Object => original is null ? null : (T)Remap(original);
}
