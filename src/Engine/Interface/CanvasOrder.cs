using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>Triangles that are drawn together, with one draw call per shader pass.</summary>
struct CanvasBatch
{
    public Material material;
    public Texture? texture;
    public List<Texture2D>? moreTextures;
    public ClipArea clip;
    public MaskStep step;
    public byte masks;
    /// <summary>Batches with a higher depth are drawn later, on top of the others.</summary>
    public int depth;
    public int first, count;

    public readonly bool CanMergeWith(in CanvasBatch other) =>
        ReferenceEquals(material, other.material) && ReferenceEquals(texture, other.texture) && HasSameTextures(other)
        && step == other.step && masks == other.masks && clip.Equals(other.clip);

    readonly bool HasSameTextures(in CanvasBatch other) =>
        ReferenceEquals(moreTextures, other.moreTextures)
        || CollectionsMarshal.AsSpan(moreTextures).SequenceEqual(CollectionsMarshal.AsSpan(other.moreTextures));
}

/// <summary>
/// Groups graphics with the same material and textures into batches.
/// This changes the order in which graphics are drawn, except among those that overlap on the canvas.
/// </summary>
sealed class CanvasOrder
{
    const int COLUMNS = 160, ROWS = 90;

    /// <summary>The topmost batch in each cell of a grid over the canvas, to detect overlaps; -1 if the cell is empty.</summary>
    static readonly int[] s_cells = new int[COLUMNS * ROWS];
    static long[] s_sorted = new long[16];

    CanvasBatch[] _batches = new CanvasBatch[8], _unsorted = new CanvasBatch[8];
    int _count, _indexCount;

    public ReadOnlySpan<CanvasBatch> batches => _batches.AsSpan(0, _count);
    /// <summary>Bounds of everything that is drawn, in the canvas's space.</summary>
    public Rect area { get; private set; }
    /// <summary>Whether everything that is drawn lies in the canvas's plane.</summary>
    public bool isFlat { get; private set; }

    /// <summary>Assigns a batch to each visible element.</summary>
    /// <param name="fillsView">Whether the canvas fills the view, so that elements outside the canvas are invisible.</param>
    public void Plan(Span<CanvasElement> elements, Rect canvas, bool fillsView)
    {
        Array.Clear(_unsorted, 0, _count);
        _count = 0;
        Array.Fill(s_cells, -1);
        _indexCount = 0;
        Vector2 low = default, high = default;
        isFlat = true;
        foreach (ref CanvasElement element in elements)
        {
            bool isOutside = fillsView && element.isInPlane && !canvas.Overlaps(element.bounds);
            element.batch = isOutside ? -1 : AssignBatch(element, canvas);
            if (element.batch < 0) continue;
            Rect bounds = element.bounds;
            (low, high) = _indexCount == 0 ? (bounds.min, bounds.max) : (Vector2.Min(low, bounds.min), Vector2.Max(high, bounds.max));
            _unsorted[element.batch].count += element.indexCount;
            _indexCount += element.indexCount;
            isFlat &= element.isInPlane;
        }
        area = new Rect(low, high - low);
        Sort();
    }

    /// <summary>
    /// Writes the indices of all triangles, grouped by batch. The elements must already have their space in the vertex buffer.
    /// </summary>
    public void WriteIndices(ReadOnlySpan<CanvasElement> elements, CanvasBuffers buffers)
    {
        Span<int> target = buffers.AllocateIndices(_indexCount);
        foreach (ref readonly CanvasElement element in elements)
        {
            if (element.batch < 0) continue;
            ref int next = ref _unsorted[element.batch].first;
            int start = next;
            int first = element.first;
            ReadOnlySpan<int> indices = element.graphic.mesh.indices;
            for (int i = 0; i < indices.Length; i++) target[start + i] = first + indices[i];
            next += indices.Length;
        }
        // The loop above has advanced the first index of each batch to the batch's end. This resets it.
        for (int i = 0; i < _count; i++) _unsorted[i].first -= _unsorted[i].count;
    }

