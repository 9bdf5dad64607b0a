using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using static Norq.TerrainAreaOfInterests;

namespace Norq;

/// <summary>
/// Traces the outlines of regions. Neighbouring regions that are marked in the same way share an outline. While <see cref="Run"/> runs in
/// the background, don't set marks or read results.
/// </summary>
public sealed class WonderContours
{
    /// <summary>The lines of a group of regions: closed lines around the group, and open lines between its members.</summary>
    public sealed class Contour
    {
        /// <summary>Ids of the regions, in ascending order.</summary>
        public int[] Members { get; internal init; } = [];
        public int Mark { get; internal set; }
        public bool IsActive { get; internal set; }
        public readonly List<Vector3[]> Outlines = [], Inners = [];
    }

    /// <summary>The filled area of one region.</summary>
    public sealed record Area(int Id, Vector3[] Vertices, int[] Triangles)
    {
        public int Mark { get; internal set; }
    }

    sealed class Region
    {
        public required WonderChunk Chunk { get; init; }
        public int Mark;
        public bool IsActive, IsSelected;
        /// <summary>Parent in the tree that connects the regions of a group (union-find). The root is its own parent.</summary>
        public required Region Parent;
        /// <summary>If this region is the root of its group: ids of all members, in ascending order.</summary>
        public readonly List<int> Members = [];
        /// <summary>The contour of the region's whole group. Only used in the group's member with the lowest id.</summary>
        public Contour? Contour;
        public Area? Area;

        public Region Root => Parent == this ? this : Parent = Parent.Root;
    }

    readonly Dictionary<int, Region> _byId = [];
    /// <summary>Sorted by id.</summary>
    readonly Region[] _regions;
    /// <summary>Ids of the regions whose outline still has to be traced.</summary>
    readonly HashSet<int> _untraced = [];
    readonly List<int> _triangles = [];
    List<Contour> _lastContours = [];

    public List<Contour> Contours { get; private set; } = [];
    public List<Area> Areas { get; } = [];
    /// <summary>False if the outlines of some groups are still missing, so that <see cref="Run"/> has to be called again.</summary>
    public bool IsComplete { get; private set; } = true;

    public WonderContours(WonderChunk[] chunks)
    {
        foreach (WonderChunk chunk in chunks)
        {
            var region = new Region { Chunk = chunk, Parent = null! };
            region.Parent = region;
            _byId.Add(chunk.id, region);
        }
        _regions = [.. _byId.Values];
        Array.Sort(_regions, static (a, b) => a.Chunk.id.CompareTo(b.Chunk.id));
    }

    /// <returns>False if there is no such region.</returns>
    public bool SetMark(int id, int mark, bool isActive)
    {
        if (!_byId.TryGetValue(id, out Region? region)) return false;
        region.Mark = mark;
        region.IsActive = isActive;
        return true;
    }

    public void Clear()
    {
        Contours.Clear();
        Areas.Clear();
        IsComplete = true;
    }

    /// <summary>Updates the outlines, but traces at most one new group of regions per call, see <see cref="IsComplete"/>.</summary>
    /// <param name="view">Rectangle on the ground. Regions whose bounds are outside it are left out.</param>
    /// <param name="needsMark">Whether to leave out regions without a mark.</param>
    /// <param name="focus">Id of the only region to outline, whatever its mark; -1 if there is no such limit.</param>
    public void Run(Rect view, bool needsMark, int focus)
    {
        foreach (Region region in _regions)
        {
            region.Parent = region;
            region.Members.Clear();
            bool isRequested = focus != -1 ? region.Chunk.id == focus : !needsMark || region.Mark >= 1;
            region.IsSelected = isRequested && Overlap(region.Chunk.bounds, view);
        }
        foreach (Region region in _regions)
            if (region.IsSelected && region.Mark >= 1) Join(region);
        foreach (Region region in _regions)
            if (region.IsSelected) region.Root.Members.Add(region.Chunk.id);
        FillAreas();
        TraceGroups();
    }

    void TraceGroups()
    {
        (Contours, _lastContours) = (_lastContours, Contours);
        Contours.Clear();
        _untraced.Clear();
        bool hasTraced = false;
        foreach (Region region in _regions)
        {
            List<int> members = region.Root.Members;
            if (!region.IsSelected || members[0] != region.Chunk.id) continue;
            if (region.Contour is null || !region.Contour.Members.AsSpan().SequenceEqual(CollectionsMarshal.AsSpan(members)))
            {
                if (hasTraced)
                {
                    _untraced.UnionWith(members);
                    continue;
                }
                hasTraced = true;
                region.Contour = new Tracing(_byId, [.. members]).Trace();
            }
            region.Contour.Mark = region.Mark;
            region.Contour.IsActive = region.IsActive;
            Contours.Add(region.Contour);
        }
        IsComplete = _untraced.Count == 0;
        if (IsComplete) return;
        // Until their new group is traced, regions keep the outline of their old group.
        foreach (Contour old in _lastContours)
            if (_untraced.Overlaps(old.Members) && !Contours.Contains(old)) Contours.Add(old);
    }

