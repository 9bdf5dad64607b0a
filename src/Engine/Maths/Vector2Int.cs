/*
 * Pairs of ints are added, scaled and compared component by component, and each operator builds a
 * new value without changing its operands. Both Equals overloads go through ==, which tests the
 * exact x and y that the hash is also made of, so the type works as a dictionary key. Division
 * goes through Numbers.Divide instead of the / operator.
 */
using System;

namespace Engine;

/// <summary>Two integers, such as a cell or a size in cells. Arithmetic wraps around.</summary>
public struct Vector2Int : IEquatable<Vector2Int>
{
    public int x, y;

    public Vector2Int(int x, int y)
    {
        this.x = x;
        this.y = y;
    }

    public static Vector2Int zero => default;
    public static Vector2Int one => new(1, 1);

    public static Vector2Int operator +(Vector2Int a, Vector2Int b) => new(a.x + b.x, a.y + b.y);
    public static Vector2Int operator -(Vector2Int a, Vector2Int b) => new(a.x - b.x, a.y - b.y);
    /// <summary>
    /// int.MinValue has no positive counterpart, so negating it wraps back to int.MinValue.
    /// </summary>
    public static Vector2Int operator -(Vector2Int a) => new(-a.x, -a.y);
    public static Vector2Int operator *(Vector2Int a, Vector2Int b) => new(a.x * b.x, a.y * b.y);
    public static Vector2Int operator *(Vector2Int a, int d) => new(a.x * d, a.y * d);
    public static Vector2Int operator *(int d, Vector2Int a) => new(a.x * d, a.y * d);
    public static Vector2Int operator /(Vector2Int a, int d) => new(Numbers.Divide(a.x, d), Numbers.Divide(a.y, d));
    public static bool operator ==(Vector2Int a, Vector2Int b) => a.x == b.x && a.y == b.y;
    public static bool operator !=(Vector2Int a, Vector2Int b) => !(a == b);

    /// <summary>
    /// Picks each component separately, so the result can differ from both arguments: (1, 5) and
    /// (3, 2) give (3, 5).
    /// </summary>
    public static Vector2Int Max(Vector2Int a, Vector2Int b) => new(Math.Max(a.x, b.x), Math.Max(a.y, b.y));
    public static Vector2Int Min(Vector2Int a, Vector2Int b) => new(Math.Min(a.x, b.x), Math.Min(a.y, b.y));

    public readonly bool Equals(Vector2Int other) => this == other;
    public override readonly bool Equals(object? other) => other is Vector2Int v && this == v;
    public override readonly int GetHashCode() => HashCode.Combine(x, y);
    public override readonly string ToString() => $"({x}, {y})";
}
