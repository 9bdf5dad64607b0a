/*
 * Reads, writes and lists the shader properties of a material. Overloads that take a name turn it
 * into an ID, and reads end in Get, which looks at the material's own values first and then at
 * what the shader declares. Writes go into the shared values object; those of numbers, colours and
 * vectors pass through ClearOverride first, so that a renderer that owns the material doesn't hide
 * the new value. The scale and offset of a texture lie together in one vector, which has an ID of
 * its own, and GetPlacement and SetPlacement translate between the two IDs.
 */
using System;
using System.Collections.Generic;

namespace Engine;

// Properties can be accessed by name or by the ID from Shader.PropertyToID.
// Numbers, vectors and colours that weren't set have the shader's default value, if any.
public sealed partial class Material
{
    /// <summary>Default scale and offset of a texture.</summary>
    static readonly Vector4 s_wholeTexture = new(1, 1, 0, 0);

    static int Id(string name) => ShaderProperties.IdOf(name);

    public bool HasProperty(string name) => HasProperty(Id(name));
    /// <summary>
    /// Asks only the shader's declarations. After SetFloat with a name that the shader doesn't
    /// declare, GetFloat still returns the value, but this returns false.
    /// </summary>
    public bool HasProperty(int nameID) => Declared(nameID, out _);

    public float GetFloat(string name) => GetFloat(Id(name));
    public float GetFloat(int nameID) => Get(nameID).value.x;
    public int GetInt(string name) => GetInt(Id(name));
    /// <summary>
    /// Reads the separate integer field instead of converting the float. For a property that wasn't
    /// set, Get fills that field from the x component of the shader's default.
    /// </summary>
    public int GetInt(int nameID) => Get(nameID).whole;
    public int GetInteger(string name) => GetInt(Id(name));
    public int GetInteger(int nameID) => GetInt(nameID);
    public Color GetColor(string name) => GetColor(Id(name));
    public Color GetColor(int nameID) => Get(nameID).value;
    public Vector4 GetVector(string name) => GetVector(Id(name));
    public Vector4 GetVector(int nameID) => Get(nameID).value;
    public Matrix4x4 GetMatrix(string name) => GetMatrix(Id(name));
    /// <summary>
    /// Matrices are kept in an array, so this also returns the first matrix of a property that was
    /// set as a matrix array. Without such content, the result is the identity rather than a matrix
    /// of zeros.
    /// </summary>
    public Matrix4x4 GetMatrix(int nameID) => Get(nameID).content is Matrix4x4[] matrices ? matrices[0] : Matrix4x4.identity;
    public Texture? GetTexture(string name) => GetTexture(Id(name));
    /// <summary>
    /// The type pattern already rules out a null reference. The comparison after it therefore only
    /// matters where the != operator of Texture counts an existing object as null; the caller then
    /// gets a real null.
    /// </summary>
    public Texture? GetTexture(int nameID) => Get(nameID).content is Texture texture && texture != null ? texture : null;

    public void SetFloat(string name, float value) => SetFloat(Id(name), value);
    public void SetFloat(int nameID, float value) => ClearOverride(nameID).Set(nameID, value);
    public void SetInt(string name, int value) => SetInt(Id(name), value);
    public void SetInt(int nameID, int value) => ClearOverride(nameID).Set(nameID, value);
    public void SetInteger(string name, int value) => SetInt(Id(name), value);
    public void SetInteger(int nameID, int value) => SetInt(nameID, value);
    public void SetColor(string name, Color value) => SetColor(Id(name), value);
    public void SetColor(int nameID, Color value) => ClearOverride(nameID).Set(nameID, value);
    public void SetVector(string name, Vector4 value) => SetVector(Id(name), value);
    public void SetVector(int nameID, Vector4 value) => ClearOverride(nameID).Set(nameID, value);
    public void SetMatrix(string name, Matrix4x4 value) => SetMatrix(Id(name), value);
    public void SetMatrix(int nameID, Matrix4x4 value) => values.Set(nameID, value);
    public void SetTexture(string name, Texture? value) => SetTexture(Id(name), value);
    public void SetTexture(int nameID, Texture? value) => values.Set(nameID, value);
    public void SetTexture(string name, RenderTexture? value, RenderTextureSubElement element) => SetTexture(Id(name), value, element);
    /// <summary>
    /// A null render texture skips Element and is passed on as a null texture.
    /// </summary>
    public void SetTexture(int nameID, RenderTexture? value, RenderTextureSubElement element) =>
        values.Set(nameID, value?.Element(element));

