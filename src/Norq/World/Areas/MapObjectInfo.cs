using Engine;
using Norq.Lua;

namespace Norq;

/// <summary>A thing of the map and where it stands. Scripts see a table of four numbers.</summary>
public struct MapObjectInfo
{
    public int id, type;
    public float x, z;
}

public sealed class MapObjectInfoSerializer() : Serializer<MapObjectInfo>(4)
{
    protected override Slots ToSlots(MapObjectInfo info) => new(info.id, info.type, info.x, info.z);
    protected override MapObjectInfo FromSlots(in Slots s) => new() { id = Numbers.ToInt32(s.x), type = Numbers.ToInt32(s.y), x = (float)s.z, z = (float)s.w };
}
