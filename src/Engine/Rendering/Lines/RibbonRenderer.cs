using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>How a texture is mapped to a ribbon: once over its whole length, or once per unit of length.</summary>
public enum LineTextureMode { Stretch, Tile }

/// <summary>
/// Draws a ribbon through points, which turns its flat side to each camera. Its width and colour can change along its length.
/// </summary>
[Stored]
public abstract partial class RibbonRenderer : Renderer
{
    /// <summary>
    /// If the cosine of the angle between the directions of two segments is below this value, their corner is bevelled instead of mitred.
    /// </summary>
    const float SHARP = -0.3f;

    static readonly List<Vector3> s_points = [];

    [Stored] AnimationCurve _widthAlong = AnimationCurve.Constant(0, 1, 1);
    [Stored] Gradient _colorGradient = new();

    [Stored] float _widthScale = 1;
    public LineTextureMode textureMode;

    readonly QuadMesh _mesh = new("ribbon");
    /// <summary>Positions along the length, from 0 to 1, where colour or width have a key: the ribbon needs vertices there.</summary>
    float[]? _bends;

    protected RibbonRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    /// <summary>
    /// The width along the ribbon, as a multiple of <see cref="widthScale"/>. Time 0 of the curve is the ribbon's start, and 1 its end.
    /// </summary>
    public AnimationCurve widthAlong
    {
        get => _widthAlong;
        set
        {
            _widthAlong = value ?? throw new ArgumentNullException(nameof(value));
            _bends = null;
            MarkBoundsChanged();
        }
    }

    /// <summary>The colour along the ribbon. Reading returns a copy, so changes to it only apply when it is assigned again.</summary>
    public Gradient colorGradient
    {
        get
        {
            var copy = new Gradient { mode = _colorGradient.mode };
            copy.SetKeys(_colorGradient.colorKeys, _colorGradient.alphaKeys);
            return copy;
        }
        set
        {
            _colorGradient = value ?? throw new ArgumentNullException(nameof(value));
            _bends = null;
        }
    }

    public float widthScale
    {
        get => _widthScale;
        set
        {
            _widthScale = value;
            MarkBoundsChanged();
        }
    }

    public float startWidth { get => _widthAlong.Evaluate(0) * widthScale; set => SetWidths(value, endWidth); }
    public float endWidth { get => _widthAlong.Evaluate(1) * widthScale; set => SetWidths(startWidth, value); }

    /// <summary>Adds the points in world space, in order.</summary>
    private protected abstract void GetPoints(List<Vector3> points);

    /// <summary>Returns the end of the connected piece that starts at the given index: the index after its last point.</summary>
    private protected virtual int FindEnd(int start) => s_points.Count;

    /// <summary>The texture coordinate at the first point if the texture is tiled. From there, it grows by 1 per unit of length.</summary>
    private protected virtual float textureStart => 0;

    protected override Material? standardMaterial => StandardMaterials.tinted;
    protected internal override bool isInWorldSpace => true;

    protected override Bounds GetLocalBounds()
    {
        CollectPoints();
        Bounds result = GeometryUtils.BoundsAround(CollectionsMarshal.AsSpan(s_points));
        float width = 0;
        foreach (float at in Bends) width = MathF.Max(width, _widthAlong.Evaluate(at) * widthScale);
        result.extents += new Vector3(width, width, width);
        return result;
    }

    protected internal override Mesh? GetMesh(Camera camera)
    {
        CollectPoints();
        if (s_points.Count < 2) return null;
        _mesh.Begin();
        Build(CollectionsMarshal.AsSpan(s_points), camera);
        return _mesh.End();
    }

    protected override void OnDestroy() => _mesh.Destroy();

    void CollectPoints()
    {
        s_points.Clear();
        GetPoints(s_points);
    }

    void SetWidths(float start, float end)
    {
        if (widthScale == 0) widthScale = 1;
        Keyframe[] keys = _widthAlong.keys;
        if (keys.Length <= 2) widthAlong = AnimationCurve.Linear(0, start / widthScale, 1, end / widthScale);
        else
        {
            keys[0].value = start / widthScale;
            keys[^1].value = end / widthScale;
            widthAlong = new AnimationCurve(keys);
        }
    }

    float[] Bends
    {
        get
        {
            if (_bends != null) return _bends;
            var all = new SortedSet<float> { 0, 1 };
            foreach (GradientColorKey key in _colorGradient.colorKeys) all.Add(Maths.Clamp01(key.time));
            foreach (GradientAlphaKey key in _colorGradient.alphaKeys) all.Add(Maths.Clamp01(key.time));
            foreach (Keyframe key in _widthAlong.keys) all.Add(Maths.Clamp01(key.time));
            return _bends = [.. all];
        }
    }

