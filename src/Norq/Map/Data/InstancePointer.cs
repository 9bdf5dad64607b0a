using System;
using System.Buffers.Binary;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>
/// An object on the map. One chunk of the map stores it as a record. Other chunks that contain the object store references to this record.
/// The record's offset in the map's data identifies the object.
/// These are the stored values, with their sizes in bytes:
/// <code>
/// record:     flags (1)  template (2)  x * 32 (2)  z * 32 (2)  height and rotation (2)  scale (1, if it isn't 1)
/// reference:  flags (1)  offset of the record (4)
/// </code>
/// </summary>
public struct InstancePointer
{
    public const byte MASK_REFERENCE = 1, MASK_IS_TILE = 2, MASK_HAS_ROTATION = 4, MASK_HAS_SCALE = 8, MASK_POINTER_INDEX = 0xF0;

    /// <summary>Index of the object's template.</summary>
    public int index;
    public Vector3 translation;
    /// <summary>Around the y axis, in radians.</summary>
    public float rotation;
    public float scale;

    /// <summary>Reads the record at an offset, following references. Then moves the offset to the next record or reference.</summary>
    public static InstancePointer Deserialize(ReadOnlySpan<byte> bytes, ref int iter)
    {
        int at = iter;
        while (TryGetReference(bytes, at, out int reference)) at = reference;
        ReadOnlySpan<byte> record = bytes[at..];
        byte flags = record[0], height = record[7], turn = record[8];
        bool isTile = (flags & MASK_IS_TILE) != 0, hasScale = (flags & MASK_HAS_SCALE) != 0;
        iter += at != iter ? 5 : hasScale ? 10 : 9;
        return new InstancePointer
        {
            index = record[1] << 8 | record[2],
            translation = new Vector3(
                (record[3] << 8 | record[4]) * TerrainRuntimeData.INV_PRECISION_PER_UNIT,
                isTile
                    ? TerrainRuntimeData.DecodeSurfaceAltitude(height)
                    : (height | (turn & 0x80) << 1) * TerrainRuntimeData.TRANSLATION_Y_SCALAR + TerrainRuntimeData.TRANSLATION_Y_MIN_VALUE,
                (record[5] << 8 | record[6]) * TerrainRuntimeData.INV_PRECISION_PER_UNIT),
            rotation = isTile ? turn * (MathF.PI / 2) : (turn & 0x7F) * TerrainRuntimeData.INV_ROTATION_PRECISION * MathF.Tau,
            scale = hasScale ? record[9] * TerrainRuntimeData.SCALE_SCALAR + TerrainRuntimeData.SCALE_MIN_VALUE : 1,
        };
    }

    public static InstancePointer Deserialize(List<byte> bytes, ref int iter) => Deserialize(CollectionsMarshal.AsSpan(bytes), ref iter);

    public static bool TryGetReference(ReadOnlySpan<byte> bytes, int iter, out int reference)
    {
        bool isReference = (bytes[iter] & MASK_REFERENCE) != 0;
        reference = isReference ? BinaryPrimitives.ReadInt32BigEndian(bytes[(iter + 1)..]) : -1;
        return isReference;
    }

    /// <summary>
    /// Writes a reference to the record at <paramref name="offset"/> into the list at <paramref name="iter"/>. The list must already be
    /// long enough. Returns the offset after the reference.
    /// </summary>
    public static int SerializeReference(int offset, List<byte> list, int iter)
    {
        Span<byte> record = CollectionsMarshal.AsSpan(list).Slice(iter, 5);
        record[0] = MASK_REFERENCE;
        BinaryPrimitives.WriteInt32BigEndian(record[1..], offset);
        return iter + 5;
    }

    /// <summary>
    /// Writes the object's record into the list at <paramref name="iter"/>. The list must already be long enough. Position and scale are
    /// clamped. Returns the offset after the record.
    /// </summary>
    public static int Serialize(in InstancePointer instance, List<byte> list, int iter)
    {
        Span<byte> record = CollectionsMarshal.AsSpan(list)[iter..];
        BinaryPrimitives.WriteUInt16BigEndian(record[1..], (ushort)instance.index);
        BinaryPrimitives.WriteUInt16BigEndian(record[3..], Pack(instance.translation.x));
        BinaryPrimitives.WriteUInt16BigEndian(record[5..], Pack(instance.translation.z));
        byte flags = 0;
        float height = instance.translation.y, turn = instance.rotation % MathF.Tau;
        if (turn < 0) turn += MathF.Tau;
        float quarters = turn / (MathF.PI / 2), nearest = MathF.Round(quarters);
        bool isQuarter = MathF.Abs(quarters - nearest) <= TerrainRuntimeData.INV_ROTATION_PRECISION;
        if (height % TerrainRuntimeData.TILE_PER_ALTITUDE == 0 && isQuarter)
        {
            flags |= MASK_IS_TILE;
            record[7] = TerrainRuntimeData.EncodeSurfaceAltitude(height);
            record[8] = (byte)nearest;
        }
        else
        {
            height = Maths.Clamp(height, TerrainRuntimeData.TRANSLATION_Y_MIN_VALUE, TerrainRuntimeData.TRANSLATION_Y_MAX_VALUE);
            int steps = (int)((height - TerrainRuntimeData.TRANSLATION_Y_MIN_VALUE) / TerrainRuntimeData.TRANSLATION_Y_SCALAR);
            record[7] = (byte)steps;
            record[8] = (byte)(steps >> 1 & 0x80 | (int)(turn / MathF.Tau * TerrainRuntimeData.ROTATION_PRECISION));
        }
        float scale = Maths.Clamp(instance.scale, TerrainRuntimeData.SCALE_MIN_VALUE, TerrainRuntimeData.SCALE_MAX_VALUE);
        if (scale != 1)
        {
            flags |= MASK_HAS_SCALE;
            record[9] = (byte)((scale - TerrainRuntimeData.SCALE_MIN_VALUE) * 255 / 7.5f);
        }
        record[0] = flags;
        return iter + (scale != 1 ? 10 : 9);
    }

    public readonly Matrix4x4 trs => TRS();
    public readonly Matrix4x4 TRS() => Matrix4x4.TRS(translation, Quaternion.Euler(0, rotation * Maths.RAD_TO_DEG, 0), Vector3.one * scale);

    public override readonly string ToString() => $"InstancePointer {index} T[{translation}] R[{rotation}] S[{scale}]";

    static ushort Pack(float value)
    {
        float inside = Maths.Clamp(value, 0, 65535 * TerrainRuntimeData.INV_PRECISION_PER_UNIT);
        return (ushort)(inside * TerrainRuntimeData.PRECISION_PER_UNIT);
    }
}
