using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;

namespace Norq.Utils;

/// <summary>A dictionary with a fixed capacity that removes the least recently used entry when it is full. Not thread-safe.</summary>
public sealed class LruCache<K, V>(int capacity) where K : notnull
{
    readonly Dictionary<K, LinkedListNode<(K key, V value)>> _entries = new(capacity);
    /// <summary>Starts with the least recently used entry.</summary>
    readonly LinkedList<(K key, V value)> _lru = new();

    public bool TryGetValue(K key, [MaybeNullWhen(false)] out V value)
    {
        if (!_entries.TryGetValue(key, out LinkedListNode<(K key, V value)>? node))
        {
            value = default;
            return false;
        }
        if (node != _lru.Last)
        {
            _lru.Remove(node);
            _lru.AddLast(node);
        }
        value = node.Value.value;
        return true;
    }

    /// <summary>
    /// Only for a key that <see cref="TryGetValue"/> didn't find:
    /// a full cache removes another entry without checking whether the key exists.
    /// </summary>
    public void Insert(K key, V value)
    {
        LinkedListNode<(K key, V value)> node;
        if (_entries.Count >= capacity)
        {
            node = _lru.First!;
            _lru.RemoveFirst();
            _entries.Remove(node.Value.key);
            node.Value = (key, value);
        }
        else
            node = new((key, value));
        _entries.Add(key, node);
        _lru.AddLast(node);
    }
}
