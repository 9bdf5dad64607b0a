using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// A vertex of a graphic. Its position, colour and texture coordinates have the same attribute locations in shaders as those of meshes.
/// </summary>
[StructLayout(LayoutKind.Explicit)]
public struct CanvasVertex(Vector3 position, Color32 color, Vector2 uv)
{
    /// <summary>The default <see cref="effect"/>: the shader only multiplies the texture by the vertex colour.</summary>
    internal static readonly Color32 PLAIN = new(0, 0, 0, 255);

    [FieldOffset(0)] public Vector3 position = position;
    [FieldOffset(12)] public Color32 color = color;
    /// <summary>
    /// x and y: texture coordinates.
    /// z: for sprites, the mip level bias; for text, how the shader reads the glyph's texture.
    /// w: 1 if the shader moves the vertex to the nearest pixel.
    /// </summary>
    [FieldOffset(16)] public Vector4 uv0 = new(uv.x, uv.y, 0, 0);
    /// <summary>Tone mode, tone strength, colour mode, colour strength: set by the canvas from the graphic's effect.</summary>
    [FieldOffset(32)] internal Color32 effect;
    /// <summary>Left, bottom, right and top of the texture area that may be sampled; zero means the whole texture.</summary>
    [FieldOffset(36)] internal Vector4 part;

    /// <summary>Position and colour together, so that loops over many vertices can process them as one SIMD vector.</summary>
    [FieldOffset(0)] internal Vector4 head;
}

/// <summary>
/// Additional attributes of a vertex for custom materials.
/// Shaders only get those that are selected in <see cref="Canvas.additionalShaderChannels"/>.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
public struct CanvasChannels
{
    internal static readonly CanvasChannels PLAIN = new() { normal = Vector3.back, tangent = new Vector4(1, 0, 0, -1) };

    public Vector4 uv1, uv2, uv3;
    public Vector3 normal;
    public Vector4 tangent;
}
