namespace Engine;

/// <summary>Converts floating-point numbers to integers. Fractions are truncated towards zero, and NaN becomes 0.</summary>
public static class Numbers
{
    /// <summary>Numbers that are too large or too small become the nearest int, but positive infinity becomes the smallest int.</summary>
    public static int ToInt32(double value) => value == double.PositiveInfinity ? int.MinValue : (int)value;

    /// <summary>
    /// Negative numbers are converted to int first, so -1 becomes 4294967295. Numbers that are too large become the largest uint.
    /// </summary>
    public static uint ToUInt32(double value) => value < 0 ? (uint)ToInt32(value) : (uint)value;

    // Conversions to smaller types keep only the low bits of the 32-bit result.
    public static short ToInt16(double value) => (short)ToInt32(value);
    public static sbyte ToSByte(double value) => (sbyte)ToInt32(value);
    public static byte ToByte(double value) => (byte)ToInt32(value);

    /// <summary>Divides without ever failing: division by 0 returns 0, and the smallest integer divided by -1 stays the same.</summary>
    public static int Divide(int value, int divisor) => divisor switch { 0 => 0, -1 => -value, _ => value / divisor };
}
