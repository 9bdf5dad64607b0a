/*
 * Integer triples get component-wise arithmetic here, with each operator returning a new value.
 * Equality is exact: both Equals overloads lead to ==, and the hash combines the same three
 * fields, so a field added to one must be added to the other. Max and Min use Math, while division
 * relies on Numbers.Divide.
 */
using System;

namespace Engine;

/// <summary>Three integers. Arithmetic wraps around.</summary>
public struct Vector3Int : IEquatable<Vector3Int>
{
    public int x, y, z;

    public Vector3Int(int x, int y) : this(x, y, 0) { }
    public Vector3Int(int x, int y, int z)
    {
        this.x = x;
        this.y = y;
        this.z = z;
    }

    public static Vector3Int zero => default;
    public static Vector3Int one => new(1, 1, 1);

    public static Vector3Int operator +(Vector3Int a, Vector3Int b) => new(a.x + b.x, a.y + b.y, a.z + b.z);
    public static Vector3Int operator -(Vector3Int a, Vector3Int b) => new(a.x - b.x, a.y - b.y, a.z - b.z);
    public static Vector3Int operator -(Vector3Int a) => new(-a.x, -a.y, -a.z);
    public static Vector3Int operator *(Vector3Int a, Vector3Int b) => new(a.x * b.x, a.y * b.y, a.z * b.z);
    public static Vector3Int operator *(Vector3Int a, int d) => new(a.x * d, a.y * d, a.z * d);
    public static Vector3Int operator *(int d, Vector3Int a) => new(a.x * d, a.y * d, a.z * d);
    /// <summary>
    /// Numbers.Divide handles each component alone, so rounding and the outcome for a zero divisor
    /// are decided there.
    /// </summary>
    public static Vector3Int operator /(Vector3Int a, int d) => new(Numbers.Divide(a.x, d), Numbers.Divide(a.y, d), Numbers.Divide(a.z, d));
    public static bool operator ==(Vector3Int a, Vector3Int b) => a.x == b.x && a.y == b.y && a.z == b.z;
    public static bool operator !=(Vector3Int a, Vector3Int b) => !(a == b);

    public static Vector3Int Max(Vector3Int a, Vector3Int b) => new(Math.Max(a.x, b.x), Math.Max(a.y, b.y), Math.Max(a.z, b.z));
    /// <summary>
    /// With Max, this gives the corners of the box around two points: (4, 0, 2) and (1, 3, 2) have
    /// the minimum (1, 0, 2).
    /// </summary>
    public static Vector3Int Min(Vector3Int a, Vector3Int b) => new(Math.Min(a.x, b.x), Math.Min(a.y, b.y), Math.Min(a.z, b.z));

    public readonly bool Equals(Vector3Int other) => this == other;
    public override readonly bool Equals(object? other) => other is Vector3Int v && this == v;
    /// <summary>
    /// HashCode.Combine is seeded anew in each process, so the result must not be saved.
    /// </summary>
    public override readonly int GetHashCode() => HashCode.Combine(x, y, z);
    public override readonly string ToString() => $"({x}, {y}, {z})";
}
