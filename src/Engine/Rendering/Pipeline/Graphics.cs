using System;

namespace Engine;

/// <summary>
/// Drawing without scene objects.
/// DrawMesh and DrawMeshes ask the cameras of this frame to draw something among the rest; everything else happens at once,
/// for passes and for notices of the pipeline.
/// </summary>
public static class Graphics
{
    public const int MAX_INSTANCES = 1023;

    static readonly int s_mainTexture = ShaderProperties.IdOf("_MainTex");

    /// <param name="camera">Null asks all cameras.</param>
    public static void DrawMesh(Mesh mesh, in Matrix4x4 place, Material material, int layer = 0, Camera? camera = null, int subMesh = 0,
        PropertyBlock? properties = null, ShadowCastingMode shadows = ShadowCastingMode.On, bool receiveShadows = true) =>
        DrawRequests.Add(mesh, subMesh, material, place, null, GeometryUtils.TransformBounds(place, mesh.bounds),
            properties, layer, camera, shadows, receiveShadows, place.determinant < 0);

    /// <summary>
    /// One draw for up to 1,023 places.
    /// Arrays among the properties give each instance its own value where the shader lists it as "#instance".
    /// </summary>
    public static void DrawMeshes(Mesh mesh, int subMesh, Material material, ReadOnlySpan<Matrix4x4> places,
        PropertyBlock? properties = null, ShadowCastingMode shadows = ShadowCastingMode.On, bool receiveShadows = true,
        int layer = 0, Camera? camera = null)
    {
        if (places.Length == 0) return;
        InstanceData instances = FillInstances(material, places, properties);
        Bounds bounds = GeometryUtils.TransformBounds(places[0], mesh.bounds);
        for (int i = 1; i < places.Length; i++) bounds.Encapsulate(GeometryUtils.TransformBounds(places[i], mesh.bounds));
        if (instances.TakeMirrored() is { } mirrored)
            DrawRequests.Add(mesh, subMesh, material, Matrix4x4.identity, mirrored, bounds,
                properties, layer, camera, shadows, receiveShadows, isMirrored: true);
        if (instances.count > 0)
            DrawRequests.Add(mesh, subMesh, material, Matrix4x4.identity, instances, bounds,
                properties, layer, camera, shadows, receiveShadows, isMirrored: false);
    }

    /// <summary>
    /// One draw for any number of records as the shader reads them, which jobs can write: the first three rows of the place,
    /// then each "#instance" value as a vector, or as three rows where it is a matrix.
    /// </summary>
    /// <param name="bounds">Around all of them.</param>
    /// <param name="values">
    /// For any shader: names the values that stand in the records, a vector each.
    /// The shader gets those that it lists, and others from the material.
    /// </param>
    /// <param name="isMirrored">Whether they show the mesh as in a mirror, all of them.</param>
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

    /// <summary>Draws that follow go there, over its whole size. Null is the screen.</summary>
    public static void SetTarget(RenderTexture? target) => GraphicsDevice.SetTarget(target == null ? GraphicsDevice.screen : target.target);

    /// <summary>Two colours at once, from a shader with two outputs.</summary>
    public static void SetTargets(RenderTexture first, RenderTexture second) => GraphicsDevice.SetTarget(first.TargetWith(second));

    /// <summary>Fills the current target; depth stays unless asked for.</summary>
    public static void Clear(Color color, bool depth = false) =>
        GraphicsDevice.Clear(LinearLight.From(color), depth ? 1 : null, depth ? 0 : null);

    /// <summary>Copies a picture, stretched to the target's size. Null is the screen.</summary>
    public static void Blit(Texture source, RenderTexture? target) => Blit(source, target, StandardMaterials.copy, 0);

    /// <summary>Draws over all of the target with a pass of a material whose "_MainTex" is the source.</summary>
    public static void Blit(Texture? source, RenderTexture? target, Material material, int pass = 0)
    {
        // Asking for the source's pixels may draw as well, so that comes first.
        _ = source?.drawn;
        if (source != null) material.SetTexture(s_mainTexture, source);
        SetTarget(target);
        if (material.SetPass(pass)) GraphicsDevice.DrawScreen();
    }

    /// <summary>Into the current target, seen as the current camera sees it.</summary>
    public static void DrawMeshesNow(Mesh mesh, int subMesh, Material material, int pass, ReadOnlySpan<Matrix4x4> places,
        PropertyBlock? properties = null)
    {
        if (places.Length == 0) return;
        DrawItem item = new()
        {
            mesh = mesh, subMesh = subMesh, material = material, own = properties?.values, keywords = PipelineKeyword.Instanced,
        };
        InstanceData instances = FillInstances(material, places, properties);
        if (instances.TakeMirrored() is { } mirrored)
        {
            (item.instances, item.isMirrored) = (mirrored, true);
            DrawQueue.DrawNow(ref item, pass);
        }
        (item.instances, item.isMirrored) = (instances, false);
        if (instances.count > 0) DrawQueue.DrawNow(ref item, pass);
    }

    /// <summary>Names what is drawn until it is disposed, for tools that look into a frame.</summary>
    public static RenderScope Scope(string name) => new(name);

    static InstanceData FillInstances(Material material, ReadOnlySpan<Matrix4x4> places, PropertyBlock? properties)
    {
        if (places.Length > MAX_INSTANCES)
            throw new ArgumentException($"One draw has at most {MAX_INSTANCES} instances, not {places.Length}");
        InstanceData instances = InstanceData.Rent();
        instances.Fill(material.shader ?? throw new ArgumentException($"Material '{material.name}' has no shader"),
            places, properties?.values, material);
        return instances;
    }
}

public readonly ref struct RenderScope
{
    internal RenderScope(string name) => GraphicsDevice.BeginScope(name);
    public void Dispose() => GraphicsDevice.EndScope();
}
