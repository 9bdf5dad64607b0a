using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Checks a map's data for invalid indices and endless loops when it is loaded. Most code that reads the map relies on this.
/// </summary>
readonly struct MapCheck(string map)
{
    public void Fail(string fault) => throw new InvalidDataException($"the map {map} is invalid: {fault}");

    public void Size(Vector2 size)
    {
        const float MOST = TerrainRuntimeData.MAX_TERRAIN_DIMENSION;
        if (!(size.x >= 0 && size.y >= 0 && size.x <= MOST && size.y <= MOST))
            Fail($"it has {size.x} x {size.y} units, but at most {MOST} x {MOST} are possible");
    }

    /// <summary>Checks that no node has two parents and that the root is no node's child, so that no search can run in a cycle.</summary>
    public void Tree<T>(string what, in QuadTree<T> tree) where T : unmanaged
    {
        QuadTreeNode[] nodes = tree.nodes;
        if (tree.userdata.Length != nodes.Length) Fail($"{what} have {nodes.Length} nodes and {tree.userdata.Length} values");
        for (int i = 0; i < nodes.Length; i++)
        {
            int first = nodes[i].children;
            if (first < 0) continue;
            if (first % 4 != 1 || first > nodes.Length - 4) Fail($"{what}: node {i} of {nodes.Length} has its children at {first}");
            for (int child = first; child < first + 4; child++)
                if (nodes[child].parent != i) Fail($"{what}: node {child} is a child of {i}, but its parent is {nodes[child].parent}");
        }
        if (nodes.Length > 0 && nodes[0].parent != 0) Fail($"{what}: the parent of the root is node {nodes[0].parent}");
    }

    public void Tree<T>(string what, in LinearKdTree<T> tree) where T : unmanaged
    {
        KdTreeNode[] nodes = tree.nodes ?? [];
        int values = tree.userdata?.Length ?? 0;
        if (values != nodes.Length) Fail($"{what} have {nodes.Length} nodes and {values} values");
        for (int i = 0; i < nodes.Length; i++)
        {
            int first = nodes[i].children;
            if (first < 0) continue;
            if (first % 2 != 1 || first > nodes.Length - 2) Fail($"{what}: node {i} of {nodes.Length} has its children at {first}");
            for (int child = first; child < first + 2; child++)
                if (nodes[child].parent != i) Fail($"{what}: node {child} is a child of {i}, but its parent is {nodes[child].parent}");
        }
    }

    /// <summary>Checks the records of one chunk.</summary>
    /// <param name="templates">Whether each template may be placed.</param>
    /// <param name="known">
    /// Offsets of valid records, and of references that lead to them. They aren't checked again, because chains of references may be long.
    /// </param>
    public void Records(string what, byte[] data, int ptr, int len, bool[] templates, HashSet<int> known)
    {
        if (ptr < 0 || len < 0) Fail($"{what}: a chunk has {len} records at offset {ptr}");
        for (int at = ptr; len > 0; len--) at = Record(what, data, at, templates, known);
    }

    int Record(string what, byte[] data, int at, bool[] templates, HashSet<int> known)
    {
        int next = End(what, data, at), last = at;
        for (int steps = 0; !known.Contains(last) && InstancePointer.TryGetReference(data, last, out int reference); steps++)
        {
            if (reference < 0 || steps > data.Length / 5) Fail($"{what}: the reference at {at} leads to {reference}");
            End(what, data, last = reference);
        }
        int template = data[last + 1] << 8 | data[last + 2];
        if (!known.Contains(last) && (template >= templates.Length || !templates[template]))
            Fail($"{what}: the record at {last} refers to template {template} of {templates.Length}");
        for (last = at; known.Add(last) && InstancePointer.TryGetReference(data, last, out int reference);) last = reference;
        return next;
    }

    /// <summary>Returns the offset of the next record.</summary>
    int End(string what, byte[] data, int at)
    {
        int end = at >= data.Length ? int.MaxValue
            : (data[at] & InstancePointer.MASK_REFERENCE) != 0 ? at + 5
            : (data[at] & InstancePointer.MASK_HAS_SCALE) != 0 ? at + 10 : at + 9;
        if (end > data.Length) Fail($"{what}: the record at {at} runs past the end at {data.Length}");
        return end;
    }
}
