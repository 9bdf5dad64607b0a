using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;
using Norq.Utils;
using static Norq.TerrainRuntimeData;

namespace Norq.Pack;

/// <summary>An object that was placed on a map.</summary>
/// <param name="Bounds">Bounds in world space.</param>
/// <param name="Levels">Number of levels of detail that show the object, counted from the nearest.</param>
/// <param name="Draws">The largest number of draws that the object can need.</param>
public readonly record struct Placed(InstancePointer Instance, Bounds Bounds, int Levels, int Draws = 1)
{
    /// <summary>
    /// Places an object. If it is very high or very low, its height and rotation are rounded to values that records can store.
    /// </summary>
    /// <param name="turn">Rotation about the y axis in degrees.</param>
    /// <param name="box">The template's bounds.</param>
    public static Placed Make(int template, Vector3 at, float turn, float scale, Bounds box, int levels)
    {
        if (!(Math.Min(at.x, at.z) >= 0 && Math.Max(at.x, at.z) < MAX_TERRAIN_DIMENSION && MathF.Abs(at.y) < 16))
            throw new InvalidDataException($"{at} is outside of the map: x and z are from 0 to {MAX_TERRAIN_DIMENSION}, y from -16 to 16.");
        if (!(scale >= SCALE_MIN_VALUE && scale <= SCALE_MAX_VALUE))
            throw new InvalidDataException($"The scale at {at} is {scale}, and must be from {SCALE_MIN_VALUE} to {SCALE_MAX_VALUE}.");
        if (at.y is < TRANSLATION_Y_MIN_VALUE or > TRANSLATION_Y_MAX_VALUE)
        {
            at.y = MathF.Round(at.y / TILE_PER_ALTITUDE) * TILE_PER_ALTITUDE;
            turn = MathF.Round(turn / 90) * 90;
        }
        var instance = new InstancePointer { index = template, translation = at, rotation = turn * Maths.DEG_TO_RAD, scale = scale };
        return new Placed(instance, GeometryUtils.TransformBounds(instance.trs, box), levels);
    }
}

/// <summary>
/// Divides the objects on a map into square chunks, and builds a tree of chunks for every level of detail. An object in several chunks has
/// only one record, because the record's offset identifies the object.
/// </summary>
public static class ChunkMaker
{
    readonly record struct Chunk(Bounds Bounds, int Ptr, int Len, int Draws) : IKdTreeUserdata
    {
        public Vector3 min => Bounds.min;
        public Vector3 max => Bounds.max;
        public Vector3 center => Bounds.center;
    }

    /// <param name="node">Returns the data that a tree stores for a chunk. Called with the offset of the chunk's records, the number of
    /// objects in the chunk, and the sum of their <see cref="Placed.Draws"/>.</param>
    /// <param name="inOneSquare">Whether to store each object only in the square that contains its position. Necessary if the game would
    /// otherwise draw it several times.</param>
    public static (byte[] data, LinearKdTree<T>[] trees) Make<T>(
        IReadOnlyList<Placed> things, int levels, Func<int, int, int, T> node, bool inOneSquare = false) where T : unmanaged
    {
        List<byte> data = [];
        var records = new int[things.Count];
        Array.Fill(records, -1);
        var trees = new LinearKdTree<T>[levels];
        for (int level = 0; level < levels; level++)
        {
            List<Chunk> chunks = [.. Squares(things, level, inOneSquare).Select(square => Write(things, square, records, data))];
            KdTree.Build(chunks, 1, out KdTreeNode[] nodes, out KdTreeNodeData[] ranges);
            trees[level].nodes = nodes;
            trees[level].userdata = [.. nodes.Select((at, i) => at.children < 0 ? ValueOf(chunks[ranges[i].lhs]) : default)];
        }
        return ([.. data], trees);

        T ValueOf(Chunk chunk) => node(chunk.Ptr, chunk.Len, chunk.Draws);
    }

    /// <summary>
    /// Returns the indices of the objects in each chunk of one level of detail. A map square with too many objects has several chunks.
    /// </summary>
    static IEnumerable<int[]> Squares(IReadOnlyList<Placed> things, int level, bool inOneSquare)
    {
        var squares = new SortedDictionary<(int z, int x), List<int>>();
        for (int i = 0; i < things.Count; i++)
        {
            if (things[i].Levels <= level) continue;
            Bounds bounds = inOneSquare ? new Bounds(things[i].Instance.translation, Vector3.zero) : things[i].Bounds;
            for (int z = Square(bounds.min.z); z <= Square(bounds.max.z); z++)
                for (int x = Square(bounds.min.x); x <= Square(bounds.max.x); x++)
                    if (squares.TryGetValue((z, x), out List<int>? members)) members.Add(i);
                    else squares.Add((z, x), [i]);
        }
        return squares.Values.SelectMany(static square => square.Chunk(MAX_DRAWABLE_INSTANCE_PER_CHUNK));
    }

    static int Square(float at) => (int)MathF.Floor(at / SIZE_PER_SCENEOBJECTS_CHUNK);

    static Chunk Write(IReadOnlyList<Placed> things, int[] square, int[] records, List<byte> data)
    {
        int start = data.Count, draws = 0;
        Bounds bounds = things[square[0]].Bounds;
        foreach (int i in square)
        {
            bounds.Encapsulate(things[i].Bounds);
            draws += things[i].Draws;
            int at = data.Count;
            data.AddRange(new byte[MAX_BYTES_PER_DRAWABLE_INSTANCE]);
            int end = records[i] < 0
                ? InstancePointer.Serialize(things[i].Instance, data, at)
                : InstancePointer.SerializeReference(records[i], data, at);
            if (records[i] < 0) records[i] = at;
            data.RemoveRange(end, data.Count - end);
        }
        return new Chunk(bounds, start, square.Length, draws);
    }
}
