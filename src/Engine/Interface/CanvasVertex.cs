using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// A corner of what a graphic draws, in the graphic's own space.
/// Shaders find the channels where they find those of a mesh.
/// </summary>
[StructLayout(LayoutKind.Explicit)]
public struct CanvasVertex(Vector3 position, Color32 color, Vector2 uv)
{
    /// <summary>No tone, and colours multiply.</summary>
    internal static readonly Color32 PLAIN = new(0, 0, 0, 255);

    [FieldOffset(0)] public Vector3 position = position;
    [FieldOffset(12)] public Color32 color = color;
    /// <summary>Where in the picture.</summary>
    [FieldOffset(16)] public Vector4 uv0 = new(uv.x, uv.y, 0, 0);
    /// <summary>Tone mode, tone strength, colour mode, colour strength: set by the canvas from the graphic's effect.</summary>
    [FieldOffset(32)] internal Color32 effect;
    /// <summary>Left, bottom, right and top of what may be read of the picture; zero is everything.</summary>
    [FieldOffset(36)] internal Vector4 part;

    /// <summary>Position and colour at once, for loops over many corners.</summary>
    [FieldOffset(0)] internal Vector4 head;
}

/// <summary>What a corner has for materials of one's own. The canvas hands on what its additional channels say.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct CanvasChannels
{
    internal static readonly CanvasChannels PLAIN = new() { normal = Vector3.back, tangent = new Vector4(1, 0, 0, -1) };

    public Vector4 uv1, uv2, uv3;
    public Vector3 normal;
    public Vector4 tangent;
}
