using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>The data that the GPU needs to draw a unit or its turret. The shaders of units expect this layout.</summary>
struct UnitRecord
{
    /// <summary>The first three rows of the matrix from the model's local space to world space.</summary>
    public Vector4 row0, row1, row2;
    /// <summary>
    /// Each pose is a blend of two clips. x and y are the frames of both clips in the previous pose, z and w those in the current pose.
    /// </summary>
    public Vector4 frames;
    /// <summary>
    /// Each pose is a blend of two clips.
    /// x: weight of the second clip in the previous pose.
    /// y: weight of the second clip in the current pose.
    /// z: weight of the current pose while the previous one fades out.
    /// w: fraction of the unit that has dissolved.
    /// </summary>
    public Vector4 weights;
    public Vector4 color, palette;
}

/// <summary>
/// The <see cref="UnitRecord"/>s of all visible units, grouped by draw. They are counted first, so that each one can be written directly to
/// its final index without sorting.
/// </summary>
sealed class UnitRecords : IDisposable
{
    /// <summary>Records with the same key, which are drawn together. They have the same figure, mesh and material.</summary>
    public struct Draw
    {
        /// <summary>
        /// This bit of the key marks transparent units, so that they are drawn last. They write depth, and would otherwise hide the opaque
        /// units behind them.
        /// </summary>
        public const ulong TRANSPARENT = 1ul << 63;

        /// <summary>
        /// Sort key: transparency, then the handle of the asset label in descending order, then <see cref="GPUAnimationRenderer.mask"/>.
        /// </summary>
        public ulong key;
        public int first, count;

        public readonly Handle<AssetLabel> Figure => new((int)(~(uint)(key >> 32) & int.MaxValue), (int)(~(uint)(key >> 8) & 0xFFFFFF));
        public readonly GPUAnimationRenderer Renderer => new() { mask = (byte)key };

        public static ulong KeyOf(Handle<AssetLabel> figure, int renderer) =>
            (ulong)(~(uint)figure.Index & int.MaxValue) << 32 | (~(uint)figure.Version & 0xFFFFFF) << 8 | (byte)renderer;
    }

    /// <summary>A chunk's part of a draw: the number of its records, and where the next one is written.</summary>
    struct ChunkDraw
    {
        public ulong key;
        public int count, next;
    }

    struct ChunkInfo
    {
        public int drawCount;
        public Vector3 min, max;
    }

    readonly List<Draw> _draws = [];
    /// <summary>Kept until the next update, because cameras can render at any time.</summary>
    NativeArray<UnitRecord> _records;

    public ReadOnlySpan<Draw> Draws => CollectionsMarshal.AsSpan(_draws);
    /// <summary>Bounds of all records.</summary>
    public Bounds Bounds { get; private set; }

    public ReadOnlySpan<Vector4> Slice(in Draw draw, int start, int count) =>
        MemoryMarshal.Cast<UnitRecord, Vector4>(_records.AsSpan().Slice(draw.first + start, count));

