using static Norq.Lua.FFI;

namespace Norq.Lua;

/// <summary>Converts a small C# value, such as a vector, to a Lua table of 2 to 4 numbers with the type's metatable, and back.</summary>
public abstract class Serializer
{
    public abstract object CheckBoxed(nint L, int index);
    public abstract void PushBoxed(nint L, object value, int typeIndex);
}

/// <summary>A serializer for one C# type. Subclasses convert values of this type to numbers and back.</summary>
public abstract class Serializer<T>(int count) : Serializer
{
    protected abstract Slots ToSlots(T value);
    protected abstract T FromSlots(in Slots slots);

    public T Check(nint L, int index)
    {
        luaNQ_checktable(L, index, count, out Slots slots);
        return FromSlots(slots);
    }

    public void Push(nint L, T value, int typeIndex) => luaNQ_createtable(L, typeIndex, count, ToSlots(value));
    public void Set(nint L, int index, T value) => luaNQ_settable(L, index, count, ToSlots(value));

    public override object CheckBoxed(nint L, int index) => Check(L, index)!;
    public override void PushBoxed(nint L, object value, int typeIndex) => Push(L, (T)value, typeIndex);
}

/// <summary>
/// The 2 to 4 numbers by which a Lua table represents a C# value. They are doubles, so that 32-bit integers aren't rounded.
/// </summary>
public struct Slots(double x, double y, double z = 0, double w = 0)
{
    public double x = x, y = y, z = z, w = w;
}
