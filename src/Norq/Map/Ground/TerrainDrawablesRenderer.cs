using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>A sphere on the map in which trees and similar drawables are hidden.</summary>
public struct TerrainDrawableObstacle
{
    public Vector3 position;
    public float radius;
}

/// <summary>
/// Draws the drawables of a map, such as trees and rocks, with instancing.
/// The visible instances are kept until the view or an obstacle changes.
/// </summary>
public sealed class TerrainDrawablesRenderer(Vector4 wind, TerrainRuntimeData.TerrainDrawables data) : IDisposable
{
    /// <summary>Shader properties that each instance has in addition to its transform.</summary>
    static readonly int[] s_values = [Shader.PropertyToID("_MainTex_ST"), Shader.PropertyToID("_CrossFade")];
    /// <summary>Vectors per instance: three rows of its transform, and one for each property in <see cref="s_values"/>.</summary>
    const int ROWS = 5;

    NativeArray<byte> _records = new(data.data ?? [], Allocator.Persistent);
    NativeArray<DrawableMeshData> _boxes = new(data.meshExtras, Allocator.Persistent);
    NativeArray<DrawableTemplate> _templates = new(data.templates, Allocator.Persistent);
    NativeArray<Part> _parts = new(
        Array.ConvertAll(data.templateItems, static item => new Part { target = item.Ptr, matrix = item.Trs }), Allocator.Persistent);
    NativeArray<DrawableRenderer> _renderers = new(data.renderers, Allocator.Persistent);

    /// <summary>All visible instances, grouped by draw call.</summary>
    NativeArray<Vector4> _rows;
    /// <summary>Two draw calls per mesh: one for normal instances, then one for mirrored ones.</summary>
    readonly (int First, int Count)[] _draws = new (int, int)[2 * data.meshes.Length];
    readonly List<(DrawableNode Chunk, int First)> _chunks = [];
    Bounds _bounds;
    int _version = -1;

    /// <summary>Whether a single worker does all the work, for benchmarks.</summary>
    internal bool usesOneWorker;

    /// <summary>Number of visible instances at the last <see cref="Update"/>.</summary>
    public int visible { get; private set; }

