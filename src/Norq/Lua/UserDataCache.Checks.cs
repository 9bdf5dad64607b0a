using System;
using System.Runtime.CompilerServices;
using static Norq.Lua.FFI;

namespace Norq.Lua;

// Conversion of Lua values to C# values.
public sealed unsafe partial class UserDataCache
{
    /// <summary>Returns the object of type T at the index; throws if there is none.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public T CheckReference<T>(nint L, int index) where T : class
    {
        Userdata* block = luaNQ_touserdata(L, index);
        if (block != null)
        {
            Slot[] slots = _slots;
            if ((uint)block->Id < (uint)slots.Length)
            {
                ref Slot slot = ref slots[block->Id];
                if (slot.Generation == block->Generation && slot.Value is T value && !slot.IsCopy) return value;
            }
        }
        throw ReferenceMismatch(L, index, typeof(T));
    }

    /// <summary>Returns the C# value at the index. It may be stored as a table of numbers, or as a userdata that owns a copy.</summary>
    public T CheckValue<T>(nint L, int index) where T : struct
    {
        if (TryCheckTable(L, index, out T value)) return value;
        Userdata* block = luaNQ_touserdata(L, index);
        if (block != null && IsOwner(block) && _slots[block->Id] is { IsCopy: true, Value: T copy }) return copy;
        throw lua_type(L, index) == Types.USERDATA ? Undefined(typeof(T).Name) : Mismatch(L, index, typeof(T));
    }

    /// <summary>
    /// Returns the C# value or object at the index, stored as a table of numbers or as a userdata. T can be a class or a value type.
    /// </summary>
    public T Check<T>(nint L, int index)
    {
        if (TryCheckTable(L, index, out T value)) return value;
        if (lua_type(L, index) != Types.USERDATA) throw Mismatch(L, index, typeof(T));

        Userdata* block = luaNQ_touserdata(L, index);
        if (block == null || !IsOwner(block) || _slots[block->Id].Value is not { } held) throw Undefined(typeof(T).Name);
        bool fits = held is T && _slots[block->Id].IsCopy == typeof(T).IsValueType;
        return fits ? (T)held : throw Expected(typeof(T).Name, held.GetType().Name);
    }

    /// <summary>Throws unless the value is a table of exactly this type.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Assert<T>(nint L, int index)
    {
        if (luaNQ_checktindex(L, index, out int typeIndex) != 0
            || typeIndex != Buffers.GetTypeIndex<T>() || lua_type(L, index) != Types.TABLE)
            throw Mismatch(L, index, typeof(T));
    }

    /// <summary>Writes a C# value into the existing Lua table or userdata at the index.</summary>
    public void Set<T>(nint L, int index, T value) where T : struct
    {
        string name = typeof(T).Name;
        switch (lua_type(L, index))
        {
            case Types.TABLE:
                Type type = Stack.CheckType(L, index);
                if (type != typeof(T)) throw Expected(type.Name, name);
                if (_valueSerializers[Buffers.GetTypeIndex<T>()] is not Serializer<T> serializer) throw Expected(name, "TABLE");
                serializer.Set(L, index, value);
                break;
            case Types.USERDATA:
                Userdata* block = luaNQ_touserdata(L, index);
                if (block == null || !IsOwner(block) || _slots[block->Id].Value is not { } held) throw Undefined(name);
                if (!_slots[block->Id].IsCopy)
                    throw new LuaException($"makes no sense to set the value of reference userdata ({held.GetType().Name}).");
                if (held is not T) throw Expected(held.GetType().Name, name);
                Unsafe.Unbox<T>(held) = value; // changes the box in place, as only this userdata refers to it
                break;
            default:
                throw Expected(name, lua_type(L, index).ToString());
        }
    }

    /// <summary>Calls ToString on the C# object or value at the index. Returns null for Lua's own values, such as strings.</summary>
    public string? CheckUserdataToStr(nint L, int index)
    {
        if (lua_type(L, index) == Types.TABLE)
            return TryGetValueSerializer(L, index, out Serializer? serializer) ? serializer!.CheckBoxed(L, index).ToString() : null;
        Userdata* block = luaNQ_touserdata(L, index);
        return block != null && IsOwner(block) ? _slots[block->Id].Value?.ToString() : null;
    }

    bool TryCheckTable<T>(nint L, int index, out T value)
    {
        value = default!;
        if (lua_type(L, index) != Types.TABLE || !TryGetValueSerializer(L, index, out Serializer? found)) return false;
        if (found is not Serializer<T> serializer) return false;
        value = serializer.Check(L, index);
        return true;
    }

    LuaException ReferenceMismatch(nint L, int index, Type type)
    {
        Userdata* block = luaNQ_touserdata(L, index);
        if (block == null || block->Generation == 0 || !CheckId(block->Id)) return Mismatch(L, index, type);
        Slot slot = _slots[block->Id];
        bool held = slot.Generation == block->Generation && slot.Value != null && !slot.IsCopy;
        return Expected(type.Name, held ? slot.Value!.GetType().Name : "NIL");
    }

    static LuaException Mismatch(nint L, int index, Type type)
    {
        bool isBound = luaNQ_checktindex(L, index, out int typeIndex) == 0;
        return Expected(type.Name, isBound ? Buffers.GetType(typeIndex).Name : lua_type(L, index).ToString());
    }

    static LuaException Expected(string expected, string got) => new($"{expected} expected, got {got}.");
    static LuaException Undefined(string expected) => new($"{expected} expected, got undefined userdata.");
}
