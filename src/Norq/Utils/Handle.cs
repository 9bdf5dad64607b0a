using System;

namespace Norq.Utils;

/// <summary>A reference to a slot of a pool. When the slot is freed, its version changes, so that old handles no longer match it.</summary>
public struct Handle(int index, int version) : IEquatable<Handle>, IComparable<Handle>
{
    public static readonly Handle INVALID = default;

    public int Index = index;
    public int Version = version;

    public readonly int CompareTo(Handle other) => Index != other.Index ? Index.CompareTo(other.Index) : Version.CompareTo(other.Version);
    public readonly bool Equals(Handle other) => Index == other.Index && Version == other.Version;
    public override readonly bool Equals(object? other) => other is Handle handle && Equals(handle);
    public override readonly int GetHashCode() => (Index * 397) ^ Version;
    public override readonly string ToString() => $"Handle ({Index}, {Version})";

    public static bool operator ==(Handle a, Handle b) => a.Equals(b);
    public static bool operator !=(Handle a, Handle b) => !a.Equals(b);
}

/// <summary>A <see cref="Handle"/> that is marked with a type, so that handles of different pools aren't mixed up.</summary>
public struct Handle<T>(int index, int version) : IEquatable<Handle<T>>, IComparable<Handle<T>>
{
    public static readonly Handle<T> INVALID = default;

    public int Index = index;
    public int Version = version;

    public readonly bool IsValid() => Index >= 1 || Version > 0;
    public void Invalidate() => this = default;

    public readonly int CompareTo(Handle<T> other) => ((Handle)this).CompareTo(other);
    public readonly bool Equals(Handle<T> other) => Index == other.Index && Version == other.Version;
    public override readonly bool Equals(object? other) => other is Handle<T> handle && Equals(handle);
    public override readonly int GetHashCode() => ((Handle)this).GetHashCode();
    public override readonly string ToString() => $"Handle<{typeof(T).FullName}> ({Index}, {Version})";

    public static bool operator ==(Handle<T> a, Handle<T> b) => a.Equals(b);
    public static bool operator !=(Handle<T> a, Handle<T> b) => !a.Equals(b);
    public static implicit operator Handle(Handle<T> handle) => new(handle.Index, handle.Version);
    public static implicit operator Handle<T>(Handle handle) => new(handle.Index, handle.Version);
}