    public Vector2 GetTextureScale(string name) => GetTextureScale(Id(name));
    /// <summary>
    /// The pattern with var matches whatever GetPlacement returns and only gives the vector a name,
    /// so the default branch is never taken. The scale is in x and y, the offset in z and w.
    /// </summary>
    public Vector2 GetTextureScale(int nameID) => GetPlacement(nameID) is var p ? new Vector2(p.x, p.y) : default;
    public Vector2 GetTextureOffset(string name) => GetTextureOffset(Id(name));
    public Vector2 GetTextureOffset(int nameID) => GetPlacement(nameID) is var p ? new Vector2(p.z, p.w) : default;
    public void SetTextureScale(string name, Vector2 value) => SetTextureScale(Id(name), value);
    /// <summary>
    /// Both halves are written together, so the offset must be read first or it would be lost. If
    /// nothing was set before, a scale of (2, 3) stores (2, 3, 0, 0).
    /// </summary>
    public void SetTextureScale(int nameID, Vector2 value) => SetPlacement(nameID, value, GetTextureOffset(nameID));
    public void SetTextureOffset(string name, Vector2 value) => SetTextureOffset(Id(name), value);
    public void SetTextureOffset(int nameID, Vector2 value) => SetPlacement(nameID, GetTextureScale(nameID), value);

    // Array properties are null if they weren't set. Getting or setting one copies the array.
    public float[]? GetFloatArray(string name) => GetFloatArray(Id(name));
    public float[]? GetFloatArray(int nameID) => GetArray<float>(nameID);
    public Color[]? GetColorArray(string name) => GetColorArray(Id(name));
    public Color[]? GetColorArray(int nameID) => GetArray<Color>(nameID);
    public Vector4[]? GetVectorArray(string name) => GetVectorArray(Id(name));
    public Vector4[]? GetVectorArray(int nameID) => GetArray<Vector4>(nameID);
    public Matrix4x4[]? GetMatrixArray(string name) => GetMatrixArray(Id(name));
    public Matrix4x4[]? GetMatrixArray(int nameID) => GetArray<Matrix4x4>(nameID);

    public void GetFloatArray(string name, List<float>? values) => GetFloatArray(Id(name), values);
    /// <summary>
    /// The array from the other overload is already a copy, so changing the list afterwards doesn't
    /// affect the material. If the property has no such array, the list ends up empty, not null.
    /// </summary>
    public void GetFloatArray(int nameID, List<float>? values) => Fill(values, GetFloatArray(nameID));
    public void GetColorArray(string name, List<Color>? values) => GetColorArray(Id(name), values);
    public void GetColorArray(int nameID, List<Color>? values) => Fill(values, GetColorArray(nameID));
    public void GetVectorArray(string name, List<Vector4>? values) => GetVectorArray(Id(name), values);
    public void GetVectorArray(int nameID, List<Vector4>? values) => Fill(values, GetVectorArray(nameID));
    public void GetMatrixArray(string name, List<Matrix4x4>? values) => GetMatrixArray(Id(name), values);
    public void GetMatrixArray(int nameID, List<Matrix4x4>? values) => Fill(values, GetMatrixArray(nameID));

