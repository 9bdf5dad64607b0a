namespace Norq.Utils.Encoding;

/// <summary>A variant of CRC-32. Its register starts at 0, so it differs from the usual CRC-32 of the same bytes.</summary>
public static class Crc32
{
    static readonly uint[] CRC_TABLE = CreateTable();

    public static uint Calculate(string text) => Calculate(System.Text.Encoding.UTF8.GetBytes(text));

    public static uint Calculate(byte[] bytes)
    {
        uint register = 0;
        foreach (byte value in bytes)
            register = CRC_TABLE[(byte)(register ^ value)] ^ (register >> 8);
        return ~register;
    }

    static uint[] CreateTable()
    {
        var table = new uint[256];
        for (uint n = 0; n < table.Length; n++)
        {
            uint value = n;
            for (int bit = 0; bit < 8; bit++)
                value = (value & 1) != 0 ? 0xEDB88320 ^ (value >> 1) : value >> 1;
            table[n] = value;
        }
        return table;
    }
}
