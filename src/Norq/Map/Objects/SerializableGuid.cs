/*
 * Identifies map objects by a GUID that is stored as bytes, combined with a grid position in the
 * handle. Comparisons, hashes and conversions to other types go through the decoded GUID and not
 * the array, so null, an empty array and one of the wrong length are all equal and invalid.
 */
using System;
using Engine;

namespace Norq.TerrainEditor;

/// <summary>A GUID that can be stored.</summary>
[Stored]
public partial struct SerializableGuid : IEquatable<SerializableGuid>
{
    public static readonly SerializableGuid empty = new() { serializedGuid = [] };

    public byte[]? serializedGuid;

    /// <summary>Empty if the bytes aren't a GUID.</summary>
    public readonly Guid guid => serializedGuid is { Length: 16 } bytes ? new Guid(bytes) : Guid.Empty;
    public readonly bool IsValid => guid != Guid.Empty;

    public static SerializableGuid NewGuid() => Guid.NewGuid();
    /// <summary>
    /// Assigning the struct would share the array, so that changing a byte in one value would
    /// change the other. Null stays null.
    /// </summary>
    public void Copy(SerializableGuid source) => serializedGuid = (byte[]?)source.serializedGuid?.Clone();

    public static implicit operator SerializableGuid(Guid guid) => new() { serializedGuid = guid.ToByteArray() };
    /// <summary>
    /// Throws if the text is null or isn't a GUID, unlike malformed bytes, which decode to an empty
    /// GUID.
    /// </summary>
    public static implicit operator SerializableGuid(string text) => Guid.Parse(text);
    public static implicit operator Guid(SerializableGuid value) => value.guid;
    public static implicit operator string(SerializableGuid value) => value.ToString();
    public static bool operator ==(SerializableGuid a, SerializableGuid b) => a.guid == b.guid;
    public static bool operator !=(SerializableGuid a, SerializableGuid b) => !(a == b);

    public readonly bool Equals(SerializableGuid other) => this == other;
    public override readonly bool Equals(object? other) => other is SerializableGuid value && this == value;
    public override readonly int GetHashCode() => guid.GetHashCode() ^ 379;
    public override readonly string ToString() => guid.ToString();
}

/// <summary>
/// Identifies an object on a map, for map tools. <see cref="Equals(TerrainInstanceHandle)"/> compares only the GUIDs,
/// whereas == also compares the keys, which are grid positions.
/// </summary>
[Stored]
public partial struct TerrainInstanceHandle(Vector2Int key) : IEquatable<TerrainInstanceHandle>
{
    /// <summary>
    /// Here new() runs no field initializers, so no random GUID is created. The key is (0, 0), but
    /// the empty GUID makes the handle invalid.
    /// </summary>
    public static readonly TerrainInstanceHandle EMPTY = new() { guid = SerializableGuid.empty };

    /// <summary>
    /// Runs only in the constructor that takes a key, so two handles created for the same key still
    /// differ.
    /// </summary>
    public SerializableGuid guid = SerializableGuid.NewGuid();
    public Vector2Int key = key;

    public readonly Guid OriginalGuid => guid;
    public readonly Vector2Int Key => key;
    public readonly bool IsValid => guid.IsValid && key.x >= 0 && key.y >= 0;

    public static bool operator ==(TerrainInstanceHandle a, TerrainInstanceHandle b) => a.guid == b.guid && a.key == b.key;
    public static bool operator !=(TerrainInstanceHandle a, TerrainInstanceHandle b) => !(a == b);

    public readonly bool Equals(TerrainInstanceHandle other) => guid == other.guid;
    public override readonly bool Equals(object? other) => other is TerrainInstanceHandle handle && Equals(handle);
    /// <summary>
    /// Leaves out the key to agree with Equals: handles with one GUID and the keys (1, 2) and (3,
    /// 4) count as the same entry in a HashSet.
    /// </summary>
    public override readonly int GetHashCode() => guid.GetHashCode() * 379;
    public override readonly string ToString() => $"{guid} Key:{key}";
}
