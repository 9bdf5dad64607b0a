using System.Collections.Generic;

namespace Norq.Utils;

/// <summary>Lends empty lists, which keep the capacity that they have reached.</summary>
public static class ListPool<T>
{
    public static List<T> Alloc() => CollectionPool<List<T>, T>.Alloc();
    public static void Release(List<T> list) => CollectionPool<List<T>, T>.Release(list);
}

/// <summary>Like <see cref="ListPool{T}"/>, for dictionaries.</summary>
public static class DictionaryPool<K, V> where K : notnull
{
    public static Dictionary<K, V> Alloc() => CollectionPool<Dictionary<K, V>, KeyValuePair<K, V>>.Alloc();
    public static void Release(Dictionary<K, V> map) => CollectionPool<Dictionary<K, V>, KeyValuePair<K, V>>.Release(map);
}

/// <summary>Like <see cref="ListPool{T}"/>, for sets.</summary>
public static class HashSetPool<T>
{
    public static HashSet<T> Alloc() => CollectionPool<HashSet<T>, T>.Alloc();
    public static void Release(HashSet<T> set) => CollectionPool<HashSet<T>, T>.Release(set);
}

/// <summary>
/// Clears collections both when they are returned and when they are lent, because faulty code may change a collection after returning it.
/// </summary>
static class CollectionPool<C, T> where C : class, ICollection<T>, new()
{
    public static C Alloc()
    {
        C collection = ObjectPool.Instance.Alloc<C>();
        collection.Clear();
        return collection;
    }

    public static void Release(C collection)
    {
        collection.Clear();
        ObjectPool.Instance.Release(collection);
    }
}
