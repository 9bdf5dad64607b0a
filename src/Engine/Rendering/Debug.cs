/*
 * Collects debug lines and discs and draws them at the start of each frame until they expire. The
 * public draw methods turn their arguments into a Line and pass it to Add, which also hooks Draw
 * into the render pipeline on first use. Draw rebuilds one mesh for shapes with a depth test and
 * one for shapes on top, submits them, and only then drops expired entries. The static vertex and
 * index lists are scratch space that both passes refill.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Draws lines and discs in the world for debugging.</summary>
public static class Debug
{
    const float LESS_EQUAL = 4, ALWAYS = 8;
    const int DISC_CORNERS = 16;

    struct Line
    {
        public Vector3 start, end;
        /// <summary>Radius of a horizontal disc around the start position; 0 for a line.</summary>
        public float radius;
        public Color color;
        /// <summary>
        /// Game time from which the entry may be removed. With a duration of 0 it equals the time
        /// of the call.
        /// </summary>
        public double until;
        public bool hasDepthTest;
    }

    static readonly List<Line> s_lines = [];
    static readonly List<Vector3> s_vertices = [];
    static readonly List<Color32> s_colors = [];
    static readonly List<int> s_indices = [], s_triangles = [];
    static Mesh? s_depthTested, s_onTop;
    static Material? s_depthTestedMaterial, s_onTopMaterial;
    static bool s_isListening;

    /// <summary>Pauses the program if a debugger is attached.</summary>
    public static void Break()
    {
        if (Debugger.IsAttached) Debugger.Break();
    }

    public static void DrawLine(Vector3 start, Vector3 end) => DrawLine(start, end, Color.white);

    /// <param name="duration">Seconds of game time; 0 for one frame.</param>
    /// <param name="depthTest">Whether objects in front hide the line.</param>
    public static void DrawLine(Vector3 start, Vector3 end, Color color, float duration = 0, bool depthTest = true) =>
        Add(new Line { start = start, end = end, color = color, until = Time.time + duration, hasDepthTest = depthTest });

    /// <summary>
    /// The ray ends at start + dir, so the length of dir is the length drawn.
    /// </summary>
    public static void DrawRay(Vector3 start, Vector3 dir) => DrawLine(start, start + dir);
    public static void DrawRay(Vector3 start, Vector3 dir, Color color, float duration = 0, bool depthTest = true) =>
        DrawLine(start, start + dir, color, duration, depthTest);

    /// <summary>Draws a filled horizontal disc.</summary>
    public static void DrawDisc(Vector3 center, float radius, Color color, float duration = 0, bool depthTest = true) =>
        Add(new Line { start = center, radius = radius, color = color, until = Time.time + duration, hasDepthTest = depthTest });

    static void Add(in Line line)
    {
        // Registers the callback only once, since each further registration would draw everything
        // again in the same frame.
        if (!s_isListening) RenderPipeline.frameBeginning.Add(static _ => Draw());
        s_isListening = true;
        s_lines.Add(line);
    }

    internal static void Reset()
    {
        s_lines.Clear();
        // Makes the next Add register the callback again, so frameBeginning must no longer hold
        // the old one by then.
        s_isListening = false;
    }

    static void Draw()
    {
        if (s_lines.Count == 0) return;
        Draw(ref s_depthTested, ref s_depthTestedMaterial, hasDepthTest: true);
        Draw(ref s_onTop, ref s_onTopMaterial, hasDepthTest: false);
        // Must follow both passes, otherwise entries with a duration of 0 would vanish before
        // being drawn.
        RemoveExpired();
    }

    /// <summary>Removes expired lines and discs. Also called for frames that aren't drawn.</summary>
    internal static void RemoveExpired()
    {
        // Runs backwards, so that RemoveAt shifts only entries already checked. An entry added at
        // time 10 with duration 0.5 goes at the first check at 10.5 or later.
        for (int i = s_lines.Count - 1; i >= 0; i--)
            if (s_lines[i].until <= Time.time) s_lines.RemoveAt(i);
    }

    /// <summary>
    /// The mesh and material are passed by reference, so that those created on first use stay in
    /// the static fields for later frames.
    /// </summary>
    static void Draw(ref Mesh? mesh, ref Material? material, bool hasDepthTest)
    {
        s_vertices.Clear();
        s_colors.Clear();
        s_indices.Clear();
        s_triangles.Clear();
        // The span avoids copying each struct, but s_lines must not grow or shrink during the
        // loop.
        foreach (ref readonly Line line in CollectionsMarshal.AsSpan(s_lines))
        {
            if (line.hasDepthTest != hasDepthTest) continue;
            if (line.radius > 0) AddDisc(line);
            else
            {
                s_indices.Add(AddVertex(line.start, line.color));
                s_indices.Add(AddVertex(line.end, line.color));
            }
        }
        if (s_vertices.Count == 0) return;
        if (material is null)
        {
            material = StandardMaterials.Make("Engine/Line");
            material.SetFloat("_DepthTest", hasDepthTest ? LESS_EQUAL : ALWAYS);
        }
        mesh ??= new Mesh { name = "debug lines" };
        mesh.SetVertices(CollectionsMarshal.AsSpan(s_vertices));
        mesh.SetColors(CollectionsMarshal.AsSpan(s_colors));
        // Submesh 0 takes the line ends in pairs, submesh 1 the disc triangles. Both index the
        // same vertices.
        mesh.subMeshCount = 2;
        mesh.SetIndices(CollectionsMarshal.AsSpan(s_indices), MeshTopology.Lines);
        mesh.SetIndices(CollectionsMarshal.AsSpan(s_triangles), subMesh: 1);
        mesh.RecalculateBounds();
        for (int part = 0; part < 2; part++)
            Graphics.DrawMesh(mesh, Matrix4x4.identity, material, subMesh: part, shadows: ShadowCastingMode.Off, receiveShadows: false);
    }

    static int AddVertex(Vector3 position, Color color)
    {
        s_vertices.Add(position);
        s_colors.Add(color);
        return s_vertices.Count - 1;
    }

    /// <summary>
    /// Builds a fan around the first corner, without a centre vertex. Triangles start at i = 2 with
    /// corners 0, 1 and 2, so 16 corners give 14 triangles.
    /// </summary>
    static void AddDisc(in Line disc)
    {
        int first = s_vertices.Count;
        for (int i = 0; i < DISC_CORNERS; i++)
        {
            (float sin, float cos) = MathF.SinCos(i * MathF.Tau / DISC_CORNERS);
            AddVertex(disc.start + new Vector3(sin, 0, cos) * disc.radius, disc.color);
            if (i > 1) s_triangles.AddRange([first, first + i - 1, first + i]);
        }
    }
}
