using System;

namespace Engine;

/// <summary>
/// The box that the shadow map covers, aligned with the sun's light.
/// It contains the visible surfaces that receive shadows, up to the distance where shadows end.
/// Its width changes in steps, and it moves by whole texels, so that shadows don't shimmer.
/// </summary>
struct ShadowVolume
{
    const float STEP = 1.15f;
    /// <summary>
    /// Limit for the shadow distance and for the extents of objects' bounds, in world units.
    /// Without it, objects with huge bounds would make the shadow map's depth values too imprecise.
    /// </summary>
    public const float FARTHEST = 1e4f;

    /// <summary>From world space to light space, where the light shines along z.</summary>
    Matrix4x4 _toLight;
    Vector3 _min, _max;

    /// <summary>Size of a texel of the shadow map in world units.</summary>
    public float texel { get; private set; }
    /// <summary>Width and height of the box in world units, not counting its border of one texel on each side.</summary>
    public float side { get; }

    /// <param name="lastSide">The camera's previous <see cref="side"/>. It is kept unless it is too small or much too large.</param>
    public ShadowVolume(RenderContext context, Transform sun, float distance, int resolution, float lastSide)
    {
        _toLight = Matrix4x4.Rotate(Quaternion.Inverse(sun.rotation));
        _min = Vector3.one * float.PositiveInfinity;
        _max = -_min;
        Cover(context, distance);
        Bounds visible = GeometryUtils.TransformBounds(_toLight, context.visibleBounds);
        _min = Vector3.Max(_min, visible.min);
        _max = Vector3.Min(_max, visible.max);

        side = MathF.Max(MathF.Max(_max.x - _min.x, _max.y - _min.y), 0.1f);
        side = side <= lastSide && side * STEP * STEP > lastSide ? lastSide : MathF.Pow(STEP, MathF.Ceiling(MathF.Log(side, STEP)));
        texel = side / (resolution - 2);
        Vector3 center = (_min + _max) * 0.5f;
        float x = MathF.Floor(center.x / texel) * texel, y = MathF.Floor(center.y / texel) * texel, half = texel * resolution / 2;
        _min = new Vector3(x - half, y - half, _min.z);
        _max = new Vector3(x + half, y + half, _max.z);
    }

    /// <summary>
    /// Returns whether an object with these bounds may cast a shadow into the box.
    /// If so, extends the box towards the sun as far as the object reaches.
    /// </summary>
    public bool Reaches(Bounds bounds)
    {
        Bounds box = GeometryUtils.TransformBounds(_toLight, Shortened(bounds));
        Vector3 low = box.min, high = box.max;
        // Also returns false if the centre of the bounds is NaN, because comparisons with NaN are false.
        if (!(low.x <= _max.x && high.x >= _min.x && low.y <= _max.y && high.y >= _min.y && low.z <= _max.z)) return false;
        _min.z = MathF.Min(_min.z, low.z);
        return true;
    }

    public static Bounds Shortened(Bounds bounds) =>
        bounds with { extents = Vector3.Min(bounds.extents, new Vector3(FARTHEST, FARTHEST, FARTHEST)) };

    /// <summary>From world space to the shadow map's clip space.</summary>
    public readonly Matrix4x4 projection =>
        Matrix4x4.Ortho(_min.x, _max.x, _min.y, _max.y, _min.z - 0.1f, _max.z + 0.1f)
        * Matrix4x4.Scale(new Vector3(1, 1, -1)) * _toLight;

    public readonly float depth => _max.z - _min.z + 0.2f;

    /// <summary>
    /// Extends the box to contain the camera's view up to the given distance.
    /// Ignores the parts of the view above and below the visible objects that receive shadows.
    /// </summary>
    void Cover(RenderContext context, float distance)
    {
        Matrix4x4 toWorld = context.view.inverseViewProjection;
        Span<Vector3> corners = stackalloc Vector3[8];
        for (int i = 0; i < 4; i++)
        {
            float x = (i & 1) * 2 - 1, y = (i & 2) - 1;
            Vector3 near = toWorld.MultiplyPoint(new Vector3(x, y, -1)), far = toWorld.MultiplyPoint(new Vector3(x, y, 1));
            float start = context.DepthOf(near), length = context.DepthOf(far) - start;
            corners[i] = near;
            corners[i + 4] = near + (far - near) * Maths.Clamp01((distance - start) / length);
        }
        float low = context.visibleBounds.min.y, high = context.visibleBounds.max.y;
        for (int i = 0; i < 8; i++)
            for (int side = 1; side < 8; side *= 2)
                if ((i & side) == 0) Cover(corners[i], corners[i | side], low, high);
        // If the view up to this distance is entirely above or below the objects, the box is still empty. It then becomes a single point.
        if (_min.x > _max.x) _min = _max = _toLight.MultiplyPoint3x4(corners[0]);
    }

    /// <summary>Extends the box to contain an edge of the camera's view, clipped to the heights from low to high.</summary>
    void Cover(Vector3 from, Vector3 to, float low, float high)
    {
        if (from.y > to.y) (from, to) = (to, from);
        if (to.y < low || from.y > high) return;
        Vector3 slope = (to - from) / (to.y - from.y); // change of position per unit of height
        if (from.y < low) from += slope * (low - from.y);
        if (to.y > high) to -= slope * (to.y - high);
        from = _toLight.MultiplyPoint3x4(from);
        to = _toLight.MultiplyPoint3x4(to);
        _min = Vector3.Min(_min, Vector3.Min(from, to));
        _max = Vector3.Max(_max, Vector3.Max(from, to));
    }
}
