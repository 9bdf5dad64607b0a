using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// The fog as a square mask, stored row by row: 0 is fog, 255 is visible.
/// No other code may use the mask while it is painted in the background.
/// </summary>
sealed class TerrainWarMask(int side, float texelsPerUnit)
{
    const int BLUR_SIZE = 1;

    /// <summary>A rectangle of texels. It never contains the outermost texels of the mask, because revealers don't change them.</summary>
    readonly record struct Area(int X0, int Z0, int X1, int Z1)
    {
        public bool Overlaps(in Area other) => X0 < other.X1 && other.X0 < X1 && Z0 < other.Z1 && other.Z0 < Z1;
    }

    readonly Area _inside = new(1, 1, side - 1, side - 1);
    /// <summary>Permanently revealed areas, and areas around revealers. The mask is the maximum of both, with soft edges.</summary>
    readonly byte[] _persistent = new byte[side * side], _temp = new byte[side * side];
    readonly List<Area> _erased = [], _changed = [];

    /// <summary>The last mask that was painted.</summary>
    public readonly byte[] newest = new byte[side * side];
    /// <summary>
    /// For drawing: the newest mask with smoother edges, and the highest value of each texel so far, not counting <see cref="RevealAll"/>.
    /// </summary>
    public readonly byte[] smoothed = new byte[side * side], accumulated = new byte[side * side];

    /// <summary>
    /// For the next painting: permanently revealed areas, and the areas of removed, new and unchanged revealers.
    /// A circle is stored as x, z, radius, -1; a rectangle as x, z, width, depth.
    /// </summary>
    public readonly List<Vector4> permanent = [], removed = [], revealed = [], unchanged = [];
    /// <summary>Whether to paint the whole mask again, and not only the areas that have changed.</summary>
    public bool paintsAll;
    /// <summary>
    /// If not null, the next painting replaces the permanently revealed areas with these cells.
    /// Also set <see cref="paintsAll"/>, so that the whole mask is updated.
    /// </summary>
    public (byte[] Bytes, Vector2Int Size)? cells;

    public bool hasChanges => paintsAll || permanent.Count + removed.Count + revealed.Count > 0;

    /// <summary>Sets the initial mask.</summary>
    public void Initialize(byte[] bytes, Vector2Int size)
    {
        Fill(bytes, size);
        _persistent.CopyTo(newest, 0);
        SmoothAll();
        smoothed.CopyTo(accumulated, 0);
    }

    public void Paint()
    {
        PaintPersistent();
        if (paintsAll) Array.Clear(_temp);
        else
            foreach (Vector4 entry in removed)
            {
                Reveal(_temp, entry, 0);
                _erased.Add(AreaOf(entry, 0));
            }
        foreach (Vector4 entry in revealed) Reveal(_temp, entry, 255);
        foreach (Vector4 entry in unchanged)
            if (paintsAll || IsErased(AreaOf(entry, 0))) Reveal(_temp, entry, 255);

        if (paintsAll)
        {
            _persistent.CopyTo(newest, 0);
            Blur(_inside);
            SmoothAll();
        }
        else
        {
            foreach (List<Vector4> entries in (ReadOnlySpan<List<Vector4>>)[permanent, removed, revealed])
                foreach (Vector4 entry in entries) _changed.Add(AreaOf(entry, BLUR_SIZE));
            foreach (Area area in _changed) Blur(area);
            foreach (Area area in _changed)
                Smooth(new Area(
                    Math.Max(area.X0 - 1, 1), Math.Max(area.Z0 - 1, 1),
                    Math.Min(area.X1 + 1, side - 1), Math.Min(area.Z1 + 1, side - 1)));
        }
        ClearChanges();
    }

    /// <summary>
    /// Reveals the map except for a narrow border. Called instead of <see cref="Paint"/> while scripts have switched off the fog.
    /// </summary>
    public void RevealAll()
    {
        PaintPersistent(); // for later, when the fog is switched on again
        Array.Clear(newest);
        for (int z = 2; z < side - 2; z++) newest.AsSpan(2 + z * side, side - 4).Fill(255);
        newest.CopyTo(smoothed, 0);
        ClearChanges();
    }

    void PaintPersistent()
    {
        if (cells is { } bits) Fill(bits.Bytes, bits.Size);
        foreach (Vector4 entry in permanent) Reveal(_persistent, entry, 255);
    }

    void ClearChanges()
    {
        foreach (List<Vector4> entries in (ReadOnlySpan<List<Vector4>>)[permanent, removed, revealed, unchanged]) entries.Clear();
        _erased.Clear();
        _changed.Clear();
        paintsAll = false;
        cells = null;
    }

