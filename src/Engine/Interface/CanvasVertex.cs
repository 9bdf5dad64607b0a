using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>A corner of what a graphic draws, in the graphic's own space. Shaders find the channels where they find those of a mesh.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct CanvasVertex
{
    /// <summary>No tone, and colours multiply.</summary>
    internal static readonly Color32 PLAIN = new(0, 0, 0, 255);

    public Vector3 position;
    public Color32 color;
    /// <summary>Tone mode, tone strength, colour mode, colour strength: set by the canvas from the graphic's effect.</summary>
    internal Color32 effect;
    /// <summary>Where in the picture.</summary>
    public Vector4 uv0;
    /// <summary>For materials of one's own; the canvas hands them on when its additional channels say so.</summary>
    public Vector4 uv1, uv2, uv3;
    public Vector3 normal;
    public Vector4 tangent;

    public CanvasVertex(Vector3 position, Color32 color, Vector2 uv)
    {
        this = default;
        this.position = position;
        this.color = color;
        uv0 = new Vector4(uv.x, uv.y, 0, 0);
        normal = Vector3.back;
        tangent = new Vector4(1, 0, 0, -1);
    }
}