    public void SetFloatArray(string name, List<float>? values) => SetFloatArray(Id(name), values);
    /// <summary>
    /// The parameter hides the member of the same name, so the material's values need the prefix
    /// this. NotNull gets the argument before SetArray runs. The kind is stored with the data and
    /// later decides under which type GetPropertyNames lists the property.
    /// </summary>
    public void SetFloatArray(int nameID, List<float>? values) =>
        this.values.SetArray(nameID, PropertyKind.FloatArray, ShaderProperties.NotNull(values));
    public void SetFloatArray(string name, float[]? values) => SetFloatArray(Id(name), values);
    public void SetFloatArray(int nameID, float[]? values) =>
        this.values.SetArray(nameID, PropertyKind.FloatArray, ShaderProperties.NotNull(values));
    public void SetColorArray(string name, List<Color>? values) => SetColorArray(Id(name), values);
    public void SetColorArray(int nameID, List<Color>? values) =>
        this.values.SetArray(nameID, PropertyKind.ColorArray, ShaderProperties.NotNull(values));
    public void SetColorArray(string name, Color[]? values) => SetColorArray(Id(name), values);
    public void SetColorArray(int nameID, Color[]? values) =>
        this.values.SetArray(nameID, PropertyKind.ColorArray, ShaderProperties.NotNull(values));
    public void SetVectorArray(string name, List<Vector4>? values) => SetVectorArray(Id(name), values);
    public void SetVectorArray(int nameID, List<Vector4>? values) =>
        this.values.SetArray(nameID, PropertyKind.VectorArray, ShaderProperties.NotNull(values));
    public void SetVectorArray(string name, Vector4[]? values) => SetVectorArray(Id(name), values);
    public void SetVectorArray(int nameID, Vector4[]? values) =>
        this.values.SetArray(nameID, PropertyKind.VectorArray, ShaderProperties.NotNull(values));
    public void SetMatrixArray(string name, List<Matrix4x4>? values) => SetMatrixArray(Id(name), values);
    public void SetMatrixArray(int nameID, List<Matrix4x4>? values) =>
        this.values.SetArray(nameID, PropertyKind.MatrixArray, ShaderProperties.NotNull(values));
    public void SetMatrixArray(string name, Matrix4x4[]? values) => SetMatrixArray(Id(name), values);
    public void SetMatrixArray(int nameID, Matrix4x4[]? values) =>
        this.values.SetArray(nameID, PropertyKind.MatrixArray, ShaderProperties.NotNull(values));

    /// <summary>
    /// The handle is made from 0 if the property has no buffer. It identifies the whole buffer: an
    /// offset and size given to SetConstantBuffer can't be read back here.
    /// </summary>
    public GraphicsBufferHandle GetBuffer(string name) => new(Get(Id(name)).content is BufferRange range ? range.buffer.gpu.id : 0);
    public GraphicsBufferHandle GetConstantBuffer(string name) => GetBuffer(name);
    public void SetBuffer(string name, ComputeBuffer? value) => SetBuffer(Id(name), value, 0, 0);
    public void SetBuffer(int nameID, ComputeBuffer? value) => SetBuffer(nameID, value, 0, 0);
    public void SetBuffer(string name, GraphicsBuffer value) => SetBuffer(Id(name), value, 0, 0);
    public void SetBuffer(int nameID, GraphicsBuffer value) => SetBuffer(nameID, value, 0, 0);
    public void SetConstantBuffer(string name, ComputeBuffer? value, int offset, int size) => SetBuffer(Id(name), value, offset, size);
    public void SetConstantBuffer(int nameID, ComputeBuffer? value, int offset, int size) => SetBuffer(nameID, value, offset, size);
    public void SetConstantBuffer(string name, GraphicsBuffer value, int offset, int size) => SetBuffer(Id(name), value, offset, size);
    public void SetConstantBuffer(int nameID, GraphicsBuffer value, int offset, int size) => SetBuffer(nameID, value, offset, size);

    /// <summary>Returns the names of all properties of one type. Buffers always count as constant buffers.</summary>
    public string[] GetPropertyNames(MaterialPropertyType type)
    {
        var names = new List<string>();
        foreach (ShaderSource.Property property in shader?.source.properties ?? [])
            if (TypeOf(property.kind) == type) names.Add(property.name);
        // Adds properties that were set although the shader doesn't declare them; Contains skips
        // names that the first loop found. The kind of the set value counts here, so a property
        // declared as a float but holding a value of kind Int is listed under both types.
        for (int i = 0; i < values.count; i++)
            if (TypeOf(values.At(i).kind) == type && ShaderProperties.NameOf(values.IdAt(i)) is var name && !names.Contains(name))
                names.Add(name);
        return [.. names];
    }

    public string[] GetTexturePropertyNames() => GetPropertyNames(MaterialPropertyType.Texture);
    public void GetTexturePropertyNames(List<string>? outNames) => Fill(outNames, GetTexturePropertyNames());
    public int[] GetTexturePropertyNameIDs() => Array.ConvertAll(GetTexturePropertyNames(), Id);
    public void GetTexturePropertyNameIDs(List<int>? outNames) => Fill(outNames, GetTexturePropertyNameIDs());

