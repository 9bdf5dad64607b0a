using System;
using System.Text.Json;

namespace Engine;

/// <summary>Reads values that depend on the file: references and blobs. Also gets callbacks while other values are read.</summary>
public abstract class StoredReader
{
    /// <summary>
    /// Returns the engine object or shared plain object that the value refers to, or null.
    /// The value can have any form that the file format allows.
    /// </summary>
    public abstract object? ReadReference(ref Utf8JsonReader json, Type type);

    /// <summary>Returns the bytes that an object {"$blob": ...} refers to: whole elements, each as large as the stride.</summary>
    public abstract ReadOnlySpan<byte> ReadBlob(ref Utf8JsonReader json, int stride);

    /// <summary>Called when the file has a field that the type lacks.</summary>
    public abstract void UnknownField(StoredType type, string name);

    /// <summary>Called when a plain object inside another one has been read, so that its hooks can be called.</summary>
    public virtual void OwnedRead(object value) { }

    /// <summary>
    /// Called after each field of a class, with the range of its value in the text, so that the reader can read it again later.
    /// </summary>
    public virtual void FieldRead(object owner, StoredField field, long start, long end) { }
}

/// <summary>Writes values that depend on the file: references and blobs.</summary>
public abstract class StoredWriter
{
    /// <summary>The JSON writer that receives the fields of the object that is being stored.</summary>
    public Utf8JsonWriter Json { get; protected set; } = null!;

    /// <summary>Writes a reference to an engine object or a shared plain object, and makes sure that the object is stored, too.</summary>
    public abstract void WriteReference(object? target);
    public abstract void WriteBlob(ReadOnlySpan<byte> bytes, int stride);
}

/// <summary>Decides what references in copied objects refer to.</summary>
public abstract class StoredCopier
{
    /// <summary>Returns the copy if the object is copied, too, else the object itself.</summary>
    public abstract Object Remap(Object original);

    /// <summary>Returns the copy of a shared plain object: the same one for all fields that refer to it.</summary>
    public abstract object RemapShared(object original);

    /// <summary>Called when a plain object inside another one has been copied, so that its hooks can be called.</summary>
    public virtual void OwnedCopied(object copy) { }

    public T? Reference<T>(T? original) where T : Object => original is null ? null : (T)Remap(original);
}
