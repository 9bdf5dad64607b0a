using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>
/// Passes C# objects to one Lua state as userdata, and converts them back. If an object is passed again, its existing userdata is reused.
/// </summary>
public sealed unsafe partial class UserDataCache
{
    struct Slot
    {
        public object? Value; // the object, or the boxed copy of a value; null while the id is free
        public int Generation; // changes with each owner of the id, so that a late release or an old userdata can't affect the next owner
        public bool IsCopy;
    }

    readonly Context _context;
    readonly int _registry; // a Lua table with weak values: id -> userdata
    Slot[] _slots = new Slot[64];
    int _handlesMaxId; // the lowest id that was never used
    readonly Stack<int> _handles = new(); // released ids
    readonly Dictionary<object, int> _referenceRegistryIds = new(ReferenceEqualityComparer.Instance);

    SparseList<int> _instanceMetatables;
    SparseList<Serializer> _valueSerializers;
    SparseList<BoxCopier> _copiedValues;

    internal UserDataCache(Context context)
    {
        _context = context;
        _registry = Utils.CreateWeakTable(context.L, "v");
        _prelude = new Prelude(context);
        _nativeFunctionRegistry = Utils.CreateTable(context.L);
    }

    internal void SetInstanceMetatable(int typeIndex, int reference) => _instanceMetatables.Set(typeIndex, reference);
    internal int InstanceMetatable(int typeIndex) => _instanceMetatables[typeIndex];

    /// <summary>Registers a serializer. Values of type T are then passed to Lua as tables of numbers instead of userdata.</summary>
    public UserDataCache Serializable<T>(Serializer<T>? serializer)
    {
        if (serializer != null) _valueSerializers.Set(Buffers.GetTypeIndex<T>(), serializer);
        return this;
    }

    /// <summary>
    /// Makes sure that Lua gets a copy of each value of this struct type, even if C# code passes it boxed. Otherwise, Lua and C# would
    /// share the box.
    /// </summary>
    public UserDataCache NonStatic<T>()
    {
        if (typeof(T).IsValueType && _copiedValues[Buffers.GetTypeIndex<T>()] == null)
            _copiedValues.Set(Buffers.GetTypeIndex<T>(), new BoxCopier<T>());
        return this;
    }

    public bool TryGetValueSerializer(int typeIndex, out Serializer? serializer) => (serializer = _valueSerializers[typeIndex]) != null;

    public bool TryGetValueSerializer(nint L, int index, out Serializer? serializer)
    {
        serializer = null;
        return luaNQ_checktindex(L, index, out int typeIndex) == 0 && TryGetValueSerializer(typeIndex, out serializer);
    }

    public void Push<T>(nint L, T value)
    {
        if (typeof(T).IsValueType)
        {
            int typeIndex = Buffers.GetTypeIndex<T>();
            if (_valueSerializers[typeIndex] is { } serializer)
            {
                Unsafe.As<Serializer<T>>(serializer).Push(L, value, typeIndex);
                return;
            }
            NonStatic<T>();
            if ((object?)value is { } box) PushNew(L, box, typeof(T), typeIndex, isCopy: true);
            else lua_pushnil(L);
            return;
        }

        if (value == null) lua_pushnil(L);
        else if (!TryPushKnown(L, value)) PushObject(L, value, typeof(T));
    }

    void PushObject(nint L, object value, Type declared)
    {
        Type type = value.GetType();
        int typeIndex = Buffers.GetTypeIndex(type);
        if (type.IsValueType)
        {
            if (_valueSerializers[typeIndex] is { } serializer)
            {
                serializer.PushBoxed(L, value, typeIndex);
                return;
            }
            if (_copiedValues[typeIndex] is { } copier)
            {
                PushNew(L, copier.Copy(value), type, typeIndex, isCopy: true);
                return;
            }
            type = declared;
            typeIndex = Buffers.GetTypeIndex(declared);
        }
        PushNew(L, value, type, typeIndex, isCopy: false);
    }

    /// <summary>Pushes the existing userdata of an object. Returns false if there is none, or if Lua has already collected it.</summary>
    bool TryPushKnown(nint L, object value)
    {
        if (!_referenceRegistryIds.TryGetValue(value, out int id)) return false;
        lua_rawgeti(L, REGISTRY, _registry);
        bool alive = lua_rawgeti(L, -1, id) == Types.USERDATA;
        if (alive)
        {
            lua_remove(L, -2);
            return true;
        }
        lua_pop(L, 2);
        Release(id);
        return false;
    }

    void PushNew(nint L, object value, Type type, int typeIndex, bool isCopy)
    {
        Inject(L, type, typeIndex);
        Userdata* block = luaNQ_newuserdata(L, typeIndex);

        // Creating the userdata may have run a script's finalizer, which may already have passed this same object to Lua.
        if (!isCopy && TryPushKnown(L, value))
        {
            lua_remove(L, -2);
            return;
        }
        int id = AllocId();
        ref Slot slot = ref _slots[id];
        slot.Value = value;
        slot.IsCopy = isCopy;
        block->Id = id;
        block->Generation = ++slot.Generation;
        if (!isCopy) _referenceRegistryIds.Add(value, id);

        lua_rawgeti(L, REGISTRY, _registry);
        lua_pushvalue(L, -2);
        lua_rawseti(L, -2, id);
        lua_pop(L, 1);
    }

    /// <summary>Reuses the most recently released id first.</summary>
    int AllocId()
    {
        if (_handles.TryPop(out int id)) return id;
        if (_handlesMaxId == _slots.Length) Array.Resize(ref _slots, 2 * _slots.Length);
        return _handlesMaxId++;
    }

    public bool CheckId(int id) => (uint)id < (uint)_handlesMaxId;

    public void Release(int id)
    {
        if (!CheckId(id) || _slots[id].Value is not { } value) return;
        ref Slot slot = ref _slots[id];
        if (!slot.IsCopy) _referenceRegistryIds.Remove(value);
        slot.Value = null;
        slot.Generation++;
        _handles.Push(id);
    }

    /// <summary>Releases the id of a userdata, unless the id already belongs to another userdata.</summary>
    public void Release(nint L, int index)
    {
        Userdata* block = luaNQ_touserdata(L, index);
        if (block != null && IsOwner(block)) Release(block->Id);
    }

    bool IsOwner(Userdata* block) => CheckId(block->Id) && _slots[block->Id].Generation == block->Generation;

    abstract class BoxCopier
    {
        public abstract object Copy(object box);
    }

    sealed class BoxCopier<T> : BoxCopier
    {
        public override object Copy(object box) => (T)box;
    }
}
