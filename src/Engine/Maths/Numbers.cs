namespace Engine;

/// <summary>
/// Conversions of floating-point numbers to integers. They truncate towards zero. NaN becomes 0, and numbers outside the range of 32 bits
/// become the nearest integer in that range. But positive infinity becomes the smallest signed integer, except in <see cref="ToUInt32"/>.
/// Smaller types keep the low bits of the 32-bit result.
/// </summary>
public static class Numbers
{
    public static int ToInt32(double value) => value == double.PositiveInfinity ? int.MinValue : (int)value;

    /// <summary>
    /// Negative numbers become the unsigned integer with the same bits: -1 becomes 4294967295. Positive infinity becomes 4294967295, too.
    /// </summary>
    public static uint ToUInt32(double value) => value < 0 ? (uint)ToInt32(value) : (uint)value;

    public static short ToInt16(double value) => (short)ToInt32(value);
    public static sbyte ToSByte(double value) => (sbyte)ToInt32(value);
    public static byte ToByte(double value) => (byte)ToInt32(value);

    /// <summary>Divides without ever failing: division by 0 returns 0, and the smallest integer divided by -1 stays the same.</summary>
    public static int Divide(int value, int divisor) => divisor switch { 0 => 0, -1 => -value, _ => value / divisor };
}
