using System;
using System.Text.Json;

namespace Engine;

/// <summary>How values of a type are read, written and copied. See <see cref="StoredForms"/>.</summary>
public abstract class StoredForm<T>
{
    public abstract T Read(ref Utf8JsonReader json, StoredReader reader);

    /// <summary>
    /// Reads into an existing value. If it is a struct or an object that is stored inside its owner, fields that the text lacks keep their
    /// values.
    /// </summary>
    public virtual void ReadInto(ref T value, ref Utf8JsonReader json, StoredReader reader) => value = Read(ref json, reader);

    public abstract void Write(T value, StoredWriter writer);
    public virtual T Copy(T value, StoredCopier copier) => value;

    public virtual int NumberCount => 0;
    public virtual float GetNumber(ref T value, int index) => throw new NotSupportedException($"{typeof(T)} has no numbers to animate.");
    public virtual void SetNumber(ref T value, int index, float number) =>
        throw new NotSupportedException($"{typeof(T)} has no numbers to animate.");

    /// <summary>Sets a value from its numbers, such as x, y and z of a Vector3. Returns whether the value has changed.</summary>
    public virtual bool SetNumbers(ref T value, ReadOnlySpan<float> numbers)
    {
        bool isNew = false;
        for (int i = 0; i < numbers.Length; i++)
        {
            float before = GetNumber(ref value, i);
            SetNumber(ref value, i, numbers[i]);
            isNew |= !GetNumber(ref value, i).Equals(before);
        }
        return isNew;
    }
}