    /// <summary>Updates the list of visible instances if the view has changed.</summary>
    /// <param name="version">A number that changes whenever the view changes.</param>
    public void Update(in MapView view, int version, ReadOnlySpan<TerrainDrawableObstacle> obstacles)
    {
        if (version == _version) return;
        _version = version;
        visible = 0;
        Array.Clear(_draws);
        int slots = FindChunks(view);
        if (slots == 0) return;

        int draws = _draws.Length, batch = usesOneWorker ? _chunks.Count : 1;
        var instances = new NativeArray<Instance>(slots, Allocator.Temporary, clear: false);
        var lengths = new NativeArray<int>(_chunks.Count, Allocator.Temporary);
        var counts = new NativeArray<int>(_chunks.Count * draws, Allocator.Temporary);
        var chunks = new NativeArray<(DrawableNode Chunk, int First)>(
            System.Runtime.InteropServices.CollectionsMarshal.AsSpan(_chunks), Allocator.Temporary);
        new Collect
        {
            chunks = chunks, instances = instances, lengths = lengths, counts = counts, draws = draws,
            records = _records, boxes = _boxes, templates = _templates, parts = _parts, renderers = _renderers,
            obstacles = new NativeArray<TerrainDrawableObstacle>(obstacles, Allocator.Temporary),
            frustum = view.ShadowFrustum, lod = (int)view.Lod, lastLod = (int)view.LastLod, fade = view.CrossFade,
        }.ScheduleParallel(_chunks.Count, batch).Complete();

        // Turns the counts into start indices. Instances are grouped by draw call, and within it by chunk.
        for (int draw = 0; draw < draws; draw++)
        {
            int first = visible;
            for (int chunk = 0; chunk < _chunks.Count; chunk++)
            {
                ref int count = ref counts[chunk * draws + draw];
                (count, visible) = (visible, visible + count);
            }
            _draws[draw] = (first, visible - first);
        }
        if (visible == 0) return;
        if (_rows.Length < visible * ROWS)
        {
            _rows.Dispose();
            int capacity = (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)visible) * ROWS;
            _rows = new NativeArray<Vector4>(capacity, Allocator.Persistent, clear: false);
        }
        new Write { chunks = chunks, instances = instances, lengths = lengths, nextIndices = counts, draws = draws, rows = _rows }
            .ScheduleParallel(_chunks.Count, batch).Complete();
    }

    /// <param name="material">Replaces the meshes' own materials, unless it is null.</param>
    public void OnRender(Camera camera, Material? material, int layer)
    {
        for (int i = 0; i < _draws.Length; i++)
        {
            (int first, int count) = _draws[i];
            ref DrawableMesh mesh = ref data.meshes[i / 2];
            if (count == 0 || mesh.mesh == null || mesh.material == null) continue;
            Material own = material == null ? mesh.material! : material!;
            if (own.shader == null) continue;
            own.SetVector(SHADER_PROPERTY_WIND, wind);
            Span<Vector4> rows = _rows.AsSpan().Slice(first * ROWS, count * ROWS);
            Graphics.DrawMeshes(mesh.mesh!, 0, own, rows, _bounds, mesh.shadow, layer: layer, camera: camera, values: s_values,
                isMirrored: i % 2 == 1);
        }
    }

    /// <summary>Lets the next update collect all instances again, even if the view is unchanged.</summary>
    public void Invalidate() => _version = -1;

    /// <summary>Removes all instances until the next update.</summary>
    public void Clear()
    {
        Invalidate();
        visible = 0;
        Array.Clear(_draws);
    }

    public void Dispose()
    {
        Clear();
        _records.Dispose();
        _boxes.Dispose();
        _templates.Dispose();
        _parts.Dispose();
        _renderers.Dispose();
        _rows.Dispose();
    }

    /// <summary>Finds the chunks in view. Returns how many instances they can contain at most.</summary>
    int FindChunks(in MapView view)
    {
        _chunks.Clear();
        int slots = 0;
        LinearKdTree<DrawableNode> tree = data.GetTree(Math.Min((int)view.Lod, (int)view.LastLod));
        foreach (int leaf in tree.Search(view.ShadowFrustum))
        {
            DrawableNode chunk = tree.userdata![leaf];
            if (_chunks.Count == 0) _bounds = tree[leaf].bounds;
            else _bounds.Encapsulate(tree[leaf].bounds);
            _chunks.Add((chunk, slots));
            slots += 2 * chunk.renderers; // while one variant fades into another, both are drawn
        }
        return slots;
    }

    /// <summary>A part of a template: a renderer, or another template if the template is nested.</summary>
    struct Part
    {
        public Matrix4x4 matrix;
        public int target;
    }

    struct Instance
    {
        public Matrix4x4 matrix;
        public Vector4 scaleOffset;
        public float fade;
        public int draw;
    }

    /// <summary>Collects the visible instances of each chunk, and counts them by draw call.</summary>
    struct Collect : IParallelJob
    {
        public NativeArray<(DrawableNode Chunk, int First)> chunks;
        public NativeArray<byte> records;
        public NativeArray<DrawableMeshData> boxes;
        public NativeArray<DrawableTemplate> templates;
        public NativeArray<Part> parts;
        public NativeArray<DrawableRenderer> renderers;
        public NativeArray<TerrainDrawableObstacle> obstacles;
        public NativeArray<Instance> instances;
        public NativeArray<int> lengths, counts;
        public FrustumPlanes frustum;
        public int draws, lod, lastLod;
        public float fade;

        public readonly void Execute(int index)
        {
            (DrawableNode chunk, int first) = chunks[index];
            var found = new Found
            {
                counts = counts.AsSpan().Slice(index * draws, draws), instances = instances.AsSpan().Slice(first, 2 * chunk.renderers),
            };
            for (int i = 0, at = chunk.ptr; i < chunk.len; i++)
            {
                InstancePointer instance = InstancePointer.Deserialize(records, ref at);
                Add(instance.index, instance.trs, ref found);
            }
            lengths[index] = found.length;
        }

        ref struct Found
        {
            public Span<Instance> instances;
            public Span<int> counts;
            public int length;
        }

        readonly void Add(int index, in Matrix4x4 matrix, ref Found found)
        {
            ref DrawableTemplate template = ref templates[index];
            int levels = template.Lod;
            if (Math.Min(lod, lastLod) >= levels) return;
            if (template.IsNested)
            {
                foreach (ref Part part in PartsOf(template)) Add(part.target, matrix * part.matrix, ref found);
                return;
            }
            if (lastLod >= levels) AddVariant(index + lod, matrix, fade, ref found);
            else if (lod >= levels) AddVariant(index + lastLod, matrix, 1 - fade, ref found);
            else if (template.HasCrossFade && lod != lastLod)
            {
                AddVariant(index + lod, matrix, Maths.Clamp01(2 * fade), ref found);
                AddVariant(index + lastLod, matrix, Maths.Clamp01(2 - 2 * fade), ref found);
            }
            else AddVariant(index + lod, matrix, 1, ref found);
        }

        readonly void AddVariant(int index, in Matrix4x4 matrix, float opacity, ref Found found)
        {
            foreach (ref Part part in PartsOf(templates[index]))
            {
                Matrix4x4 own = matrix * part.matrix;
                ref DrawableRenderer renderer = ref renderers[part.target];
                if (IsHidden(own.GetPosition())) continue;
                if (FrustumPlanes.IsOutside(frustum, GeometryUtils.TransformBounds(own, boxes[renderer.mesh].aabb))) continue;
                if (found.length == found.instances.Length) continue;
                ref Instance instance = ref found.instances[found.length++];
                instance = new Instance { matrix = own, scaleOffset = renderer.textureScaleOffset, fade = opacity };
                instance.draw = 2 * renderer.mesh + (instance.matrix.determinant < 0 ? 1 : 0);
                found.counts[instance.draw]++;
            }
        }

        readonly Span<Part> PartsOf(in DrawableTemplate template) => parts.AsSpan().Slice(template.ptr, template.len);

        readonly bool IsHidden(Vector3 at)
        {
            foreach (ref TerrainDrawableObstacle obstacle in obstacles.AsSpan())
                if ((at - obstacle.position).sqrMagnitude < obstacle.radius * obstacle.radius) return true;
            return false;
        }
    }

    /// <summary>Writes the instances to the buffer from which they are drawn, grouped by draw call.</summary>
    struct Write : IParallelJob
    {
        public NativeArray<(DrawableNode Chunk, int First)> chunks;
        public NativeArray<Instance> instances;
        public NativeArray<int> lengths, nextIndices;
        public NativeArray<Vector4> rows;
        public int draws;

        public readonly void Execute(int index)
        {
            Span<int> next = nextIndices.AsSpan().Slice(index * draws, draws);
            foreach (ref Instance instance in instances.AsSpan().Slice(chunks[index].First, lengths[index]))
            {
                Span<Vector4> row = rows.AsSpan().Slice(next[instance.draw]++ * ROWS, ROWS);
                row[0] = instance.matrix.GetRow(0);
                row[1] = instance.matrix.GetRow(1);
                row[2] = instance.matrix.GetRow(2);
                row[3] = instance.scaleOffset;
                row[4] = new Vector4(instance.fade, 0, 0, 0);
            }
        }
    }
}
