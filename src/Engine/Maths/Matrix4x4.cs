using System;
using System.Globalization;
using Native = System.Numerics.Matrix4x4;

namespace Engine;

/// <summary>
/// A column-major matrix that transforms column vectors. mRC is the element in row R and column C; m03, m13 and m23 are the translation.
/// </summary>
public struct Matrix4x4 : IEquatable<Matrix4x4>
{
    /// <summary>
    /// The transposed matrix, because .NET's matrices transform row vectors. Products therefore need the opposite order: a * b is
    /// calculated as b.native * a.native.
    /// </summary>
    internal Native native;

    public Matrix4x4(Vector4 column0, Vector4 column1, Vector4 column2, Vector4 column3)
    {
        native.X = column0.native;
        native.Y = column1.native;
        native.Z = column2.native;
        native.W = column3.native;
    }

    internal Matrix4x4(Native native) => this.native = native;

    public float m00 { readonly get => native.M11; set => native.M11 = value; }
    public float m10 { readonly get => native.M12; set => native.M12 = value; }
    public float m20 { readonly get => native.M13; set => native.M13 = value; }
    public float m30 { readonly get => native.M14; set => native.M14 = value; }
    public float m01 { readonly get => native.M21; set => native.M21 = value; }
    public float m11 { readonly get => native.M22; set => native.M22 = value; }
    public float m21 { readonly get => native.M23; set => native.M23 = value; }
    public float m31 { readonly get => native.M24; set => native.M24 = value; }
    public float m02 { readonly get => native.M31; set => native.M31 = value; }
    public float m12 { readonly get => native.M32; set => native.M32 = value; }
    public float m22 { readonly get => native.M33; set => native.M33 = value; }
    public float m32 { readonly get => native.M34; set => native.M34 = value; }
    public float m03 { readonly get => native.M41; set => native.M41 = value; }
    public float m13 { readonly get => native.M42; set => native.M42 = value; }
    public float m23 { readonly get => native.M43; set => native.M43 = value; }
    public float m33 { readonly get => native.M44; set => native.M44 = value; }

    public static Matrix4x4 identity => new(Native.Identity);
    public static Matrix4x4 zero => default;

    public readonly bool isIdentity => this == identity;
    public readonly float determinant => native.GetDeterminant();
    public readonly Matrix4x4 transpose => new(Native.Transpose(native));

    /// <summary>All elements are zero if the matrix can't be inverted.</summary>
    public readonly Matrix4x4 inverse => Native.Invert(native, out Native result) ? new Matrix4x4(result) : default;

    /// <summary>The length of each axis. x is negative if the matrix mirrors.</summary>
    public readonly Vector3 lossyScale
    {
        get
        {
            float x = Axis(0).magnitude;
            return new Vector3(determinant < 0 ? -x : x, Axis(1).magnitude, Axis(2).magnitude);
        }
    }

    public readonly Quaternion rotation => Quaternion.LookRotation(Axis(2), Axis(1));

    public readonly FrustumPlanes decomposeProjection
    {
        get
        {
            if (m32 == 0)
                return new FrustumPlanes
                {
                    left = (-1 - m03) / m00, right = (1 - m03) / m00,
                    bottom = (-1 - m13) / m11, top = (1 - m13) / m11,
                    zNear = (m23 + 1) / m22, zFar = (m23 - 1) / m22,
                };
            float near = m23 / (m22 - 1);
            return new FrustumPlanes
            {
                left = near * (m02 - 1) / m00, right = near * (m02 + 1) / m00,
                bottom = near * (m12 - 1) / m11, top = near * (m12 + 1) / m11,
                zNear = near, zFar = m23 / (m22 + 1),
            };
        }
    }

    /// <summary>The extent of a projection: its four edges on the near plane, and the distances of the near and far planes.</summary>
    public struct FrustumPlanes
    {
        public float left, right, bottom, top, zNear, zFar;
    }

    internal readonly Vector3 Axis(int column) => new(System.Numerics.Vector.AsVector3(native[column]));

