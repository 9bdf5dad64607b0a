using System;
using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>A field in the type table.</summary>
public abstract class StoredField(string name, Type type, string[] formerNames)
{
    /// <summary>The name in UTF-8, as in files, for fast comparison.</summary>
    readonly byte[] _text = Encoding.UTF8.GetBytes(name);

    public string Name => name;
    public Type Type => type;

    /// <summary>How many numbers the value consists of, for animation: 1 for a float, 3 for a Vector3, 0 if it can't be animated.</summary>
    public abstract int NumberCount { get; }
    public abstract float GetNumber(object owner, int index);
    public abstract void SetNumber(object owner, int index, float value);
    /// <summary>
    /// Sets the value from its numbers, such as x, y and z of a Vector3. Returns true if this changed the field without its property's
    /// setter, so that the owner must be notified.
    /// </summary>
    public abstract bool SetNumbers(object owner, ReadOnlySpan<float> values);

    /// <summary>
    /// Sets the field to a value that is read from JSON. Not for fields of a struct: this would only change a copy of the struct.
    /// </summary>
    public abstract void Read(object owner, ref Utf8JsonReader json, StoredReader reader);

    public bool IsNamed(string text) => text == name || Array.IndexOf(formerNames, text) >= 0;

    public bool IsNamed(ref Utf8JsonReader json)
    {
        if (json.ValueTextEquals(_text)) return true;
        foreach (string former in formerNames)
            if (json.ValueTextEquals(former)) return true;
        return false;
    }
}

public abstract class StoredField<TOwner>(string name, Type type, string[] formerNames) : StoredField(name, type, formerNames)
{
    public abstract void Read(ref TOwner owner, ref Utf8JsonReader json, StoredReader reader);
    public abstract void Write(ref TOwner owner, StoredWriter writer);

    public sealed override void Read(object owner, ref Utf8JsonReader json, StoredReader reader)
    {
        var typed = (TOwner)owner;
        Read(ref typed, ref json, reader);
    }
}

/// <summary>Returns a reference to a field of the owner. The owner is passed by reference so that structs aren't copied.</summary>
public delegate ref TField FieldAccess<TOwner, TField>(ref TOwner owner);

public sealed class StoredField<TOwner, TField>(string name, FieldAccess<TOwner, TField> access,
    StoredForm<TField> form, params string[] formerNames)
    : StoredField<TOwner>(name, typeof(TField), formerNames)
{
    /// <summary>Used by animations to set the field through its property. Null if they write the field directly.</summary>
    public Action<TOwner, TField>? setter { private get; init; }

    public override void Read(ref TOwner owner, ref Utf8JsonReader json, StoredReader reader) =>
        form.ReadInto(ref access(ref owner), ref json, reader);
    public override void Write(ref TOwner owner, StoredWriter writer) => form.Write(access(ref owner), writer);

    public override int NumberCount => form.NumberCount;

    public override float GetNumber(object owner, int index)
    {
        var typed = (TOwner)owner;
        return form.GetNumber(ref access(ref typed), index);
    }

    public override void SetNumber(object owner, int index, float value)
    {
        var typed = (TOwner)owner;
        form.SetNumber(ref access(ref typed), index, value);
    }

    public override bool SetNumbers(object owner, ReadOnlySpan<float> values)
    {
        var typed = (TOwner)owner;
        if (setter is null) return form.SetNumbers(ref access(ref typed), values);
        TField value = access(ref typed);
        if (form.SetNumbers(ref value, values)) setter(typed, value);
        return false;
    }
}
