using System.Collections.Generic;
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Lines in the world that help to find a fault. All cameras see them.</summary>
public static class Debug
{
    const float LESS_EQUAL = 4, ALWAYS = 8;

    struct Line
    {
        public Vector3 start, end;
        public Color color;
        public double until;
        public bool isHidden;
    }

    static readonly List<Line> s_lines = [];
    static readonly List<Vector3> s_corners = [];
    static readonly List<Color32> s_colors = [];
    static readonly List<int> s_indices = [];
    static Mesh? s_hidden, s_onTop;
    static Material? s_hiddenMaterial, s_onTopMaterial;
    static bool s_isListening;

    /// <summary>Stops a debugger that looks at the program.</summary>
    public static void Break()
    {
        if (Debugger.IsAttached) Debugger.Break();
    }

    public static void DrawLine(Vector3 start, Vector3 end) => DrawLine(start, end, Color.white);

    /// <param name="duration">Seconds; 0 is one frame.</param>
    /// <param name="depthTest">Whether things in front hide it.</param>
    public static void DrawLine(Vector3 start, Vector3 end, Color color, float duration = 0, bool depthTest = true)
    {
        if (!s_isListening) RenderPipeline.frameBeginning.Add(static _ => Draw());
        s_isListening = true;
        s_lines.Add(new Line { start = start, end = end, color = color, until = Time.timeAsDouble + duration, isHidden = depthTest });
    }

    public static void DrawRay(Vector3 start, Vector3 dir) => DrawLine(start, start + dir);
    public static void DrawRay(Vector3 start, Vector3 dir, Color color, float duration = 0, bool depthTest = true) => DrawLine(start, start + dir, color, duration, depthTest);

    internal static void Reset()
    {
        s_lines.Clear();
        s_isListening = false;
    }

    static void Draw()
    {
        if (s_lines.Count == 0) return;
        Draw(ref s_hidden, ref s_hiddenMaterial, isHidden: true);
        Draw(ref s_onTop, ref s_onTopMaterial, isHidden: false);
        ForgetOld();
    }

    /// <summary>Also those of frames that aren't drawn.</summary>
    internal static void ForgetOld()
    {
        for (int i = s_lines.Count - 1; i >= 0; i--)
            if (s_lines[i].until <= Time.timeAsDouble) s_lines.RemoveAt(i);
    }

    static void Draw(ref Mesh? mesh, ref Material? material, bool isHidden)
    {
        s_corners.Clear();
        s_colors.Clear();
        s_indices.Clear();
        foreach (ref readonly Line line in CollectionsMarshal.AsSpan(s_lines))
        {
            if (line.isHidden != isHidden) continue;
            s_indices.Add(s_corners.Count);
            s_indices.Add(s_corners.Count + 1);
            s_corners.Add(line.start);
            s_corners.Add(line.end);
            s_colors.Add(line.color);
            s_colors.Add(line.color);
        }
        if (s_corners.Count == 0) return;
        if (material is null)
        {
            material = StandardMaterials.Make("Engine/Line");
            material.SetFloat("_DepthTest", isHidden ? LESS_EQUAL : ALWAYS);
        }
        mesh ??= new Mesh { name = "debug lines" };
        mesh.SetVertices(CollectionsMarshal.AsSpan(s_corners));
        mesh.SetColors(CollectionsMarshal.AsSpan(s_colors));
        mesh.SetIndices(CollectionsMarshal.AsSpan(s_indices), MeshTopology.Lines);
        mesh.RecalculateBounds();
        Graphics.DrawMesh(mesh, Matrix4x4.identity, material, shadows: ShadowCastingMode.Off, receiveShadows: false);
    }
}