    public readonly Vector4 GetColumn(int index) => new(native[Checked(index)]);
    public readonly Vector4 GetRow(int index) => new(native[0][Checked(index)], native[1][index], native[2][index], native[3][index]);
    public readonly Vector3 GetPosition() => new(native.Translation);
    public void SetColumn(int index, Vector4 column) => native[Checked(index)] = column.native;

    public void SetRow(int index, Vector4 row)
    {
        Checked(index);
        for (int column = 0; column < 4; column++) native[column, index] = row.native[column];
    }

    static int Checked(int index) => (uint)index < 4 ? index : throw new IndexOutOfRangeException("Invalid matrix index!");

    /// <summary>Divides by the fourth component, so it works for projections too.</summary>
    public readonly Vector3 MultiplyPoint(Vector3 point)
    {
        var p = System.Numerics.Vector4.Transform(point.native, native);
        return new Vector3(p.X, p.Y, p.Z) * (1 / p.W);
    }

    public readonly Vector3 MultiplyPoint3x4(Vector3 point) => new(System.Numerics.Vector3.Transform(point.native, native));
    public readonly Vector3 MultiplyVector(Vector3 vector) => new(System.Numerics.Vector3.TransformNormal(vector.native, native));

    public void SetTRS(Vector3 pos, Quaternion q, Vector3 s) => this = TRS(pos, q, s);

    /// <summary>Returns the plane that contains the transformed points of the given plane.</summary>
    public readonly Plane TransformPlane(Plane plane)
    {
        Matrix4x4 back = inverse.transpose;
        Vector4 moved = back * plane.normal.xyzw(plane.distance);
        float length = new Vector3(moved.x, moved.y, moved.z).magnitude;
        return new Plane(new Vector3(moved.x, moved.y, moved.z), moved.w / length);
    }

    /// <summary>Whether the matrix consists only of a position, a rotation and a scale, without shear or projection.</summary>
    public readonly bool ValidTRS()
    {
        if (m30 != 0 || m31 != 0 || m32 != 0 || m33 != 1) return false;
        Vector3 x = Axis(0).normalized, y = Axis(1).normalized, z = Axis(2).normalized;
        return MathF.Abs(Vector3.Dot(x, y)) < 1e-4f && MathF.Abs(Vector3.Dot(y, z)) < 1e-4f && MathF.Abs(Vector3.Dot(z, x)) < 1e-4f;
    }

    public static float Determinant(Matrix4x4 m) => m.determinant;
    public static Matrix4x4 Inverse(Matrix4x4 m) => m.inverse;
    public static Matrix4x4 Transpose(Matrix4x4 m) => m.transpose;

    /// <summary>Inverts a matrix without projection. Returns false and leaves the result unchanged if that isn't possible.</summary>
    public static bool Inverse3DAffine(Matrix4x4 input, ref Matrix4x4 result)
    {
        Vector3 x = input.Axis(0), y = input.Axis(1), z = input.Axis(2);
        Vector3 yz = Vector3.Cross(y, z), zx = Vector3.Cross(z, x), xy = Vector3.Cross(x, y);
        float determinant = Vector3.Dot(x, yz);
        if (determinant == 0 || !float.IsFinite(1 / determinant)) return false;
        yz /= determinant;
        zx /= determinant;
        xy /= determinant;
        Vector3 position = input.GetPosition();
        result = new Matrix4x4(new Native(yz.x, zx.x, xy.x, 0, yz.y, zx.y, xy.y, 0, yz.z, zx.z, xy.z, 0,
            -Vector3.Dot(yz, position), -Vector3.Dot(zx, position), -Vector3.Dot(xy, position), 1));
        return true;
    }

    public static Matrix4x4 Translate(Vector3 vector) => new(Native.CreateTranslation(vector.native));
    public static Matrix4x4 Rotate(Quaternion q) => new(Native.CreateFromQuaternion(q.native));
    public static Matrix4x4 Scale(Vector3 vector) => new(Native.CreateScale(vector.native));

