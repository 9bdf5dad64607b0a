using System.Collections.Generic;

namespace Norq.Utils;

/// <summary>Lends lists, always empty; they keep the room they grew to.</summary>
public static class ListPool<T>
{
    public static List<T> Alloc()
    {
        List<T> list = ObjectPool.Instance.Alloc<List<T>>();
        list.Clear();
        return list;
    }

    public static void Release(List<T> list)
    {
        list.Clear();
        ObjectPool.Instance.Release(list);
    }
}

/// <summary>As <see cref="ListPool{T}"/>, for maps.</summary>
public static class DictionaryPool<K, V> where K : notnull
{
    public static Dictionary<K, V> Alloc()
    {
        Dictionary<K, V> map = ObjectPool.Instance.Alloc<Dictionary<K, V>>();
        map.Clear();
        return map;
    }

    public static void Release(Dictionary<K, V> map)
    {
        map.Clear();
        ObjectPool.Instance.Release(map);
    }
}

/// <summary>As <see cref="ListPool{T}"/>, for sets.</summary>
public static class HashSetPool<T>
{
    public static HashSet<T> Alloc()
    {
        HashSet<T> set = ObjectPool.Instance.Alloc<HashSet<T>>();
        set.Clear();
        return set;
    }

    public static void Release(HashSet<T> set)
    {
        set.Clear();
        ObjectPool.Instance.Release(set);
    }
}
