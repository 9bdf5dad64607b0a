namespace Engine;

/// <summary>
/// Every conversion of a real number to a whole one. They cut toward zero and stop at the limits of 32 bits;
/// NaN is 0 and positive infinity the smallest number. Narrower results keep the low bits of that.
/// </summary>
public static class Numbers
{
    public static int ToInt32(double value) => value == double.PositiveInfinity ? int.MinValue : (int)value;

    /// <summary>A negative number keeps the bits of its signed form: -1 is 4294967295.</summary>
    public static uint ToUInt32(double value) => value < 0 ? (uint)ToInt32(value) : (uint)value;

    public static short ToInt16(double value) => (short)ToInt32(value);
    public static sbyte ToSByte(double value) => (sbyte)ToInt32(value);
    public static byte ToByte(double value) => (byte)ToInt32(value);

    /// <summary>Division that never fails: by 0 it gives 0, and by -1 the smallest number stays what it is.</summary>
    public static int Divide(int value, int divisor) => divisor switch { 0 => 0, -1 => -value, _ => value / divisor };
}