    public static Matrix4x4 TRS(Vector3 pos, Quaternion q, Vector3 s)
    {
        Native m = Native.CreateFromQuaternion(q.native);
        m.X *= s.x;
        m.Y *= s.y;
        m.Z *= s.z;
        m.Translation = pos.native;
        return new Matrix4x4(m);
    }

    /// <summary>Returns the transform of an object at <paramref name="from"/> that looks at <paramref name="to"/>.</summary>
    public static Matrix4x4 LookAt(Vector3 from, Vector3 to, Vector3 up) => TRS(from, Quaternion.LookRotation(to - from, up), Vector3.one);

    /// <summary>Projections transform camera space, where the camera looks along negative z, to a depth of -1 (near) to 1 (far).</summary>
    public static Matrix4x4 Frustum(float left, float right, float bottom, float top, float zNear, float zFar)
    {
        float width = right - left, height = top - bottom, depth = zFar - zNear;
        return new Matrix4x4(new Native(
            2 * zNear / width, 0, 0, 0,
            0, 2 * zNear / height, 0, 0,
            (right + left) / width, (top + bottom) / height, -(zFar + zNear) / depth, -1,
            0, 0, -2 * zFar * zNear / depth, 0));
    }

    public static Matrix4x4 Frustum(FrustumPlanes fp) => Frustum(fp.left, fp.right, fp.bottom, fp.top, fp.zNear, fp.zFar);

    /// <summary>The field of view (fov) is vertical and in degrees; aspect is width divided by height.</summary>
    public static Matrix4x4 Perspective(float fov, float aspect, float zNear, float zFar)
    {
        float top = zNear * MathF.Tan(fov * 0.5f * Maths.DEG_TO_RAD);
        return Frustum(-top * aspect, top * aspect, -top, top, zNear, zFar);
    }

    public static Matrix4x4 Ortho(float left, float right, float bottom, float top, float zNear, float zFar)
    {
        float width = right - left, height = top - bottom, depth = zFar - zNear;
        return new Matrix4x4(new Native(
            2 / width, 0, 0, 0,
            0, 2 / height, 0, 0,
            0, 0, -2 / depth, 0,
            -(right + left) / width, -(top + bottom) / height, -(zFar + zNear) / depth, 1));
    }

    public static Matrix4x4 operator *(Matrix4x4 lhs, Matrix4x4 rhs) => new(rhs.native * lhs.native);
    public static Vector4 operator *(Matrix4x4 lhs, Vector4 vector) => new(System.Numerics.Vector4.Transform(vector.native, lhs.native));

    /// <summary>Compares approximately: the columns must be equal by Vector4's == operator.</summary>
    public static bool operator ==(Matrix4x4 lhs, Matrix4x4 rhs) =>
        lhs.GetColumn(0) == rhs.GetColumn(0) && lhs.GetColumn(1) == rhs.GetColumn(1)
        && lhs.GetColumn(2) == rhs.GetColumn(2) && lhs.GetColumn(3) == rhs.GetColumn(3);
    public static bool operator !=(Matrix4x4 lhs, Matrix4x4 rhs) => !(lhs == rhs);

    /// <summary>Compares exactly, unlike ==, to be consistent with the hash code.</summary>
    public readonly bool Equals(Matrix4x4 other) => native.Equals(other.native);
    public override readonly bool Equals(object? other) => other is Matrix4x4 m && Equals(m);
    public override readonly int GetHashCode() => native.GetHashCode();

    /// <summary>Writes one line per row.</summary>
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"{m00:F5}\t{m01:F5}\t{m02:F5}\t{m03:F5}\n"
        + $"{m10:F5}\t{m11:F5}\t{m12:F5}\t{m13:F5}\n"
        + $"{m20:F5}\t{m21:F5}\t{m22:F5}\t{m23:F5}\n"
        + $"{m30:F5}\t{m31:F5}\t{m32:F5}\t{m33:F5}\n");
}
