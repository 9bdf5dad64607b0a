using System.Runtime.CompilerServices;

namespace Engine.Entities;

/// <summary>Where a component type lies in the chunks of an archetype, in bytes from their start. -1 when it doesn't.</summary>
struct Place
{
    public int data;
    /// <summary>A bit for each row: switched on.</summary>
    public int bits;
}

/// <summary>
/// The head of a block of native memory with up to 128 entities of one archetype, column by column:
/// head | entities | bits of each enableable type | values of each type
/// </summary>
unsafe struct ChunkData
{
    /// <summary>Fewer cost 15 % in bare loops, more make the masks longer than two words.</summary>
    public const int MAX_ROWS = 128;

    public int count;
    public int archetype;
    /// <summary>By type number.</summary>
    public Place* places;
    public int entities;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Entity* Entities(ChunkData* chunk) => (Entity*)((byte*)chunk + chunk->entities);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Has(ChunkData* chunk, int type) => chunk->places[type].data >= 0;

    /// <summary>The column's start.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static byte* Column(ChunkData* chunk, int type) => (byte*)chunk + chunk->places[type].data;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static byte* Value(ChunkData* chunk, int type, int row) =>
        (byte*)chunk + chunk->places[type].data + row * ComponentTypes.size[type];

    /// <summary>Null when the type can't be switched off.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ulong* Bits(ChunkData* chunk, int type)
    {
        int place = chunk->places[type].bits;
        return place < 0 ? null : (ulong*)((byte*)chunk + place);
    }

    /// <summary>What can't be switched off is on.</summary>
    public static bool IsEnabled(ChunkData* chunk, int type, int row)
    {
        ulong* bits = Bits(chunk, type);
        return bits == null || (bits[row >> 6] >> (row & 63) & 1) != 0;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void SetEnabled(ChunkData* chunk, int type, int row, bool isOn)
    {
        ulong* word = Bits(chunk, type) + (row >> 6);
        ulong bit = 1ul << (row & 63);
        if (isOn) *word |= bit;
        else *word &= ~bit;
    }
}
