/*
 * Handles fields that hold objects or structs. ReferenceForm and SharedForm leave the work to the
 * reader, writer and copier, which deal in references, whereas OwnedForm and StructForm put the
 * value's fields inside the owner's JSON through its StoredType. ConvertedForm turns an object
 * into another type and passes that to a second form. Reading into an existing value keeps what
 * the text lacks, so callers that want this must use ReadInto instead of Read.
 */
using System;
using System.Text.Json;

namespace Engine;

sealed class ReferenceForm<T> : StoredForm<T> where T : Object
{
    public override T Read(ref Utf8JsonReader json, StoredReader reader) => (T)reader.ReadReference(ref json, typeof(T))!;
    public override void Write(T value, StoredWriter writer) => writer.WriteReference(value);
    public override T Copy(T value, StoredCopier copier) => copier.Reference(value)!;
}

sealed class SharedForm<T> : StoredForm<T> where T : class
{
    public override T Read(ref Utf8JsonReader json, StoredReader reader) => (T)reader.ReadReference(ref json, typeof(T))!;
    public override void Write(T value, StoredWriter writer) => writer.WriteReference(value);
    public override T Copy(T value, StoredCopier copier) => value == null ? null! : (T)copier.RemapShared(value);
}

sealed class OwnedForm<T>(Func<StoredType>? entry) : StoredForm<T> where T : class
{
    StoredType<T>? _type;
    /// <summary>
    /// Looked up at first use, so that a form can be created before the type's description is
    /// available. A given entry takes precedence over the type table.
    /// </summary>
    StoredType<T> Type => _type ??= (StoredType<T>)(entry?.Invoke() ?? TypeTable.Get(typeof(T)));

    public override T Read(ref Utf8JsonReader json, StoredReader reader)
    {
        if (json.TokenType == JsonTokenType.Null) return null!;
        // Read and ReadInto call each other, but this ends after one step: ReadInto only comes
        // back here for a null value or a null token, and both are ruled out by now.
        T value = Type.CreateTyped();
        ReadInto(ref value, ref json, reader);
        return value;
    }

    public override void ReadInto(ref T value, ref Utf8JsonReader json, StoredReader reader)
    {
        if (value == null || json.TokenType == JsonTokenType.Null)
        {
            value = Read(ref json, reader);
            return;
        }
        Type.Read(ref value, ref json, reader);
        // Reported only after the object's own fields have been read. Objects created by Read pass
        // through here, too.
        reader.OwnedRead(value);
    }

    public override void Write(T value, StoredWriter writer)
    {
        if (value == null)
        {
            writer.Json.WriteNullValue();
            return;
        }
        (value as IStoredHooks)?.BeforeStore();
        writer.Json.WriteStartObject();
        Type.Write(value, writer);
        writer.Json.WriteEndObject();
    }

    public override T Copy(T value, StoredCopier copier)
    {
        if (value == null) return null!;
        (value as IStoredHooks)?.BeforeStore();
        T copy = Type.CreateTyped();
        Type.Copy(value, copy, copier);
        // The copier is told last, when the copy's fields are filled.
        copier.OwnedCopied(copy);
        return copy;
    }
}

sealed class StructForm<T>(Func<StoredType>? entry) : StoredForm<T> where T : struct
{
    StoredType<T>? _type;
    StoredType<T> Type => _type ??= (StoredType<T>)(entry?.Invoke() ?? TypeTable.Get(typeof(T)));

    public override T Read(ref Utf8JsonReader json, StoredReader reader)
    {
        T value = Type.CreateTyped();
        Type.Read(ref value, ref json, reader);
        return value;
    }

    public override void ReadInto(ref T value, ref Utf8JsonReader json, StoredReader reader) => Type.Read(ref value, ref json, reader);

    public override void Write(T value, StoredWriter writer)
    {
        writer.Json.WriteStartObject();
        Type.Write(ref value, writer);
        writer.Json.WriteEndObject();
    }

    public override T Copy(T value, StoredCopier copier)
    {
        // The assignment copies all fields, so references still point to the original's objects.
        // Type.Copy then gets both structs by reference and can replace such fields in the copy.
        T copy = value;
        Type.Copy(ref value, ref copy, copier);
        return copy;
    }
}

sealed class ConvertedForm<T, TStored>(StoredForm<TStored> form, Func<T, TStored> store, Func<TStored, T> load)
    : StoredForm<T> where T : class
{
    public override T Read(ref Utf8JsonReader json, StoredReader reader) =>
        json.TokenType == JsonTokenType.Null ? null! : load(form.Read(ref json, reader));

    public override void ReadInto(ref T value, ref Utf8JsonReader json, StoredReader reader)
    {
        if (value == null || json.TokenType == JsonTokenType.Null)
        {
            value = Read(ref json, reader);
            return;
        }
        // Converts the current value first, so that fields missing in the text survive. A
        // RectOffset of 1, 2, 3, 4 whose text only sets left to 5 becomes 5, 2, 3, 4. The field
        // gets the object that load returns; the previous object isn't changed.
        TStored stored = store(value);
        form.ReadInto(ref stored, ref json, reader);
        value = load(stored);
    }

    public override void Write(T value, StoredWriter writer)
    {
        if (value == null) writer.Json.WriteNullValue();
        else form.Write(store(value), writer);
    }

    /// <summary>
    /// Copies by converting there and back. The copier takes no part, so store and load alone
    /// decide what the copy shares with the original.
    /// </summary>
    public override T Copy(T value, StoredCopier copier) => value == null ? null! : load(store(value));
}