    /// <summary>Replaces the permanently revealed areas with the given cells, and softens their edges.</summary>
    void Fill(byte[] bytes, Vector2Int size)
    {
        Array.Clear(_persistent);
        if (size.x < 1 || size.y < 1) return;
        var rough = new byte[side * side];
        for (int z = 0; z < side; z++)
        {
            int row = (int)((long)z * size.y / side) * size.x;
            for (int x = 0; x < side; x++) rough[x + z * side] = bytes[row + (int)((long)x * size.x / side)];
        }
        for (int z = 0; z < side; z++)
        {
            ReadOnlySpan<byte> below = Row(z - 1), own = Row(z), above = Row(z + 1);
            int left = below[0] + own[0] + above[0], middle = left;
            for (int x = 0; x < side; x++)
            {
                int next = Math.Min(x + 1, side - 1), right = below[next] + own[next] + above[next];
                _persistent[x + z * side] = (byte)((left + middle + right) / 9);
                left = middle;
                middle = right;
            }
        }

        ReadOnlySpan<byte> Row(int z) => rough.AsSpan(Math.Clamp(z, 0, side - 1) * side, side);
    }

    /// <param name="margin">Texels to add on each side.</param>
    Area AreaOf(Vector4 entry, int margin)
    {
        float x = entry.x * texelsPerUnit;
        float z = entry.y * texelsPerUnit;
        if (entry.w < 0)
        {
            float radius = MathF.Ceiling(entry.z * texelsPerUnit) + margin;
            return new Area(
                Inside(MathF.Floor(x) - radius), Inside(MathF.Floor(z) - radius),
                Inside(MathF.Ceiling(x) + radius), Inside(MathF.Ceiling(z) + radius));
        }
        float width = entry.z * texelsPerUnit / 2;
        float depth = entry.w * texelsPerUnit / 2;
        return new Area(
            Inside(MathF.Floor(x - width) - margin), Inside(MathF.Floor(z - depth) - margin),
            Inside(MathF.Ceiling(x + width) + margin), Inside(MathF.Ceiling(z + depth) + margin));
    }

    int Inside(float texel) => (int)Maths.Clamp(texel, 1, side - 1);

    bool IsErased(in Area area)
    {
        foreach (Area erased in _erased)
            if (erased.Overlaps(area)) return true;
        return false;
    }

    void Reveal(byte[] target, Vector4 entry, byte value)
    {
        Area area = AreaOf(entry, 0);
        if (area.X0 >= area.X1) return;
        float x = Maths.Clamp(entry.x * texelsPerUnit, 0, side - 1), z = Maths.Clamp(entry.y * texelsPerUnit, 0, side - 1);
        float radius = entry.z * texelsPerUnit;
        for (int row = area.Z0; row < area.Z1; row++)
        {
            int from = area.X0;
            int to = area.X1;
            if (entry.w < 0)
            {
                while (from < to && !IsWithin(from, row)) from++;
                while (from < to && !IsWithin(to - 1, row)) to--;
            }
            target.AsSpan(from + row * side, to - from).Fill(value);
        }

        bool IsWithin(int i, int j) => (x - (i + 0.5f)) * (x - (i + 0.5f)) + (z - (j + 0.5f)) * (z - (j + 0.5f)) < radius * radius;
    }

    /// <summary>Sets each texel to the average of itself and its eight neighbours, or to its own value if that is higher.</summary>
    void Blur(in Area area)
    {
        if (area.X0 >= area.X1) return;
        int length = area.X1 - area.X0;
        for (int z = area.Z0; z < area.Z1; z++)
        {
            int at = area.X0 + z * side;
            int left = Column(at - 1, out _), middle = Column(at, out int seen);
            for (int end = at + length; at < end; at++)
            {
                int right = Column(at + 1, out int next);
                newest[at] = (byte)Math.Max(seen, (left + middle + right) / 9);
                left = middle;
                middle = right;
                seen = next;
            }
        }
    }

    /// <summary>Returns the sum of a texel and the two in the rows below and above it.</summary>
    int Column(int at, out int own)
    {
        own = Math.Max(_persistent[at], _temp[at]);
        return own + Math.Max(_persistent[at - side], _temp[at - side]) + Math.Max(_persistent[at + side], _temp[at + side]);
    }

    void SmoothAll()
    {
        newest.CopyTo(smoothed, 0);
        Smooth(_inside);
    }

    /// <summary>Smooths edges: direct neighbours have half the weight of the texel itself, diagonal ones a quarter.</summary>
    void Smooth(in Area area)
    {
        for (int z = area.Z0; z < area.Z1; z++)
        {
            int at = area.X0 + z * side, left = Weighed(at - 1), middle = Weighed(at);
            for (int end = area.X1 + z * side; at < end; at++)
            {
                int right = Weighed(at + 1);
                smoothed[at] = (byte)((left + 2 * middle + right) / 16);
                accumulated[at] = Math.Max(accumulated[at], smoothed[at]);
                left = middle;
                middle = right;
            }
        }
    }

    int Weighed(int at) => newest[at - side] + 2 * newest[at] + newest[at + side];
}
