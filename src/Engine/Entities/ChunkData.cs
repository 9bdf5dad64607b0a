using System.Runtime.CompilerServices;

namespace Engine.Entities;

/// <summary>Where the chunks of an archetype store a component type, in bytes from the chunk's start.</summary>
struct ColumnOffsets
{
    /// <summary>Offset of the component values; -1 if the archetype doesn't have the type.</summary>
    public int data;
    /// <summary>Offset of the bits that say in which rows the component is enabled; -1 if it is missing or not enableable.</summary>
    public int bits;
}

/// <summary>
/// Header of a chunk: a block of native memory with up to 128 entities of one archetype, stored by column:
/// header | entities | bits of each enableable type | values of each type
/// </summary>
unsafe struct ChunkData
{
    /// <summary>
    /// Maximum number of entities in a chunk: one for each bit of two 64-bit words. Smaller chunks would make queries slower.
    /// </summary>
    public const int MAX_ROWS = 128;

    public int count;
    public int archetype;
    /// <summary>Indexed by the number of the component type.</summary>
    public ColumnOffsets* offsets;
    public int entities;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Entity* Entities(ChunkData* chunk) => (Entity*)((byte*)chunk + chunk->entities);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool Has(ChunkData* chunk, int type) => chunk->offsets[type].data >= 0;

    /// <summary>Returns the address of the component's value in the first row.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static byte* Column(ChunkData* chunk, int type) => (byte*)chunk + chunk->offsets[type].data;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static byte* Value(ChunkData* chunk, int type, int row) =>
        (byte*)chunk + chunk->offsets[type].data + row * ComponentTypes.size[type];

    /// <summary>Returns the bits that say in which rows the component is enabled; null if it is missing or not enableable.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static ulong* Bits(ChunkData* chunk, int type)
    {
        int offset = chunk->offsets[type].bits;
        return offset < 0 ? null : (ulong*)((byte*)chunk + offset);
    }

    /// <summary>Always true if the type isn't enableable.</summary>
    public static bool IsEnabled(ChunkData* chunk, int type, int row)
    {
        ulong* bits = Bits(chunk, type);
        return bits == null || (bits[row >> 6] >> (row & 63) & 1) != 0;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void SetEnabled(ChunkData* chunk, int type, int row, bool isEnabled)
    {
        ulong* word = Bits(chunk, type) + (row >> 6);
        ulong bit = 1ul << (row & 63);
        if (isEnabled) *word |= bit;
        else *word &= ~bit;
    }
}
