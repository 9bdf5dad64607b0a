/*
 * Wraps one ShaderProperties store in typed setters and getters. Each setter that takes a name
 * looks up its id with ShaderProperties.IdOf and then stores the value just as the setter with an
 * id does, so both forms reach the same entry. Values stay until they are overwritten or Clear is
 * called, so a block that is reused for another draw still holds the earlier ones.
 */
using System;

namespace Engine;

/// <summary>
/// Values that override those of a material, for one renderer or one draw call.
/// In a draw call with instances, an array can give each instance its own value.
/// </summary>
public sealed class PropertyBlock
{
    internal readonly ShaderProperties values = new();

    public bool isEmpty => values.count == 0;
    public void Clear() => values.Clear();

    public void SetFloat(int id, float value) => values.Set(id, value);
    public void SetFloat(string name, float value) => values.Set(ShaderProperties.IdOf(name), value);
    public void SetVector(int id, Vector4 value) => values.Set(id, value);
    public void SetVector(string name, Vector4 value) => values.Set(ShaderProperties.IdOf(name), value);
    public void SetColor(int id, Color value) => values.Set(id, value);
    public void SetColor(string name, Color value) => values.Set(ShaderProperties.IdOf(name), value);
    public void SetMatrix(int id, Matrix4x4 value) => values.Set(id, value);
    public void SetMatrix(string name, Matrix4x4 value) => values.Set(ShaderProperties.IdOf(name), value);
    public void SetTexture(int id, Texture? value) => values.Set(id, value);
    public void SetTexture(string name, Texture? value) => values.Set(ShaderProperties.IdOf(name), value);
    /// <summary>
    /// The kind is passed along with the numbers, so that the store can tell float, vector and
    /// matrix arrays apart.
    /// </summary>
    public void SetFloatArray(int id, ReadOnlySpan<float> value) => values.SetArray(id, PropertyKind.FloatArray, value);
    public void SetFloatArray(string name, ReadOnlySpan<float> value) => SetFloatArray(ShaderProperties.IdOf(name), value);
    public void SetVectorArray(int id, ReadOnlySpan<Vector4> value) => values.SetArray(id, PropertyKind.VectorArray, value);
    public void SetVectorArray(string name, ReadOnlySpan<Vector4> value) => SetVectorArray(ShaderProperties.IdOf(name), value);
    public void SetMatrixArray(int id, ReadOnlySpan<Matrix4x4> value) => values.SetArray(id, PropertyKind.MatrixArray, value);
    public void SetMatrixArray(string name, ReadOnlySpan<Matrix4x4> value) => SetMatrixArray(ShaderProperties.IdOf(name), value);

    /// <summary>
    /// Tells a property that was set to 0 from one that is missing, which GetFloat and GetVector
    /// can't.
    /// </summary>
    public bool HasProperty(int id) => values.TryGet(id, out _);
    /// <summary>
    /// Reads the x component of the stored vector, or returns 0 if the property isn't set.
    /// </summary>
    public float GetFloat(int id) => values.TryGet(id, out PropertyValue value) ? value.value.x : 0;
    public Vector4 GetVector(int id) => values.TryGet(id, out PropertyValue value) ? value.value : default;
}