    /// <summary>
    /// Colours, vectors and their arrays share the last case, and a kind added to PropertyKind
    /// would land there too unless it gets a case. No kind maps to ComputeBuffer, so asking
    /// GetPropertyNames for that type returns an empty array.
    /// </summary>
    static MaterialPropertyType TypeOf(PropertyKind kind) => kind switch
    {
        PropertyKind.Float or PropertyKind.FloatArray => MaterialPropertyType.Float,
        PropertyKind.Int => MaterialPropertyType.Int,
        PropertyKind.Matrix or PropertyKind.MatrixArray => MaterialPropertyType.Matrix,
        PropertyKind.Texture => MaterialPropertyType.Texture,
        PropertyKind.Buffer => MaterialPropertyType.ConstantBuffer,
        _ => MaterialPropertyType.Vector,
    };

    static void Fill<T>(List<T>? target, T[]? found)
    {
        ArgumentNullException.ThrowIfNull(target);
        // Old entries must go first, because the list should hold just the result, even when
        // nothing was found.
        target.Clear();
        target.AddRange(found ?? []);
    }

    /// <summary>
    /// The stored array can be longer than the part in use, whose length is in whole: with 8
    /// elements and a whole of 3, the caller gets a new array of 3. The element type must match
    /// exactly, so asking for colours where the content is a Vector4 array returns null.
    /// </summary>
    T[]? GetArray<T>(int id) => Get(id) is { content: T[] found } value ? found[..value.whole] : null;

    /// <summary>
    /// Hands out the content without the copy that GetArray makes. Callers must treat an array in
    /// it as read-only and take its length from whole.
    /// </summary>
    internal PropertyValue GetValue(int id) => Get(id);

    PropertyValue Get(int id)
    {
        // A set value wins even if the shader doesn't declare the property or declares it with
        // another kind.
        if (values.TryGet(id, out PropertyValue value)) return value;
        // The default carries no content, so a declared texture, array or buffer that wasn't set
        // still reads as missing, and a matrix as the identity.
        if (Declared(id, out ShaderSource.Property property))
            return new PropertyValue { kind = property.kind, value = property.value, whole = Numbers.ToInt32(property.value.x) };
        // The ID may be that of a texture's scale and offset, which the shader needn't declare
        // itself. For a declared texture, GetVector then returns (1, 1, 0, 0); for an unknown ID,
        // the result stays as the failed lookup left it.
        foreach (ShaderSource.Property texture in shader?.source.properties ?? [])
            if (texture.kind == PropertyKind.Texture && ShaderProperties.PlacementOf(texture.id) == id) value.value = s_wholeTexture;
        return value;
    }

    /// <summary>
    /// Searches the shader's list from the start, so each read of an unset property costs a scan.
    /// Without a shader, the list is empty and nothing counts as declared.
    /// </summary>
    bool Declared(int id, out ShaderSource.Property found)
    {
        foreach (ShaderSource.Property property in shader?.source.properties ?? [])
            if (property.id == id)
            {
                found = property;
                return true;
            }
        found = default;
        return false;
    }

    /// <summary>
    /// Takes the ID of the texture, not of the vector. Unlike Get, it doesn't ask the shader, so a
    /// texture that the shader doesn't know also has scale 1 and offset 0.
    /// </summary>
    Vector4 GetPlacement(int textureId) =>
        values.TryGet(ShaderProperties.PlacementOf(textureId), out PropertyValue value) ? value.value : s_wholeTexture;
    /// <summary>
    /// Goes through SetVector, so that an owning renderer's value for the placement is cleared as
    /// well.
    /// </summary>
    void SetPlacement(int textureId, Vector2 scale, Vector2 offset) =>
        SetVector(ShaderProperties.PlacementOf(textureId), new Vector4(scale.x, scale.y, offset.x, offset.y));

    /// <summary>
    /// Returns the material's values, so that the caller can set this property.
    /// If a renderer owns the material, removes the renderer's value of the property, which would have priority.
    /// </summary>
    ShaderProperties ClearOverride(int id)
    {
        if (owner is not null) owner.ClearProperty(id);
        return values;
    }

    void SetBuffer(int id, ShaderBuffer? buffer, int offset, int size)
    {
        values.SetBuffer(id, buffer, offset, size);
        // Setting null leaves the flag as it was, because another property may still hold a
        // buffer. A true value thus means that a buffer was set at some time, not that one is set
        // now.
        hasBuffers |= buffer != null;
    }
}

public enum MaterialPropertyType { Float, Int, Vector, Matrix, Texture, ConstantBuffer, ComputeBuffer }
