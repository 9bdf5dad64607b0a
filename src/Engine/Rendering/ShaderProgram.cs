using System;

namespace Engine;

/// <summary>Keywords that are set by the engine, not by materials.</summary>
[Flags]
enum PipelineKeyword : ulong { None = 0, Instanced = 1, Skinned = 2, Unshadowed = 4 }

static class PipelineKeywords
{
    public const int COUNT = 3;
    /// <summary>The keywords' names in shader code, in the order of the bits of <see cref="PipelineKeyword"/>.</summary>
    public static readonly string[] NAMES = ["INSTANCED", "SKINNED", "UNSHADOWED"];
}

/// <summary>
/// A compiled variant of a shader. Each input comes from the first of these that has a value:
/// the renderer, the material, the global values, the defaults.
/// Inputs that the shader declares as properties ignore the global values.
/// </summary>
sealed class ShaderProgram
{
    enum Role : byte { Value, TextureSize, TexturePlacement }

    struct Input
    {
        public int id, location, unit, length;
        public GpuUniformKind kind;
        public Role role;
        /// <summary>Whether the input belongs to a property that the shader declares. If so, global values are ignored.</summary>
        public bool isOfMaterial;
        public Vector4 defaultValue;
        public string texture;
    }

    static readonly Vector4 s_placement = new(1, 1, 0, 0);
    static Vector4[] s_colors = new Vector4[16];

    /// <summary>The program on the graphics card; null if it didn't compile.</summary>
    public readonly GpuProgram? gpu;
    /// <summary>Location of the uniform with the object's matrix.</summary>
    public readonly int matrixLocation;
    /// <summary>Location of the uniform that tells shaders where the renderer's bone matrices start in the shared buffer.</summary>
    public readonly int firstBoneLocation;
    /// <summary>Whether the shader has a normal map, which requires tangents.</summary>
    public readonly bool hasNormalMap;

    readonly Input[] _inputs = [], _textures = [];
    Material? _material;
    int _materialVersion, _globalVersion;

    public ShaderProgram(GpuProgram? gpu, ShaderSource source)
    {
        this.gpu = gpu;
        if (gpu == null) return;
        matrixLocation = gpu.Location("_ObjectToWorld");
        firstBoneLocation = gpu.Location("_FirstBone");
        hasNormalMap = source.properties.Exists(static property => property.texture == "bump");
        Input[] all = Array.ConvertAll(
            Array.FindAll(gpu.uniforms, uniform => uniform.location != matrixLocation && uniform.location != firstBoneLocation),
            uniform => Describe(uniform, source));
        _textures = Array.FindAll(all, static input => input.kind == GpuUniformKind.Texture);
        _inputs = Array.FindAll(all, static input => input.kind != GpuUniformKind.Texture);
    }

    /// <summary>
    /// Makes this the device's current program and sets a material's values.
    /// Set the render state after this call, not before: the call may create and clear render textures, which changes the state.
    /// </summary>
    public void Apply(Material material, ShaderProperties? own)
    {
        GraphicsDevice.Use(gpu!);
        foreach (ref readonly Input input in _textures.AsSpan())
        {
            PropertyValue value = default;
            Find(input, input.id, material, own, out value);
            Texture? texture = value.content as Texture;
            GraphicsDevice.SetTexture(input.unit, (texture == null ? DefaultOf(input.texture) : texture).drawn);
        }
        if (material.hasBuffers) ApplyBuffers(material.values);
        if (own == null && ReferenceEquals(_material, material)
            && _materialVersion == material.values.version && _globalVersion == Shader.s_globals.version) return;
        foreach (ref readonly Input input in _inputs.AsSpan()) Send(input, material, own);
        _material = own == null ? material : null;
        _materialVersion = material.values.version;
        _globalVersion = Shader.s_globals.version;
    }

    /// <summary>Finds an input's value. If a renderer's own texture was destroyed, the material's is used.</summary>
    static bool Find(in Input input, int id, Material material, ShaderProperties? own, out PropertyValue value) =>
        own != null && own.TryGet(id, out value) && value.content is not Texture { isDestroyed: true }
        || material.values.TryGet(id, out value)
        || !input.isOfMaterial && Shader.s_globals.TryGet(id, out value);