    void Join(Region region)
    {
        foreach (int id in region.Chunk.neighbors)
            if (_byId.TryGetValue(id, out Region? other) && other.IsSelected
                && other.Mark == region.Mark && other.IsActive == region.IsActive)
                region.Root.Parent = other.Root;
    }

    void FillAreas()
    {
        Areas.Clear();
        foreach (Region region in _regions)
        {
            if (!region.IsSelected || region.Mark == 0) continue;
            if (region.Area is null)
            {
                EarClipping.Triangulate(region.Chunk.vertices, _triangles);
                region.Area = new Area(region.Chunk.id, region.Chunk.vertices, [.. _triangles]);
            }
            region.Area.Mark = region.Mark;
            if (region.Area.Triangles.Length > 0) Areas.Add(region.Area);
        }
    }

    static bool Overlap(Rect a, Rect b) => a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;

    /// <summary>
    /// Traces the lines of a group of regions. Each section between two <see cref="CrossPoint"/>s is either part of the group's outline or
    /// a border between two of its regions.
    /// </summary>
    readonly struct Tracing(Dictionary<int, Region> regions, int[] members)
    {
        readonly HashSet<int> _group = [.. members];
        readonly HashSet<(int, int)> _inner = [];
        readonly HashSet<int> _passed = [];
        readonly List<Vector3> _line = [];

        public Contour Trace()
        {
            var contour = new Contour { Members = members };
            foreach (int id in members)
            {
                WonderChunk chunk = regions[id].Chunk;
                for (int i = 0; chunk.crossPoints.Length > 1 && i < chunk.crossPoints.Length; i++)
                {
                    (CrossPoint from, CrossPoint to) = SectionAt(chunk, i);
                    if (IsOuter(from, to))
                    {
                        if (!_passed.Contains(from.id)) Walk(chunk, i);
                        AddLineTo(contour.Outlines);
                    }
                    else if (_inner.Add((Math.Min(from.id, to.id), Math.Max(from.id, to.id))))
                    {
                        Add(chunk, i);
                        _line.Add(chunk.vertices[to.verticesIndex]);
                        AddLineTo(contour.Inners);
                    }
                }
            }
            return contour;
        }

        void Walk(WonderChunk chunk, int at)
        {
            while (_passed.Add(chunk.crossPoints[at].id))
            {
                (CrossPoint from, CrossPoint to) = SectionAt(chunk, at);
                // The border between two members isn't part of the group's outline, which continues along another member instead.
                if (!IsOuter(from, to) && !TryCross(from, ref chunk, ref at)) return;
                Add(chunk, at);
                at = (at + 1) % chunk.crossPoints.Length;
            }
        }

        bool TryCross(CrossPoint point, ref WonderChunk chunk, ref int at)
        {
            foreach (int id in point.neighborIds)
            {
                if (!_group.Contains(id)) continue;
                WonderChunk next = regions[id].Chunk;
                int index = Array.FindIndex(next.crossPoints, other => other.id == point.id);
                if (index < 0 || next.crossPoints.Length < 2 || !IsOuter(SectionAt(next, index).from, SectionAt(next, index).to)) continue;
                chunk = next;
                at = index;
                return true;
            }
            return false;
        }

        static (CrossPoint from, CrossPoint to) SectionAt(WonderChunk chunk, int at) =>
            (chunk.crossPoints[at], chunk.crossPoints[(at + 1) % chunk.crossPoints.Length]);

        bool IsOuter(CrossPoint from, CrossPoint to)
        {
            foreach (int id in from.neighborIds)
                if (_group.Contains(id) && Array.IndexOf(to.neighborIds, id) >= 0) return false;
            return true;
        }

        /// <summary>
        /// Adds a section of a region's outline to the current line. Leaves out the section's last point, because the next section starts
        /// there.
        /// </summary>
        void Add(WonderChunk chunk, int at)
        {
            (CrossPoint from, CrossPoint to) = SectionAt(chunk, at);
            for (int i = from.verticesIndex; i != to.verticesIndex; i = (i + 1) % chunk.vertices.Length) _line.Add(chunk.vertices[i]);
        }

        void AddLineTo(List<Vector3[]> lines)
        {
            if (_line.Count > 0) lines.Add([.. _line]);
            _line.Clear();
        }
    }
}
