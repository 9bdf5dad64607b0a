using System;

namespace Engine;

/// <summary>Conversions to 3D vectors. The names say which components x and y become.</summary>
public static class Vector2Extensions
{
    public static Vector3 xy(this Vector2 v, float z = 0) => new(v.x, v.y, z);
    public static Vector3 xz(this Vector2 v, float y = 0) => new(v.x, y, v.y);
    public static Vector3 yz(this Vector2 v, float x = 0) => new(x, v.x, v.y);
}

/// <summary>Conversions to 2D and 4D vectors. The names say which components the result gets.</summary>
public static class Vector3Extensions
{
    public static Vector2 xy(this Vector3 v) => new(v.x, v.y);
    public static Vector2 xz(this Vector3 v) => new(v.x, v.z);
    public static Vector2 yz(this Vector3 v) => new(v.y, v.z);
    public static Vector4 xyzw(this Vector3 v, float w) => new(v.x, v.y, v.z, w);
}

/// <summary>Access to components by index; 0 is x.</summary>
public static class VectorAxes
{
    public static float At(this Vector2 v, int axis) => axis == 0 ? v.x : v.y;
    public static Vector2 With(this Vector2 v, int axis, float value) => axis == 0 ? new(value, v.y) : new(v.x, value);
    public static float At(this Vector3 v, int axis) => axis == 0 ? v.x : axis == 1 ? v.y : v.z;
    public static Vector3 With(this Vector3 v, int axis, float value) =>
        axis == 0 ? new(value, v.y, v.z) : axis == 1 ? new(v.x, value, v.z) : new(v.x, v.y, value);
}

public static class Vector2IntExtensions
{
    public static Vector2 ToVector2(this Vector2Int v) => new(v.x, v.y);
    /// <summary>Returns the vector unchanged.</summary>
    public static Vector2Int ToInt2(this Vector2Int v) => v;
}

public static class QuaternionExtensions
{
    /// <summary>Returns radians from -π/2 to π/2.</summary>
    public static float GetEulerY(this Quaternion q)
    {
        float sine = 2 * (q.w * q.y - q.z * q.x);
        return MathF.Abs(sine) < 1 ? MathF.Asin(sine) : MathF.CopySign(MathF.PI / 2, sine);
    }
}
