/*
 * Numbers component types on first use and records how chunks store them. The first access to
 * TypeIndex for a type runs its static initializers, which call IndexOf; under the lock, this
 * returns the known number or lets Describe check the type and fill its array entries. Numbers
 * follow the order of first use, so they can differ from one run of the program to the next. Code
 * that has a number reads the arrays without the lock.
 */
using System;
using System.Collections.Generic;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Threading;

namespace Engine.Entities;

enum ComponentKind : byte { Plain, Managed, Buffer }

/// <summary>The component types that the process uses. Arrays are indexed by the type's number.</summary>
static class ComponentTypes
{
    /// <summary>Limited, because each archetype has a table with an entry for every type.</summary>
    public const int MAX = 1024;

    static readonly Lock s_gate = new();
    static readonly Dictionary<Type, int> s_indices = [];
    static readonly Type[] s_types = new Type[MAX];

    /// <summary>Bytes per entity in a chunk: none for tags, only a slot for managed components, only a header for buffers.</summary>
    public static readonly int[] size = new int[MAX];
    /// <summary>
    /// Size of one item for buffers, where size only counts the header. It is 1 for an empty
    /// struct, whose size entry is 0.
    /// </summary>
    public static readonly int[] elementSize = new int[MAX];
    public static readonly ComponentKind[] kind = new ComponentKind[MAX];
    public static readonly bool[] isEnableable = new bool[MAX];
    public static readonly bool[] isCleanup = new bool[MAX];

    public static string Name(int index) => s_types[index].Name;

    public static int IndexOf(Type type)
    {
        lock (s_gate)
        {
            if (s_indices.TryGetValue(type, out int index)) return index;
            // Starts at 1, so that entry 0 stays unused and 1023 is the last valid number.
            index = s_indices.Count + 1;
            if (index == MAX) throw new InvalidOperationException($"{type} is one component type too many: the maximum is {MAX - 1}");
            // Must come before Add: if Describe rejects the type, it isn't registered and the
            // number goes to the next type.
            Describe(type, index);
            s_indices.Add(type, index);
            return index;
        }
    }

    static unsafe void Describe(Type type, int index)
    {
        bool isManaged = typeof(IManagedComponent).IsAssignableFrom(type), isBuffer = typeof(IBufferElement).IsAssignableFrom(type);
        if (!isBuffer && !typeof(IComponent).IsAssignableFrom(type))
            throw new ArgumentException($"{type} is neither a component nor a buffer element");
        // Equal values mean a managed struct (both true) or an unmanaged class (both false).
        if (isManaged == type.IsValueType) throw new ArgumentException($"{type}: managed components must be classes, all others structs");
        // Chunks are native memory, where the garbage collector wouldn't see a reference.
        if (!isManaged && HoldsReferences(type))
            throw new ArgumentException($"{type} contains references, which only managed components can do");
        s_types[index] = type;
        kind[index] = isManaged ? ComponentKind.Managed : isBuffer ? ComponentKind.Buffer : ComponentKind.Plain;
        bool isEmpty = type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic).Length == 0;
        elementSize[index] = isManaged ? 0 : RuntimeHelpers.SizeOf(type.TypeHandle);
        size[index] = isManaged ? sizeof(int) : isBuffer ? sizeof(BufferHead) : isEmpty ? 0 : elementSize[index];
        isEnableable[index] = typeof(IEnableable).IsAssignableFrom(type);
        isCleanup[index] = typeof(ICleanup).IsAssignableFrom(type);
    }

    static bool HoldsReferences(Type type)
    {
        if (!type.IsValueType) return !type.IsPointer && !type.IsFunctionPointer;
        // Ends the recursion, which would otherwise not stop: a primitive such as int has an
        // instance field of its own type.
        if (type.IsPrimitive || type.IsEnum) return false;
        foreach (FieldInfo field in type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic))
            if (HoldsReferences(field.FieldType)) return true;
        return false;
    }
}

/// <summary>The number of a component type, from 1. It doesn't change while the process runs.</summary>
public static class TypeIndex<T>
{
    public static readonly int Value = ComponentTypes.IndexOf(typeof(T));
    /// <summary>
    /// Must stay below Value, because static initializers run in textual order.
    /// </summary>
    internal static readonly bool isTag = ComponentTypes.size[Value] == 0;
}