    /// <summary>Returns the index of the batch that draws an element, or -1 if nothing of it is visible.</summary>
    int AssignBatch(in CanvasElement element, Rect canvas)
    {
        Graphic graphic = element.graphic;
        if (graphic.mesh.indexCount == 0 || graphic.materialForRendering is not { } material) return -1;
        // Skips invisible elements. With a custom material, even an element with transparent vertices may be visible, because the material
        // may ignore their alpha.
        if (element.step == MaskStep.None
            && (element.fade <= 0 || element.isTransparent && ReferenceEquals(material, StandardMaterials.canvas)))
            return -1;
        ClipArea clip = graphic.clip;
        if (clip.isOn)
        {
            if (!clip.rect.Overlaps(element.bounds)) return -1;
            // An element completely inside the mask's area isn't clipped, so it can share a batch with unmasked elements.
            if (IsInside(element.bounds, clip)) clip = default;
        }
        CanvasBatch newBatch = new()
        {
            material = material, texture = graphic.mainTexture, moreTextures = graphic.moreTextures,
            clip = clip, step = element.step, masks = element.masks,
        };
        int left = Cell((element.bounds.x - canvas.x) / canvas.width, COLUMNS, 0.01f);
        int right = Cell((element.bounds.xMax - canvas.x) / canvas.width, COLUMNS, -0.01f);
        int bottom = Cell((element.bounds.y - canvas.y) / canvas.height, ROWS, 0.01f);
        int top = Cell((element.bounds.yMax - canvas.y) / canvas.height, ROWS, -0.01f);
        right = Math.Max(left, right);
        top = Math.Max(bottom, top);
        int last = -1;
        for (int row = bottom; row <= top; row++)
            foreach (int below in s_cells.AsSpan(row * COLUMNS + left, right - left + 1))
            {
                if (below < 0 || below == last) continue;
                last = below;
                ref CanvasBatch batch = ref _unsorted[below];
                int depth = batch.CanMergeWith(newBatch) ? batch.depth : batch.depth + 1;
                if (depth > newBatch.depth) newBatch.depth = depth;
            }
        int found = FindOrAdd(newBatch);
        for (int row = bottom; row <= top; row++) s_cells.AsSpan(row * COLUMNS + left, right - left + 1).Fill(found);
        return found;
    }

    int FindOrAdd(in CanvasBatch newBatch)
    {
        for (int i = _count - 1; i >= 0; i--)
            if (_unsorted[i].depth == newBatch.depth && _unsorted[i].CanMergeWith(newBatch)) return i;
        if (_count == _unsorted.Length)
        {
            Array.Resize(ref _unsorted, _count * 2);
            Array.Resize(ref _batches, _count * 2);
        }
        _unsorted[_count] = newBatch;
        return _count++;
    }

    void Sort()
    {
        if (s_sorted.Length < _count) s_sorted = new long[_count * 2];
        for (int i = 0; i < _count; i++) s_sorted[i] = (long)_unsorted[i].depth << 32 | (uint)i;
        Array.Sort(s_sorted, 0, _count);
        int first = 0;
        for (int i = 0; i < _count; i++)
        {
            ref CanvasBatch batch = ref _unsorted[(int)s_sorted[i]];
            batch.first = first;
            _batches[i] = batch;
            first += batch.count;
        }
        if (_count < _batches.Length) Array.Clear(_batches, _count, _batches.Length - _count);
    }

    static int Cell(float fraction, int cells, float inset) => Math.Clamp((int)MathF.Floor(fraction * cells + inset), 0, cells - 1);

    static bool IsInside(Rect rect, in ClipArea clip) =>
        rect.x >= clip.rect.x + clip.softness.x && rect.xMax <= clip.rect.xMax - clip.softness.z
        && rect.y >= clip.rect.y + clip.softness.y && rect.yMax <= clip.rect.yMax - clip.softness.w;
}
