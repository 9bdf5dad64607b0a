using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq;

/// <summary>
/// Draws a path on the ground with the line renderers of this object and its descendants. Adds points where the ground isn't even.
/// </summary>
[Stored]
public sealed partial class TerrainMarchLineRenderer : Engine.Behaviour
{
    /// <summary>Height of the line above the ground.</summary>
    const float OFFSET = 0.05f;
    /// <summary>
    /// The ground's height is sampled at intervals of DIVISION_STEP. Where it has changed by more than DIVISION_HEIGHT, the line gets an
    /// additional point.
    /// </summary>
    const float DIVISION_STEP = 0.5f, DIVISION_HEIGHT = 0.05f;
    /// <summary>Approximate maximum of added points between two points of the path.</summary>
    const int MAX_DIVISION_COUNT = 32;
    /// <summary>Longer than any map. The ground below longer segments isn't sampled, because that could take forever.</summary>
    const float MAX_LENGTH = 2 * TerrainRuntimeData.MAX_TERRAIN_DIMENSION;

    struct SubDivisionPoint
    {
        public Vector3 position;
        /// <summary>Index of the path's last point before or at <see cref="position"/>.</summary>
        public int index;
        /// <summary>Horizontal distance from the path's point at <see cref="index"/> to <see cref="position"/>.</summary>
        public float distance;
        public float distanceFromStart;
    }

    LineRenderer[] _renderers = [];
    Vector2[] _sources = [];
    readonly List<SubDivisionPoint> _divisions = [];
    readonly List<Vector3> _linePoints = [];
    float _totalDistance;

    static TerrainAltitude ground =>
        Framework.DefaultWorld.HasSingleton<TerrainAltitude>() ? Framework.DefaultWorld.Singleton<TerrainAltitude>() : default;

    /// <param name="points">The path: x and z. With fewer than two points, the lines stay as they are until the next path.</param>
    public void Setup(Vector2[]? points)
    {
        _sources = [];
        _divisions.Clear();
        if (points!.Length < 2) return;
        _renderers = GetComponentsInChildren<LineRenderer>(includeInactive: true); // the map may be hidden during a march
        _sources = [.. points];
        TerrainAltitude altitudes = ground;
        Add(points[0], 0, 0, altitudes.SampleAltitude(points[0]));
        for (int i = 1; i < points.Length; i++)
        {
            Divide(altitudes, points[i - 1], points[i], i - 1);
            Add(points[i], i, 0, altitudes.SampleAltitude(points[i]));
        }
        Span<SubDivisionPoint> divisions = CollectionsMarshal.AsSpan(_divisions);
        for (int i = 1; i < divisions.Length; i++)
        {
            float length = (divisions[i].position - divisions[i - 1].position).magnitude;
            divisions[i].distanceFromStart = divisions[i - 1].distanceFromStart + length;
        }
        _totalDistance = divisions[^1].distanceFromStart;
    }

    void Add(Vector2 point, int index, float distance, float height) =>
        _divisions.Add(new SubDivisionPoint
        {
            position = new Vector3(point.x, height + OFFSET, point.y), index = index, distance = distance,
        });

    /// <summary>Adds a point where the height starts to change, then one per sample while it changes.</summary>
    void Divide(in TerrainAltitude altitudes, Vector2 from, Vector2 to, int index)
    {
        float length = (to - from).magnitude, lastHeight = altitudes.SampleAltitude(from);
        if (length > MAX_LENGTH) return;
        Vector2 step = (to - from) / length;
        int before = _divisions.Count;
        bool wasUneven = true;
        for (float distance = DIVISION_STEP; distance < length; distance += DIVISION_STEP)
        {
            Vector2 point = from + step * distance;
            float height = altitudes.SampleAltitude(point);
            bool isUneven = MathF.Abs(height - lastHeight) > DIVISION_HEIGHT;
            if (isUneven)
            {
                if (!wasUneven) Add(point - step * DIVISION_STEP, index, distance - DIVISION_STEP, lastHeight);
                Add(point, index, distance, height);
                if (_divisions.Count - before >= MAX_DIVISION_COUNT) return;
                lastHeight = height;
            }
            wasUneven = isUneven;
        }
    }

    /// <summary>Shows the rest of the path, from its end back to the current position.</summary>
    /// <param name="sourcePositionIndex">Index of the next point of the path.</param>
    public void UpdateLine(int sourcePositionIndex, Vector2 currentPosition)
    {
        if (_sources.Length == 0) return;
        _linePoints.Clear();
        if (sourcePositionIndex < _sources.Length)
        {
            int next = 0;
            if (sourcePositionIndex >= 1)
            {
                float walked = (_sources[sourcePositionIndex - 1] - currentPosition).magnitude;
                for (next = sourcePositionIndex; next < _divisions.Count; next++)
                    if (_divisions[next].index >= sourcePositionIndex
                        || _divisions[next].index == sourcePositionIndex - 1 && _divisions[next].distance >= walked) break;
            }
            for (int i = _divisions.Count - 1; i >= next; i--) _linePoints.Add(_divisions[i].position);
            if (sourcePositionIndex >= 1) _linePoints.Add(OnGround(currentPosition));
        }
        UpdateRenderers();
    }

    /// <summary>Shows the path from its start up to this fraction of its length.</summary>
    /// <param name="reverse">
    /// Reverses the order of the line's points, but shows the same part of the path. Ignored if the whole path is shown.
    /// </param>
    public void UpdateLineWithDistancePercent(float percent, bool reverse = false)
    {
        if (_sources.Length == 0) return;
        _linePoints.Clear();
        if (percent > 0 && _totalDistance > 0)
        {
            float end = percent >= 1 ? float.PositiveInfinity : _totalDistance * percent;
            int next = 0;
            for (; next < _divisions.Count && _divisions[next].distanceFromStart <= end; next++) _linePoints.Add(_divisions[next].position);
            if (next < _divisions.Count)
            {
                SubDivisionPoint last = _divisions[next - 1];
                Vector3 segment = _divisions[next].position - last.position;
                _linePoints.Add(OnGround((last.position + segment.normalized * (end - last.distanceFromStart)).xz()));
                if (reverse) _linePoints.Reverse();
            }
        }
        UpdateRenderers();
    }

    static Vector3 OnGround(Vector2 point) => new(point.x, ground.SampleAltitude(point) + OFFSET, point.y);

    void UpdateRenderers()
    {
        foreach (LineRenderer line in _renderers)
        {
            if (line == null) continue;
            line.positionCount = _linePoints.Count;
            line.SetPositions(CollectionsMarshal.AsSpan(_linePoints));
        }
    }
}