    /// <param name="fallback">
    /// Model that is drawn instead of units that exceed the drawing budget. If the handle is invalid, these units keep their own model.
    /// </param>
    public void Update(Query units, Handle<AssetLabel> fallback, JobHandle after)
    {
        int chunks = 0, maxDraws = 0;
        foreach (Chunk chunk in units)
        {
            chunks++;
            maxDraws += 2 * chunk.MatchingCount;
        }
        var infos = new NativeArray<ChunkInfo>(chunks, Allocator.Temporary, clear: false);
        var chunkDraws = new NativeArray<ChunkDraw>(maxDraws, Allocator.Temporary, clear: false);
        units.ScheduleParallel(new Count { infos = infos, chunkDraws = chunkDraws, fallback = fallback }, after).Complete();
        int records = AssignPositions(units, infos, chunkDraws);
        if (_records.Length < records)
        {
            _records.Dispose();
            int capacity = (int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)records);
            _records = new NativeArray<UnitRecord>(capacity, Allocator.Persistent, clear: false);
        }
        units.ScheduleParallel(new Write { infos = infos, chunkDraws = chunkDraws, records = _records, fallback = fallback }).Complete();
    }

    public void Dispose()
    {
        _draws.Clear();
        _records.Dispose();
    }

    int AssignPositions(Query units, NativeArray<ChunkInfo> infos, NativeArray<ChunkDraw> chunkDraws)
    {
        _draws.Clear();
        Vector3 min = new(float.MaxValue, float.MaxValue, float.MaxValue), max = -min;
        foreach (Chunk chunk in units)
        {
            ref ChunkInfo info = ref infos[chunk.Index];
            if (info.drawCount == 0) continue;
            min = Vector3.Min(min, info.min);
            max = Vector3.Max(max, info.max);
            foreach (ref ChunkDraw chunkDraw in chunkDraws.AsSpan().Slice(2 * chunk.FirstIndex, info.drawCount))
            {
                ref Draw draw = ref FindOrAdd(chunkDraw.key);
                chunkDraw.next = draw.count;
                draw.count += chunkDraw.count;
            }
        }
        int records = 0;
        foreach (ref Draw draw in CollectionsMarshal.AsSpan(_draws))
        {
            draw.first = records;
            records += draw.count;
        }
        foreach (Chunk chunk in units)
            foreach (ref ChunkDraw chunkDraw in chunkDraws.AsSpan().Slice(2 * chunk.FirstIndex, infos[chunk.Index].drawCount))
                chunkDraw.next += FindOrAdd(chunkDraw.key).first;
        var bounds = default(Bounds);
        if (records > 0) bounds.SetMinMax(min, max);
        Bounds = bounds;
        return records;
    }

    ref Draw FindOrAdd(ulong key)
    {
        int low = 0, high = _draws.Count;
        while (low < high)
        {
            int middle = (low + high) / 2;
            if (_draws[middle].key < key) low = middle + 1;
            else high = middle;
        }
        if (low == _draws.Count || _draws[low].key != key) _draws.Insert(low, new Draw { key = key });
        return ref CollectionsMarshal.AsSpan(_draws)[low];
    }

    /// <summary>Reads the components that determine which parts of a unit are drawn, and how. Both jobs below use it.</summary>
    readonly ref struct Columns(in Chunk chunk, Handle<AssetLabel> fallback)
    {
        readonly ReadOnlySpan<Visibility> _visible = chunk.Read<Visibility>();
        readonly ReadOnlySpan<Unit> _units = chunk.Read<Unit>();
        readonly ReadOnlySpan<Unit.Fallback> _fallbacks = chunk.Read<Unit.Fallback>();
        readonly ReadOnlySpan<GPUAnimationRenderer> _renderers = chunk.Read<GPUAnimationRenderer>();
        readonly ReadOnlySpan<GPUAnimationTransition> _transitions = chunk.Read<GPUAnimationTransition>();
        readonly ReadOnlySpan<GPUAnimationColor> _colors = chunk.Read<GPUAnimationColor>();
        readonly ulong _fallback = Draw.KeyOf(fallback, 0);
        readonly bool _hasFallback = fallback.IsValid();

        public bool UsesFallback(int row) => _hasFallback && _fallbacks[row].CullModel;

        /// <param name="body">Sort key of the body's record, see <see cref="Draw.key"/>.</param>
        /// <param name="turret">Sort key of the turret's record; 0 if no turret is drawn.</param>
        /// <returns>False if the unit isn't drawn.</returns>
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        public bool TryGet(int row, out ulong body, out ulong turret, out UnitAnimatorBlob animator)
        {
            byte alpha = _colors[row].value.a;
            float dissolved = _transitions[row].dissolve;
            ulong transparency = alpha < 255 || dissolved > 0 ? Draw.TRANSPARENT : 0;
            body = _fallback | transparency;
            turret = 0;
            animator = null!;
            if (!_visible[row].value || alpha == 0 || dissolved >= 1) return false;
            if (UsesFallback(row)) return true;
            ref readonly Unit unit = ref _units[row];
            animator = unit.animation.Value;
            GPUAnimationRenderer renderer = _renderers[row];
            int material = renderer.DrawBehind && !(dissolved > 0)
                ? GPUAnimationRenderer.MATERIAL_DRAWBEHIND : GPUAnimationRenderer.MATERIAL_NORMAL;
            int rendererBits = renderer.mask & 0xF0 | material;
            body = Draw.KeyOf(unit.data, rendererBits) | transparency;
            if (animator.HasMesh(Unit.ATTACHMENT_TURRET))
                turret = Draw.KeyOf(unit.data, rendererBits & 0xC1 | Unit.ATTACHMENT_TURRET << GPUAnimationRenderer.MASK_MESH_SHIFT)
                    | transparency;
            return true;
        }
    }

    struct Count : IChunkJob
    {
        public NativeArray<ChunkInfo> infos;
        public NativeArray<ChunkDraw> chunkDraws;
        public Handle<AssetLabel> fallback;

        public readonly void Execute(in Chunk chunk)
        {
            var columns = new Columns(chunk, fallback);
            ReadOnlySpan<LocalToWorld> matrices = chunk.Read<LocalToWorld>();
            ReadOnlySpan<VisibilityBounds> bounds = chunk.Read<VisibilityBounds>();
            Span<ChunkDraw> ownDraws = chunkDraws.AsSpan().Slice(2 * chunk.FirstIndex, 2 * chunk.MatchingCount);
            Vector3 min = new(float.MaxValue, float.MaxValue, float.MaxValue), max = -min;
            int drawCount = 0, last = 0;
            foreach (int i in chunk)
            {
                if (!columns.TryGet(i, out ulong body, out ulong turret, out _)) continue;
                Add(ownDraws, ref drawCount, ref last, body);
                if (turret != 0) Add(ownDraws, ref drawCount, ref last, turret);
                Vector3 position = matrices[i].Position, extent = Vector3.one * bounds[i].visibleRadius;
                min = Vector3.Min(min, position - extent);
                max = Vector3.Max(max, position + extent);
            }
            infos[chunk.Index] = new ChunkInfo { drawCount = drawCount, min = min, max = max };
        }

        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        static void Add(Span<ChunkDraw> chunkDraws, ref int drawCount, ref int last, ulong key)
        {
            if (drawCount == 0 || chunkDraws[last].key != key)
            {
                for (last = 0; last < drawCount && chunkDraws[last].key != key; last++) { }
                if (last == drawCount) chunkDraws[drawCount++] = new ChunkDraw { key = key };
            }
            chunkDraws[last].count++;
        }
    }

    struct Write : IChunkJob
    {
        public NativeArray<ChunkInfo> infos;
        public NativeArray<ChunkDraw> chunkDraws;
        public NativeArray<UnitRecord> records;
        public Handle<AssetLabel> fallback;

        public readonly void Execute(in Chunk chunk)
        {
            var columns = new Columns(chunk, fallback);
            ReadOnlySpan<LocalToWorld> matrices = chunk.Read<LocalToWorld>();
            ReadOnlySpan<VisibilityBounds> bounds = chunk.Read<VisibilityBounds>();
            ReadOnlySpan<GPUAnimationTransition> transitions = chunk.Read<GPUAnimationTransition>();
            ReadOnlySpan<GPUAnimationColor> colors = chunk.Read<GPUAnimationColor>();
            ReadOnlySpan<GPUAnimationColorPalette> palettes = chunk.Read<GPUAnimationColorPalette>();
            Span<ChunkDraw> ownDraws = chunkDraws.AsSpan().Slice(2 * chunk.FirstIndex, infos[chunk.Index].drawCount);
            int last = 0;
            foreach (int i in chunk)
            {
                if (!columns.TryGet(i, out ulong body, out ulong turret, out UnitAnimatorBlob animator)) continue;
                ref UnitRecord record = ref records[NextIndex(ownDraws, ref last, body)];
                record.color = ToVector(colors[i].value);
                record.palette = ToVector(palettes[i].value);
                if (columns.UsesFallback(i))
                {
                    SetMatrix(ref record, Matrix4x4.TRS(matrices[i].Position, Quaternion.identity, Vector3.one * bounds[i].radius));
                    record.frames = default;
                    record.weights = default;
                    continue;
                }
                ref readonly GPUAnimationTransition fade = ref transitions[i];
                SetMatrix(ref record, matrices[i].Value);
                record.frames = new Vector4(fade.lastFrame, fade.lastBlendFrame, fade.frame, fade.blendFrame);
                record.weights = new Vector4(
                    (float)fade.lastBlend, (float)fade.blend, animator.disableBlend ? 1 : fade.value, fade.dissolve);
                if (turret == 0) continue;
                ref UnitRecord turretRecord = ref records[NextIndex(ownDraws, ref last, turret)];
                turretRecord = record;
                SetMatrix(ref turretRecord, GetTurretMatrix(chunk, i, matrices[i], animator));
            }
        }

        /// <summary>The turret rotates independently around its joint, which moves with the body.</summary>
        static Matrix4x4 GetTurretMatrix(in Chunk chunk, int row, in LocalToWorld body, UnitAnimatorBlob animator)
        {
            animator.TryGetMeshRootBone(Unit.ATTACHMENT_TURRET, out int root);
            Vector3 joint = animator.GetMatrix(root, chunk.Read<GPUAnimationController>()[row].GetFrame()).GetPosition();
            float scale = body.Scale();
            return Matrix4x4.TRS(body.Value.MultiplyPoint3x4(joint), chunk.Read<GPUAnimationAttachment>()[row].rotation,
                new Vector3(scale, scale, scale)) * Matrix4x4.Translate(-joint);
        }

        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        static int NextIndex(Span<ChunkDraw> chunkDraws, ref int last, ulong key)
        {
            if (chunkDraws[last].key != key)
                for (last = 0; chunkDraws[last].key != key; last++) { }
            return chunkDraws[last].next++;
        }

        static void SetMatrix(ref UnitRecord record, in Matrix4x4 matrix)
        {
            record.row0 = matrix.GetRow(0);
            record.row1 = matrix.GetRow(1);
            record.row2 = matrix.GetRow(2);
        }

        static Vector4 ToVector(Color32 color) => new Vector4(color.r, color.g, color.b, color.a) * (1 / 255f);
    }
}
