using System;
using System.Text.Json;

namespace Engine;

/// <summary>How values of a type are read, written and copied. See <see cref="StoredForms"/>.</summary>
public abstract class StoredForm<T>
{
    public abstract T Read(ref Utf8JsonReader json, StoredReader reader);
    public abstract void Write(T value, StoredWriter writer);
    public virtual T Copy(T value, StoredCopier copier) => value;

    public virtual int NumberCount => 0;
    public virtual float GetNumber(ref T value, int index) => throw new NotSupportedException($"{typeof(T)} has no numbers to animate.");
    public virtual void SetNumber(ref T value, int index, float number) => throw new NotSupportedException($"{typeof(T)} has no numbers to animate.");

    public virtual void SetNumbers(ref T value, ReadOnlySpan<float> numbers)
    {
        for (int i = 0; i < numbers.Length; i++) SetNumber(ref value, i, numbers[i]);
    }
}
