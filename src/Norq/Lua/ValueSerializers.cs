/*
 * Converts vectors, colors, rectangles, handles and entities to and from two to four numbers, so
 * that Lua gets tables instead of userdata. Each class gives the base class its slot count, and
 * its two overrides must mirror each other: FromSlots reads back the slots that ToSlots filled.
 * UserDataCache uses a serializer only after Serializable has registered it.
 */
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq.Lua;

// These classes define the order of the numbers in each type's table. It must not change, because existing scripts depend on it.

public sealed class Vector2Serializer() : Serializer<Vector2>(2)
{
    protected override Slots ToSlots(Vector2 v) => new(v.x, v.y);
    /// <summary>
    /// The casts narrow to float, so a number computed in a script, such as 0.1, is rounded.
    /// </summary>
    protected override Vector2 FromSlots(in Slots s) => new((float)s.x, (float)s.y);
}

public sealed class Vector3Serializer() : Serializer<Vector3>(3)
{
    protected override Slots ToSlots(Vector3 v) => new(v.x, v.y, v.z);
    protected override Vector3 FromSlots(in Slots s) => new((float)s.x, (float)s.y, (float)s.z);
}

public sealed class Vector4Serializer() : Serializer<Vector4>(4)
{
    protected override Slots ToSlots(Vector4 v) => new(v.x, v.y, v.z, v.w);
    protected override Vector4 FromSlots(in Slots s) => new((float)s.x, (float)s.y, (float)s.z, (float)s.w);
}

public sealed class QuaternionSerializer() : Serializer<Quaternion>(4)
{
    protected override Slots ToSlots(Quaternion q) => new(q.x, q.y, q.z, q.w);
    protected override Quaternion FromSlots(in Slots s) => new((float)s.x, (float)s.y, (float)s.z, (float)s.w);
}

public sealed class ColorSerializer() : Serializer<Color>(4)
{
    protected override Slots ToSlots(Color c) => new(c.r, c.g, c.b, c.a);
    protected override Color FromSlots(in Slots s) => new((float)s.x, (float)s.y, (float)s.z, (float)s.w);
}

public sealed class Vector2IntSerializer() : Serializer<Vector2Int>(2)
{
    protected override Slots ToSlots(Vector2Int v) => new(v.x, v.y);
    /// <summary>
    /// Integer components go through Numbers.ToInt32, which decides what a fraction from a script
    /// becomes.
    /// </summary>
    protected override Vector2Int FromSlots(in Slots s) => new(Numbers.ToInt32(s.x), Numbers.ToInt32(s.y));
}

public sealed class Vector3IntSerializer() : Serializer<Vector3Int>(3)
{
    protected override Slots ToSlots(Vector3Int v) => new(v.x, v.y, v.z);
    protected override Vector3Int FromSlots(in Slots s) => new(Numbers.ToInt32(s.x), Numbers.ToInt32(s.y), Numbers.ToInt32(s.z));
}

public sealed class Color32Serializer() : Serializer<Color32>(4)
{
    /// <summary>
    /// Channels cross as whole numbers from 0 to 255, so these tables aren't interchangeable with
    /// those of ColorSerializer, despite the same order.
    /// </summary>
    protected override Slots ToSlots(Color32 c) => new(c.r, c.g, c.b, c.a);
    protected override Color32 FromSlots(in Slots s) =>
        new(Numbers.ToByte(s.x), Numbers.ToByte(s.y), Numbers.ToByte(s.z), Numbers.ToByte(s.w));
}

/// <summary>A rectangle is passed as xMin, xMax, yMin, yMax.</summary>
public sealed class RectSerializer() : Serializer<Rect>(4)
{
    /// <summary>
    /// A rectangle at (2, 3) with width 4 and height 5 becomes 2, 6, 3, 8.
    /// </summary>
    protected override Slots ToSlots(Rect r) => new(r.x, r.x + r.width, r.y, r.y + r.height);
    /// <summary>
    /// The second slot is xMax and the third is yMin, so 2, 6, 3, 8 gives position (2, 3) and size
    /// (6 - 2, 8 - 3).
    /// </summary>
    protected override Rect FromSlots(in Slots s) => new((float)s.x, (float)s.z, (float)s.y - (float)s.x, (float)s.w - (float)s.z);
}

public sealed class HandleSerializer() : Serializer<Handle>(2)
{
    protected override Slots ToSlots(Handle h) => new(h.Index, h.Version);
    protected override Handle FromSlots(in Slots s) => new(Numbers.ToInt32(s.x), Numbers.ToInt32(s.y));
}

public sealed class HandleSerializer<Tag>() : Serializer<Handle<Tag>>(2)
{
    /// <summary>
    /// Tag isn't in the table, so Lua can't tell handles with different tags apart.
    /// </summary>
    protected override Slots ToSlots(Handle<Tag> h) => new(h.Index, h.Version);
    protected override Handle<Tag> FromSlots(in Slots s) => new(Numbers.ToInt32(s.x), Numbers.ToInt32(s.y));
}

public sealed class EntitySerializer() : Serializer<Entity>(2)
{
    /// <summary>
    /// Index and Version must both survive in the script's table to get the same entity back.
    /// </summary>
    protected override Slots ToSlots(Entity e) => new(e.Index, e.Version);
    protected override Entity FromSlots(in Slots s) => new(Numbers.ToInt32(s.x), Numbers.ToInt32(s.y));
}