    void Build(ReadOnlySpan<Vector3> points, Camera camera)
    {
        float length = 0, passed = 0;
        for (int start = 0; start < points.Length; start = FindEnd(start)) length += LengthOf(points[start..FindEnd(start)]);
        if (length == 0) return;
        for (int start = 0; start < points.Length; start = FindEnd(start))
            passed = BuildPiece(points[start..FindEnd(start)], camera, length, passed);
    }

    /// <param name="length">Length of all pieces together.</param>
    /// <param name="passed">Length of all earlier pieces. The method returns this length including the new piece.</param>
    float BuildPiece(ReadOnlySpan<Vector3> points, Camera camera, float length, float passed)
    {
        bool isLoop = points.Length > 3 && points[0].Equals(points[^1]);
        Vector3 cameraPosition = camera.transform.position;
        Vector3? forward = camera.orthographic ? camera.transform.forward : null;

        Vector3 before = isLoop ? points[^1] - points[^2] : default, side = default;
        float[] bends = Bends;
        int bend = 1, last = -1;
        while (bend < bends.Length && bends[bend] * length < passed) bend++;
        for (int i = 1; i < points.Length; i++)
        {
            Vector3 from = points[i - 1], to = points[i], direction = to - from;
            float stretch = direction.magnitude;
            if (stretch == 0) continue;
            Vector3 next = i + 1 < points.Length ? points[i + 1] - to : isLoop ? points[1] - points[0] : default;
            if (side == default) side = Side(direction, from);
            Vector3 end = Side(direction, to), ahead = next == default ? default : Side(next, to);
            // At a sharp corner, the end of one segment and the start of the next have vertices of their own.
            // At other corners they share vertices.
            if (IsSharp(before, direction)) last = AddRow(from, side, passed, length, last);
            else if (last < 0) last = AddRow(from, before == default ? side : Miter(Side(before, from), side), passed, length, last);
            for (; bend < bends.Length && bends[bend] * length < passed + stretch; bend++)
            {
                float at = (bends[bend] * length - passed) / stretch;
                if (at > 0) last = AddRow(from + direction * at, Vector3.Lerp(side, end, at), passed + stretch * at, length, last);
            }
            passed += stretch;
            last = AddRow(to, next == default || IsSharp(direction, next) ? end : Miter(end, ahead), passed, length, last);
            before = direction;
            side = ahead;
        }
        return passed;

        // Returns the direction to the left of the segment as the camera sees it. For a segment that leads to the right, this is up.
        Vector3 Side(Vector3 direction, Vector3 at) => Vector3.Cross(forward ?? at - cameraPosition, direction).normalized;
    }

    static float LengthOf(ReadOnlySpan<Vector3> points)
    {
        float length = 0;
        for (int i = 1; i < points.Length; i++) length += Vector3.Distance(points[i - 1], points[i]);
        return length;
    }

    static bool IsSharp(Vector3 before, Vector3 next) => before != default && Vector3.Dot(before.normalized, next.normalized) < SHARP;

    /// <summary>
    /// Returns the vector from a point on the centre line to the ribbon's left edge, as a multiple of half the width.
    /// Longer than 1 at bends, where the ribbon would otherwise be narrower.
    /// </summary>
    static Vector3 Miter(Vector3 side, Vector3 next)
    {
        Vector3 middle = (side + next).normalized;
        return middle / MathF.Max(Vector3.Dot(middle, side), 0.5f);
    }

    int AddRow(Vector3 point, Vector3 side, float passed, float length, int last)
    {
        float at = passed / length, along = textureMode == LineTextureMode.Tile ? textureStart + passed : at;
        // Not exactly 0 or 1: if the gradient has two keys there, Evaluate could return a colour that no other part of the ribbon has.
        Color32 color = _colorGradient.Evaluate(Maths.Clamp(at, 0.0001f, 0.9999f));
        Vector3 reach = side * (_widthAlong.Evaluate(at) * widthScale * 0.5f);
        int row = _mesh.AddVertex(point + reach, new Vector2(along, 1), color);
        _mesh.AddVertex(point - reach, new Vector2(along, 0), color);
        if (last >= 0) _mesh.AddQuad(last, row, row + 1, last + 1);
        return row;
    }
}
