using System;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Reads the values that depend on the file format: references, and blobs (arrays of numbers that are stored outside of the JSON text).
/// </summary>
public abstract class StoredReader
{
    /// <summary>
    /// Returns the engine object or shared object (see <see cref="SharedAttribute"/>) that a reference leads to, or null.
    /// How a reference is written in JSON depends on the file format.
    /// </summary>
    public abstract object? ReadReference(ref Utf8JsonReader json, Type type);

    /// <summary>Returns the bytes of an array, to which a JSON object such as {"$blob": ...} refers.</summary>
    /// <param name="stride">Size of an element in bytes. The number of bytes is a multiple of it.</param>
    public abstract ReadOnlySpan<byte> ReadBlob(ref Utf8JsonReader json, int stride);

    /// <summary>Called when the file has a field that the type lacks.</summary>
    public abstract void UnknownField(StoredType type, string name);

    /// <summary>
    /// Called when an object that is stored inside its owner has been read, so that the reader can call its <see cref="IStoredHooks"/>.
    /// </summary>
    public virtual void OwnedRead(object value) { }

    /// <summary>
    /// Called when a field of a class has been read, with the range of its value in the JSON text, so that it can be read again later.
    /// </summary>
    public virtual void FieldRead(object owner, StoredField field, long start, long end) { }
}

/// <summary>
/// Writes the values that depend on the file format: references, and blobs (arrays of numbers that are stored outside of the JSON text).
/// </summary>
public abstract class StoredWriter
{
    /// <summary>The JSON writer that receives the fields of the object that is being stored.</summary>
    public Utf8JsonWriter Json { get; protected set; } = null!;

    /// <summary>Writes a reference to an object, and makes sure that the object is stored, too.</summary>
    public abstract void WriteReference(object? target);
    public abstract void WriteBlob(ReadOnlySpan<byte> bytes, int stride);
}

/// <summary>Decides what references in copied objects refer to.</summary>
public abstract class StoredCopier
{
    /// <summary>
    /// Returns the object to which a copied reference leads: the copy of the original object if it is copied in the same operation,
    /// otherwise the original itself.
    /// </summary>
    public abstract Object Remap(Object original);

    /// <summary>
    /// Returns the copy of a shared object, see <see cref="SharedAttribute"/>. Fields that refer to the same object and are copied in the
    /// same operation get the same copy.
    /// </summary>
    public abstract object RemapShared(object original);

    /// <summary>
    /// Called when an object that is stored inside its owner has been copied, so that the copy's <see cref="IStoredHooks"/> can be called.
    /// </summary>
    public virtual void OwnedCopied(object copy) { }

    public T? Reference<T>(T? original) where T : Object => original is null ? null : (T)Remap(original);
}
