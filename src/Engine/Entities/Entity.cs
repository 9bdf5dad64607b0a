using System;

namespace Engine.Entities;

/// <summary>
/// Refers to an entity by its index. The version changes when the index is reused, so that old references don't find the new entity.
/// </summary>
public struct Entity(int index, int version) : IEquatable<Entity>, IComparable<Entity>
{
    public int Index = index;
    /// <summary>At least 1; 0 only for the null entity.</summary>
    public int Version = version;

    public static Entity Null => default;

    public readonly int CompareTo(Entity other) => Index != other.Index ? Index.CompareTo(other.Index) : Version.CompareTo(other.Version);
    public readonly bool Equals(Entity other) => Index == other.Index && Version == other.Version;
    public override readonly bool Equals(object? other) => other is Entity entity && Equals(entity);
    public override readonly int GetHashCode() => Index;
    public override readonly string ToString() => this == Null ? "Entity.Null" : $"Entity({Index}:{Version})";

    public static bool operator ==(Entity a, Entity b) => a.Equals(b);
    public static bool operator !=(Entity a, Entity b) => !a.Equals(b);
}
