using System;

namespace Engine;

/// <summary>
/// Draws without scene objects. Meshes from DrawMesh and DrawMeshes are drawn later, by the cameras of this frame.
/// All other methods take effect immediately.
/// </summary>
public static class Graphics
{
    public const int MAX_INSTANCES = 1023;

    static readonly int s_mainTexture = ShaderProperties.IdOf("_MainTex");

    /// <param name="camera">Null for all cameras.</param>
    public static void DrawMesh(Mesh mesh, in Matrix4x4 objectToWorld, Material material, int layer = 0, Camera? camera = null,
        int subMesh = 0, PropertyBlock? properties = null, ShadowCastingMode shadows = ShadowCastingMode.On, bool receiveShadows = true) =>
        DrawRequests.Add(mesh, subMesh, material, objectToWorld, null, GeometryUtils.TransformBounds(objectToWorld, mesh.bounds),
            properties, layer, camera, shadows, receiveShadows, objectToWorld.determinant < 0);

    /// <summary>
    /// Draws up to 1,023 instances together.
    /// Arrays in the properties give each instance its own value, if the shader declares the property as "#instance".
    /// </summary>
    public static void DrawMeshes(Mesh mesh, int subMesh, Material material, ReadOnlySpan<Matrix4x4> matrices,
        PropertyBlock? properties = null, ShadowCastingMode shadows = ShadowCastingMode.On, bool receiveShadows = true,
        int layer = 0, Camera? camera = null)
    {
        if (matrices.Length == 0) return;
        InstanceData instances = FillInstances(material, matrices, properties);
        Bounds bounds = GeometryUtils.TransformBounds(matrices[0], mesh.bounds);
        for (int i = 1; i < matrices.Length; i++) bounds.Encapsulate(GeometryUtils.TransformBounds(matrices[i], mesh.bounds));
        if (instances.TakeMirrored() is { } mirrored)
            DrawRequests.Add(mesh, subMesh, material, Matrix4x4.identity, mirrored, bounds,
                properties, layer, camera, shadows, receiveShadows, isMirrored: true);
        if (instances.count > 0)
            DrawRequests.Add(mesh, subMesh, material, Matrix4x4.identity, instances, bounds,
                properties, layer, camera, shadows, receiveShadows, isMirrored: false);
    }

    /// <summary>Draws any number of instances together, from records that jobs can write.</summary>
    /// <param name="records">
    /// For each instance the first three rows of its matrix, then its values of the shader's "#instance" properties.
    /// </param>
    /// <param name="bounds">World-space bounds of all instances.</param>
    /// <param name="values">
    /// IDs of the properties in each record, where each property takes one vector. Other properties get the material's values.
    /// If no IDs are given, each record must contain all "#instance" properties, in the order of their declarations.
    /// </param>
    /// <param name="isMirrored">Whether the matrices of all instances mirror the mesh.</param>
    public static void DrawMeshes(Mesh mesh, int subMesh, Material material, ReadOnlySpan<Vector4> records, in Bounds bounds,
        ShadowCastingMode shadows = ShadowCastingMode.On, bool receiveShadows = true,
        int layer = 0, Camera? camera = null, ReadOnlySpan<int> values = default, bool isMirrored = false)
    {
        if (records.Length == 0) return;
        InstanceData instances = InstanceData.Rent();
        instances.Fill(material.shader ?? throw new ArgumentException($"Material '{material.name}' has no shader"),
            records, values, material);
        DrawRequests.Add(mesh, subMesh, material, Matrix4x4.identity, instances, bounds,
            null, layer, camera, shadows, receiveShadows, isMirrored);
    }

    /// <summary>Sets the target of the following draws, which use its full size. Null is the screen.</summary>
    public static void SetTarget(RenderTexture? target) => GraphicsDevice.SetTarget(target == null ? GraphicsDevice.screen : target.target);

    /// <summary>Sets two colour targets, for shaders with two outputs.</summary>
    public static void SetTargets(RenderTexture first, RenderTexture second) => GraphicsDevice.SetTarget(first.TargetWith(second));

    /// <summary>Fills the current target. Depth and stencil are cleared only if requested.</summary>
    public static void Clear(Color color, bool depth = false) =>
        GraphicsDevice.Clear(LinearLight.From(color), depth ? 1 : null, depth ? 0 : null);

    /// <summary>Copies a texture, scaled to the target's size. Null is the screen.</summary>
    public static void Blit(Texture source, RenderTexture? target) => Blit(source, target, StandardMaterials.copy, 0);

    /// <summary>Draws one pass of a material over the whole target. The material gets the source as "_MainTex".</summary>
    public static void Blit(Texture? source, RenderTexture? target, Material material, int pass = 0)
    {
        // Reading this property may draw into the source, which changes the render target. So it is read before the target is set.
        _ = source?.drawn;
        if (source != null) material.SetTexture(s_mainTexture, source);
        SetTarget(target);
        if (material.SetPass(pass)) GraphicsDevice.DrawScreen();
    }

    /// <summary>Draws instances immediately into the current target, with the view of the current camera.</summary>
    public static void DrawMeshesNow(Mesh mesh, int subMesh, Material material, int pass, ReadOnlySpan<Matrix4x4> matrices,
        PropertyBlock? properties = null)
    {
        if (matrices.Length == 0) return;
        DrawItem item = new()
        {
            mesh = mesh, subMesh = subMesh, material = material, own = properties?.values, keywords = PipelineKeyword.Instanced,
        };
        InstanceData instances = FillInstances(material, matrices, properties);
        if (instances.TakeMirrored() is { } mirrored)
        {
            item.instances = mirrored;
            item.isMirrored = true;
            DrawQueue.DrawNow(ref item, pass);
        }
        item.instances = instances;
        item.isMirrored = false;
        if (instances.count > 0) DrawQueue.DrawNow(ref item, pass);
    }

    /// <summary>Starts a named group of draw calls for graphics debuggers. The group ends when the returned scope is disposed.</summary>
    public static RenderScope Scope(string name) => new(name);

    static InstanceData FillInstances(Material material, ReadOnlySpan<Matrix4x4> matrices, PropertyBlock? properties)
    {
        if (matrices.Length > MAX_INSTANCES)
            throw new ArgumentException($"One draw has at most {MAX_INSTANCES} instances, not {matrices.Length}");
        InstanceData instances = InstanceData.Rent();
        instances.Fill(material.shader ?? throw new ArgumentException($"Material '{material.name}' has no shader"),
            matrices, properties?.values, material);
        return instances;
    }
}

public readonly ref struct RenderScope
{
    internal RenderScope(string name) => GraphicsDevice.BeginScope(name);
    public void Dispose() => GraphicsDevice.EndScope();
}
