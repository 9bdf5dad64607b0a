using System;
using System.Collections;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using Engine;

namespace Norq.Utils;

/// <summary>
/// A dictionary that can be stored, as a list of its pairs. If a stored list contains a key twice, the first pair is used.
/// </summary>
[Stored]
public partial class GenericDictionary<TKey, TValue> : IDictionary<TKey, TValue>, IStoredHooks where TKey : notnull
{
    [Stored]
    public partial struct KeyValuePair
    {
        public TKey Key;
        public TValue Value;
    }

    [Stored] List<KeyValuePair> list = [];
    readonly Dictionary<TKey, TValue> dict = [];

    /// <summary>Whether the list that was loaded last contained a key twice, or a pair without a key.</summary>
    public bool keyCollision { get; private set; }
    /// <summary>Has no effect: the dictionary can always be changed.</summary>
    public bool IsReadOnly { get; set; }

    public virtual TValue this[TKey key]
    {
        get => dict[key];
        set => dict[key] = value;
    }

    public virtual ICollection<TKey> Keys => dict.Keys;
    public virtual ICollection<TValue> Values => dict.Values;
    public virtual int Count => dict.Count;

    public virtual void Add(TKey key, TValue value) => dict.Add(key, value);
    public virtual void Add(KeyValuePair<TKey, TValue> item) => Add(item.Key, item.Value);
    public virtual bool ContainsKey(TKey key) => dict.ContainsKey(key);
    public virtual bool Contains(KeyValuePair<TKey, TValue> item) =>
        dict.TryGetValue(item.Key, out TValue? value) && EqualityComparer<TValue>.Default.Equals(value, item.Value);
    public virtual bool Remove(TKey key) => dict.Remove(key);
    public virtual bool Remove(KeyValuePair<TKey, TValue> item) => Contains(item) && Remove(item.Key);
    public virtual bool TryGetValue(TKey key, [MaybeNullWhen(false)] out TValue value) => dict.TryGetValue(key, out value);

    public virtual void Clear()
    {
        dict.Clear();
        list.Clear();
    }

    public virtual void CopyTo(KeyValuePair<TKey, TValue>[] array, int arrayIndex)
    {
        if (array is null) throw new ArgumentException("The array cannot be null.");
        if (arrayIndex < 0) throw new ArgumentOutOfRangeException(null, "The starting array index cannot be negative.");
        if (array.Length - arrayIndex < Count) throw new ArgumentException("The destination array has fewer elements than the collection.");
        foreach (KeyValuePair<TKey, TValue> pair in dict) array[arrayIndex++] = pair;
    }

    public virtual IEnumerator<KeyValuePair<TKey, TValue>> GetEnumerator() => dict.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    void IStoredHooks.BeforeStore()
    {
        list.Clear();
        foreach (KeyValuePair<TKey, TValue> pair in dict) list.Add(new KeyValuePair { Key = pair.Key, Value = pair.Value });
    }

    void IStoredHooks.AfterLoad()
    {
        dict.Clear();
        keyCollision = false;
        foreach (KeyValuePair pair in list)
            if (pair.Key is null || !dict.TryAdd(pair.Key, pair.Value)) keyCollision = true;
    }
}
