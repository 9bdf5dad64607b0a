using System;
using System.Buffers.Binary;
using System.Collections.Generic;
using System.Text;
using Norq.Utils;

namespace Norq.Lua;

/// <summary>
/// Process-wide indices of the types that scripts can use, and per-thread scratch buffers for passing strings and bytes.
/// </summary>
public static class Buffers
{
    const int PAGE = 4096;

    [ThreadStatic] static byte[]? t_bytes;
    [ThreadStatic] static StringBuilder? t_builder;
    [ThreadStatic] static LruCache<UInt128, string>? t_strings;
    [ThreadStatic] static Dictionary<(Type, Type), bool>? t_assignable;

    static readonly Dictionary<Type, int> s_indices = [];
    static readonly List<Type> s_types = [];
    static readonly ulong s_seed = (ulong)Random.Shared.NextInt64();

    static class TypeIndex<T>
    {
        public static readonly int Value = GetTypeIndex(typeof(T));
    }

    /// <summary>Returns a type's index, counted from 0 in the order of first requests. It is the same in all Lua states.</summary>
    public static int GetTypeIndex(Type type)
    {
        lock (s_types)
        {
            if (s_indices.TryGetValue(type, out int index)) return index;
            index = s_types.Count;
            s_indices.Add(type, index);
            s_types.Add(type);
            return index;
        }
    }

    public static int GetTypeIndex<T>() => TypeIndex<T>.Value;

    public static Type GetType(int index)
    {
        lock (s_types) return s_types[index];
    }

    public static bool IsAssignable(Type from, Type to)
    {
        t_assignable ??= [];
        if (!t_assignable.TryGetValue((from, to), out bool answer)) t_assignable[(from, to)] = answer = to.IsAssignableFrom(from);
        return answer;
    }

    /// <summary>Returns this thread's scratch array with at least this length. Its content is valid until the thread's next call.</summary>
    public static byte[] Get(int length)
    {
        byte[]? bytes = t_bytes;
        if (bytes != null && bytes.Length >= length) return bytes;
        if (length == 0) return [];

        int size = Math.Max(bytes?.Length ?? 0, 1);
        while (size < Math.Min(length, PAGE)) size *= 2;
        int missing = Math.Max(length, size) - size;
        return t_bytes = new byte[Math.Min((long)size + (missing + (long)PAGE - 1) / PAGE * PAGE, Array.MaxLength)];
    }

    public static StringBuilder GetStrBuilder() => t_builder ??= new StringBuilder();

    /// <summary>Decodes UTF-8 bytes. Returns a cached string if this thread has recently decoded the same bytes.</summary>
    public static string GetInternStr(ReadOnlySpan<byte> bytes)
    {
        LruCache<UInt128, string> strings = t_strings ??= new LruCache<UInt128, string>(Context.MAX_INTERN_STR_CACHE_CAPACITY);
        UInt128 key = Hash(bytes);
        if (!strings.TryGetValue(key, out string? text))
        {
            text = Encoding.UTF8.GetString(bytes);
            strings.Insert(key, text);
        }
        return text;
    }

    /// <summary>A 128-bit hash with a random seed per process, which makes it hard to craft strings that collide.</summary>
    static UInt128 Hash(ReadOnlySpan<byte> bytes)
    {
        ulong low = s_seed ^ (ulong)bytes.Length, high = ~s_seed;
        for (; bytes.Length >= 8; bytes = bytes[8..]) Mix(ref low, ref high, BinaryPrimitives.ReadUInt64LittleEndian(bytes));

        Span<byte> rest = stackalloc byte[8];
        rest.Clear();
        bytes.CopyTo(rest);
        Mix(ref low, ref high, BinaryPrimitives.ReadUInt64LittleEndian(rest));
        return new UInt128(high, low);
    }

    static void Mix(ref ulong low, ref ulong high, ulong word)
    {
        ulong top = Math.BigMul(low ^ word, 0x9E3779B97F4A7C15, out ulong bottom);
        ulong top2 = Math.BigMul(high + word, 0xD6E8FEB86659FD93, out ulong bottom2);
        low = top ^ bottom ^ s_seed;
        high = top2 ^ bottom2 ^ low;
    }
}