    static void Send(in Input input, Material material, ShaderProperties? own)
    {
        bool isFound = Find(input, input.id, material, own, out PropertyValue value);
        Vector4 vector = isFound ? value.sent : input.defaultValue;
        if (input.role == Role.TextureSize)
        {
            Texture texture = isFound && value.content is Texture { hasFailed: false } found && found != null ? found : Texture2D.white;
            vector = new Vector4(1f / texture.width, 1f / texture.height, texture.width, texture.height);
        }
        if (input.length > 1) Clear(input);
        if (value.content is Array array && input.role == Role.Value)
        {
            SendArray(input, array, Math.Min(value.whole, input.length));
            return;
        }
        switch (input.kind)
        {
            case GpuUniformKind.Float: GraphicsDevice.SetUniform(input.location, vector.x); break;
            case GpuUniformKind.Vector2: GraphicsDevice.SetUniform(input.location, new Vector2(vector.x, vector.y)); break;
            case GpuUniformKind.Vector3: GraphicsDevice.SetUniform(input.location, new Vector3(vector.x, vector.y, vector.z)); break;
            case GpuUniformKind.Vector4: GraphicsDevice.SetUniform(input.location, vector); break;
            case GpuUniformKind.Int: GraphicsDevice.SetUniform(input.location, isFound ? value.whole : Numbers.ToInt32(vector.x)); break;
            case GpuUniformKind.Matrix: GraphicsDevice.SetUniform(input.location, Matrix4x4.identity); break;
        }
    }

    /// <summary>
    /// Sets all elements of an array to 0. Without this, elements that have no value would keep another material's value.
    /// </summary>
    static void Clear(in Input input)
    {
        switch (input.kind)
        {
            case GpuUniformKind.Float: GraphicsDevice.SetUniforms(input.location, stackalloc float[input.length]); break;
            case GpuUniformKind.Vector4: GraphicsDevice.SetUniforms(input.location, stackalloc Vector4[input.length]); break;
            case GpuUniformKind.Matrix: GraphicsDevice.SetUniforms(input.location, stackalloc Matrix4x4[input.length]); break;
        }
    }

    static void SendArray(in Input input, Array array, int count)
    {
        switch (array)
        {
            case Matrix4x4[] matrices when input.kind == GpuUniformKind.Matrix:
                GraphicsDevice.SetUniforms(input.location, matrices.AsSpan(0, count));
                break;
            case Vector4[] vectors when input.kind == GpuUniformKind.Vector4:
                GraphicsDevice.SetUniforms(input.location, vectors.AsSpan(0, count));
                break;
            case float[] floats when input.kind == GpuUniformKind.Float:
                GraphicsDevice.SetUniforms(input.location, floats.AsSpan(0, count));
                break;
            case Color[] colors when input.kind == GpuUniformKind.Vector4:
                if (s_colors.Length < count) s_colors = new Vector4[count];
                for (int i = 0; i < count; i++) s_colors[i] = LinearLight.From(colors[i]);
                GraphicsDevice.SetUniforms(input.location, s_colors.AsSpan(0, count));
                break;
        }
    }

    /// <summary>Binds each buffer property to the uniform block of the same name.</summary>
    static void ApplyBuffers(ShaderProperties values)
    {
        for (int i = 0; i < values.count; i++)
            if (values.At(i).content is BufferRange range && range.buffer.gpu.isAlive)
                GraphicsDevice.SetBlock(GpuProgram.BlockSlot(ShaderProperties.NameOf(values.IdAt(i))), range.buffer.gpu, range.offset,
                    range.size > 0 ? range.size : range.buffer.gpu.size - range.offset);
    }

    static Texture2D DefaultOf(string name) => name switch { "black" => Texture2D.black, "bump" => Texture2D.bump, _ => Texture2D.white };

    static Input Describe(GpuUniform uniform, ShaderSource source)
    {
        string name = uniform.name;
        var input = new Input
        {
            kind = uniform.kind, location = uniform.location, unit = uniform.unit, length = uniform.length, texture = "white",
        };
        if (name.EndsWith("_Texels"))
        {
            input.role = Role.TextureSize;
            name = name[..^7];
        }
        else if (name.EndsWith("_ST"))
        {
            input.role = Role.TexturePlacement;
            input.defaultValue = s_placement;
        }
        input.id = ShaderProperties.IdOf(name);
        foreach (ShaderSource.Property property in source.properties)
        {
            if (property.id != input.id && !(input.role == Role.TexturePlacement && property.name + "_ST" == name)) continue;
            input.isOfMaterial = true;
            if (property.id != input.id) break;
            input.defaultValue = property.kind == PropertyKind.Color ? LinearLight.From(property.value) : property.value;
            input.texture = property.texture;
        }
        return input;
    }
}
