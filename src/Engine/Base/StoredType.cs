using System;
using System.Collections.Generic;
using System.IO;
using System.Text.Json;

namespace Engine;

/// <summary>An entry in the type table: creates, reads, writes and copies objects of one type and calls their methods by name.</summary>
public abstract class StoredType
{
    protected StoredType(string fullName, Type type, Type? baseType)
    {
        FullName = fullName;
        Type = type;
        Base = baseType == null ? null : TypeTable.Get(baseType);
    }

    public string FullName { get; }
    public Type Type { get; }

    /// <summary>The type table's entry for the nearest base class that is marked [Stored]; null if there is none.</summary>
    public StoredType? Base { get; }

    /// <summary>All stored fields, those of the base classes first.</summary>
    public IReadOnlyList<StoredField> Fields => AllFields;
    protected StoredField[] AllFields = [];

    public abstract bool IsAbstract { get; }

    /// <summary>A new object with the initial values of its fields.</summary>
    public abstract object Create();

    /// <summary>Copies the stored fields, including those of the base classes. Both objects must be of this type.</summary>
    public abstract void Copy(object from, object to, StoredCopier copier);

    /// <summary>Calls a method, or sets a property or field, by name. Returns false if no such member accepts the argument.</summary>
    public abstract bool Call(object target, string method, in CallArgument argument);

    /// <summary>Reads the fields that the text contains. All others keep their values.</summary>
    public abstract void Read(object target, ref Utf8JsonReader json, StoredReader reader);

    /// <summary>Writes "name": value for each field. The caller starts and ends the JSON object.</summary>
    public abstract void Write(object target, StoredWriter writer);

    /// <param name="name">The field's name, or a former one.</param>
    public StoredField? FindField(string name)
    {
        foreach (StoredField field in AllFields)
            if (field.IsNamed(name)) return field;
        return null;
    }

    internal abstract bool ReadField(object target, ref Utf8JsonReader json, StoredReader reader);
}

public delegate void CopyFields<T>(ref T from, ref T to, StoredCopier copier);

public delegate bool CallMethod<T>(T target, string method, in CallArgument argument);

public sealed class StoredType<T> : StoredType
{
    readonly Func<T>? _create;
    readonly CopyFields<T>? _copy;
    readonly CallMethod<T>? _call;
    readonly StoredField<T>[] _fields;

    /// <summary>Called by generated code. For abstract classes, create is null.</summary>
    public StoredType(string fullName, Type? baseType, Func<T>? create, CopyFields<T>? copy, CallMethod<T>? call, StoredField<T>[] fields)
        : base(fullName, typeof(T), baseType)
    {
        _create = create;
        _copy = copy;
        _call = call;
        _fields = fields;
        AllFields = Base == null ? fields : [.. Base.Fields, .. fields];
    }

    public override bool IsAbstract => _create == null;
    public override object Create() => CreateTyped()!;
    public T CreateTyped() => _create == null ? throw new InvalidOperationException($"{FullName} is abstract.") : _create();

    public override void Copy(object from, object to, StoredCopier copier)
    {
        Base?.Copy(from, to, copier);
        if (_copy == null) return;
        T source = (T)from, target = (T)to;
        _copy(ref source, ref target, copier);
    }

    public void Copy(ref T from, ref T to, StoredCopier copier) => _copy?.Invoke(ref from, ref to, copier);

    public override bool Call(object target, string method, in CallArgument argument) =>
        _call != null && _call((T)target, method, argument) || Base != null && Base.Call(target, method, argument);

    public override void Read(object target, ref Utf8JsonReader json, StoredReader reader)
    {
        var typed = (T)target;
        Read(ref typed, ref json, reader);
    }

    /// <summary>Passes the target by reference, so that a struct isn't copied.</summary>
    public void Read(ref T target, ref Utf8JsonReader json, StoredReader reader)
    {
        if (json.TokenType != JsonTokenType.StartObject) throw new FormatException($"a {FullName} is expected, not {json.TokenType}");
        while (json.Read() && json.TokenType == JsonTokenType.PropertyName)
            if (!ReadField(ref target, ref json, reader) && (Base == null || !Base.ReadField(target!, ref json, reader)))
                SkipUnknown(ref json, reader);
    }

    internal override bool ReadField(object target, ref Utf8JsonReader json, StoredReader reader)
    {
        var typed = (T)target;
        return ReadField(ref typed, ref json, reader) || Base != null && Base.ReadField(target, ref json, reader);
    }

    bool ReadField(ref T target, ref Utf8JsonReader json, StoredReader reader)
    {
        foreach (StoredField<T> field in _fields)
        {
            if (!field.IsNamed(ref json)) continue;
            json.Read();
            long start = json.TokenStartIndex;
            try
            {
                field.Read(ref target, ref json, reader);
            }
            catch (Exception exception) when (exception
                is InvalidOperationException or FormatException or OverflowException or ArgumentException)
            {
                throw new InvalidDataException($"{FullName}.{field.Name}: {exception.Message}", exception);
            }
            if (!typeof(T).IsValueType) reader.FieldRead(target!, field, start, json.BytesConsumed);
            return true;
        }
        return false;
    }

    /// <summary>Skips a field that the type lacks. Names that start with $ belong to the file format, so they aren't reported.</summary>
    void SkipUnknown(ref Utf8JsonReader json, StoredReader reader)
    {
        string name = json.GetString()!;
        if (!name.StartsWith('$')) reader.UnknownField(this, name);
        json.Skip();
    }

    public override void Write(object target, StoredWriter writer)
    {
        Base?.Write(target, writer);
        var typed = (T)target;
        Write(ref typed, writer);
    }

    public void Write(ref T target, StoredWriter writer)
    {
        foreach (StoredField<T> field in _fields)
        {
            writer.Json.WritePropertyName(field.Name);
            field.Write(ref target, writer);
        }
    }
}
