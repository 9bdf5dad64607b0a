using System;
using Engine;
using Norq.Lua;

namespace Norq;

/// <summary>Identifies a map object, or the region around a wonder. Scripts see it as a table of two numbers.</summary>
public struct AOIKey(int id, int type) : IEquatable<AOIKey>
{
    public int id = id, type = type;

    public readonly bool Equals(AOIKey other) => id == other.id && type == other.type;
    public override readonly bool Equals(object? other) => other is AOIKey key && Equals(key);
    public override readonly int GetHashCode() => id * 397 ^ type;
    public override readonly string ToString() => $"{id} of type {type}";
}

public sealed class AOIKeySerializer() : Serializer<AOIKey>(2)
{
    protected override Slots ToSlots(AOIKey key) => new(key.id, key.type);
    protected override AOIKey FromSlots(in Slots s) => new(Numbers.ToInt32(s.x), Numbers.ToInt32(s.y));
}

/// <summary>A map object and its position. Scripts see it as a table of four numbers.</summary>
public struct MapObjectInfo
{
    public int id, type;
    public float x, z;
}

public sealed class MapObjectInfoSerializer() : Serializer<MapObjectInfo>(4)
{
    protected override Slots ToSlots(MapObjectInfo info) => new(info.id, info.type, info.x, info.z);
    protected override MapObjectInfo FromSlots(in Slots s) =>
        new() { id = Numbers.ToInt32(s.x), type = Numbers.ToInt32(s.y), x = (float)s.z, z = (float)s.w };
}
