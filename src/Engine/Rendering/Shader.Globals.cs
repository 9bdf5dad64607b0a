/*
 * Keeps one table of shader values for the whole program, which the static setters fill. An
 * overload that takes a name turns it into an ID with PropertyToID, so it writes to the same entry
 * as the overload that takes that ID. The argument's type selects how the value is stored, and
 * arrays also pass an explicit PropertyKind. Values stay in the table from one frame to the next,
 * until they are set again or ResetGlobals clears them.
 */
using System.Collections.Generic;

namespace Engine;

// Global shader values. Shaders use them for uniforms that aren't declared as properties, unless the material sets a value.
public sealed partial class Shader
{
    /// <summary>
    /// The reference never changes, only the content, so code that holds on to this table also sees
    /// later values.
    /// </summary>
    internal static readonly ShaderProperties s_globals = new();

    /// <summary>
    /// Empties the table but keeps the instance. IDs that callers obtained earlier remain usable,
    /// as only the values are cleared.
    /// </summary>
    internal static void ResetGlobals() => s_globals.Clear();

    public static void SetGlobalFloat(string name, float value) => s_globals.Set(PropertyToID(name), value);
    public static void SetGlobalFloat(int nameID, float value) => s_globals.Set(nameID, value);
    /// <summary>
    /// The cast selects the float overload of Set. A float holds whole numbers exactly only up to
    /// 16777216, so 16777217 is stored as 16777216.
    /// </summary>
    public static void SetGlobalInt(string name, int value) => s_globals.Set(PropertyToID(name), (float)value);
    public static void SetGlobalInt(int nameID, int value) => s_globals.Set(nameID, (float)value);
    /// <summary>
    /// Passes the int without a cast, unlike SetGlobalInt, so the overloads of Set decide how it is
    /// stored.
    /// </summary>
    public static void SetGlobalInteger(string name, int value) => s_globals.Set(PropertyToID(name), value);
    public static void SetGlobalInteger(int nameID, int value) => s_globals.Set(nameID, value);
    /// <summary>
    /// Color and Vector4 need separate setters, because the property table distinguishes colours
    /// from plain vectors by the overload of Set.
    /// </summary>
    public static void SetGlobalColor(string name, Color value) => s_globals.Set(PropertyToID(name), value);
    public static void SetGlobalColor(int nameID, Color value) => s_globals.Set(nameID, value);
    public static void SetGlobalVector(string name, Vector4 value) => s_globals.Set(PropertyToID(name), value);
    public static void SetGlobalVector(int nameID, Vector4 value) => s_globals.Set(nameID, value);
    public static void SetGlobalMatrix(string name, Matrix4x4 value) => s_globals.Set(PropertyToID(name), value);
    public static void SetGlobalMatrix(int nameID, Matrix4x4 value) => s_globals.Set(nameID, value);

    public static void SetGlobalTexture(string name, Texture? value) => SetGlobalTexture(PropertyToID(name), value);
    /// <summary>
    /// Null is passed on, not rejected. A render texture set this way is read through its own gpu
    /// property, which for a colour format gives the colour, not the separate depth buffer.
    /// </summary>
    public static void SetGlobalTexture(int nameID, Texture? value) => s_globals.Set(nameID, value);
    public static void SetGlobalTexture(string name, RenderTexture? value, RenderTextureSubElement element) =>
        SetGlobalTexture(PropertyToID(name), value, element);
    /// <summary>
    /// Element chooses what is stored. With depthBits 24 and a colour format, Depth and Stencil
    /// both give the texture's cached depth view, which fetches the current depth whenever it is
    /// read. With depthBits 0, the same request gives the render texture itself. A null texture
    /// stores null.
    /// </summary>
    public static void SetGlobalTexture(int nameID, RenderTexture? value, RenderTextureSubElement element) =>
        s_globals.Set(nameID, value?.Element(element));

    public static void SetGlobalFloatArray(string name, List<float>? values) => SetGlobalFloatArray(PropertyToID(name), values);
    /// <summary>
    /// NotNull runs before SetArray, as arguments are evaluated first. The kind must match the
    /// element type, since it is passed separately from the values.
    /// </summary>
    public static void SetGlobalFloatArray(int nameID, List<float>? values) =>
        s_globals.SetArray(nameID, PropertyKind.FloatArray, ShaderProperties.NotNull(values));
    public static void SetGlobalFloatArray(string name, float[]? values) => SetGlobalFloatArray(PropertyToID(name), values);
    public static void SetGlobalFloatArray(int nameID, float[]? values) =>
        s_globals.SetArray(nameID, PropertyKind.FloatArray, ShaderProperties.NotNull(values));
    public static void SetGlobalVectorArray(string name, List<Vector4>? values) => SetGlobalVectorArray(PropertyToID(name), values);
    public static void SetGlobalVectorArray(int nameID, List<Vector4>? values) =>
        s_globals.SetArray(nameID, PropertyKind.VectorArray, ShaderProperties.NotNull(values));
    public static void SetGlobalVectorArray(string name, Vector4[]? values) => SetGlobalVectorArray(PropertyToID(name), values);
    public static void SetGlobalVectorArray(int nameID, Vector4[]? values) =>
        s_globals.SetArray(nameID, PropertyKind.VectorArray, ShaderProperties.NotNull(values));
    public static void SetGlobalMatrixArray(string name, List<Matrix4x4>? values) => SetGlobalMatrixArray(PropertyToID(name), values);
    public static void SetGlobalMatrixArray(int nameID, List<Matrix4x4>? values) =>
        s_globals.SetArray(nameID, PropertyKind.MatrixArray, ShaderProperties.NotNull(values));
    public static void SetGlobalMatrixArray(string name, Matrix4x4[]? values) => SetGlobalMatrixArray(PropertyToID(name), values);
    public static void SetGlobalMatrixArray(int nameID, Matrix4x4[]? values) =>
        s_globals.SetArray(nameID, PropertyKind.MatrixArray, ShaderProperties.NotNull(values));

    // Global buffers have no effect: shaders only read the buffers of materials.
    public static void SetGlobalBuffer(string name, ComputeBuffer? value) => SetGlobalBuffer(PropertyToID(name), value);
    public static void SetGlobalBuffer(int nameID, ComputeBuffer? value) => s_globals.SetBuffer(nameID, value, 0, 0);
    public static void SetGlobalBuffer(string name, GraphicsBuffer value) => SetGlobalBuffer(PropertyToID(name), value);
    public static void SetGlobalBuffer(int nameID, GraphicsBuffer value) => s_globals.SetBuffer(nameID, value, 0, 0);
    public static void SetGlobalConstantBuffer(string name, ComputeBuffer? value, int offset, int size) =>
        SetGlobalConstantBuffer(PropertyToID(name), value, offset, size);
    /// <summary>
    /// Shares SetBuffer with SetGlobalBuffer, but passes on the caller's offset and size instead of
    /// two zeros.
    /// </summary>
    public static void SetGlobalConstantBuffer(int nameID, ComputeBuffer? value, int offset, int size) =>
        s_globals.SetBuffer(nameID, value, offset, size);
    public static void SetGlobalConstantBuffer(string name, GraphicsBuffer value, int offset, int size) =>
        SetGlobalConstantBuffer(PropertyToID(name), value, offset, size);
    public static void SetGlobalConstantBuffer(int nameID, GraphicsBuffer value, int offset, int size) =>
        s_globals.SetBuffer(nameID, value, offset, size);
}
