using System;
using Native = System.Numerics.Vector4;

namespace Engine.UI;

/// <summary>
/// Whether an element draws a graphic, or begins or ends the effect of a mask by drawing its shape into the stencil buffer.
/// </summary>
enum MaskStep : byte { None, Begin, End }

/// <summary>One step in drawing a canvas: draws a graphic, or begins or ends a mask. The masked graphics are drawn in between.</summary>
struct CanvasElement
{
    public Graphic graphic;
    public Matrix4x4 toCanvas;
    public uint changeStamp;
    public int meshVersion;
    /// <summary>The value of <see cref="Graphic.fade"/> at the last update.</summary>
    public float fade;
    public MaskStep step;
    /// <summary>Number of stencil masks that apply to the element.</summary>
    public byte masks;
    /// <summary>
    /// Whether the element is fully transparent. Such a graphic isn't drawn if it has the standard material, which saves time.
    /// </summary>
    public bool isTransparent;
    /// <summary>Whether the element's vertices in the canvas's buffer are out of date.</summary>
    public bool isStale;
    /// <summary>Index of the batch that draws the element; negative if nothing of it is visible.</summary>
    public int batch;
    /// <summary>
    /// Index of the element's first vertex in the canvas's buffer, number of vertices reserved there, and number of its indices.
    /// </summary>
    public int first, capacity, indexCount;
    /// <summary>Bounds of the graphic's mesh and of its rectangle, in the canvas's space.</summary>
    public Rect bounds, rectBounds;
    /// <summary>Whether the element lies in the canvas's plane. If not, it can appear outside of its two-dimensional bounds.</summary>
    public bool isInPlane;
}

/// <summary>
/// Combines the meshes of a canvas's visible graphics in shared buffers.
/// A frame usually updates only the vertices of graphics that changed or moved.
/// </summary>
sealed class CanvasContent(Canvas canvas) : IDisposable
{
    readonly CanvasBuffers _buffers = new();
    readonly CanvasOrder _order = new();
    CanvasElement[] _elements = new CanvasElement[16];
    int _count;
    float _pixelsPerUnit;
    Rect _canvasArea;

    internal bool hasNewStructure = true, hasNewOrder;

    public ReadOnlySpan<CanvasElement> elements => _elements.AsSpan(0, _count);
    public CanvasBuffers buffers => _buffers;
    public CanvasOrder order => _order;
    /// <summary>Number of successful calls of <see cref="TryWrite"/> for the last frame, for tests.</summary>
    internal int writtenCount { get; private set; }

    public void CollectIfChanged()
    {
        if (!hasNewStructure && _buffers.channels == canvas.additionalShaderChannels) return;
        hasNewStructure = false;
        int before = _count;
        _count = 0;
        CanvasGroup.Fade(canvas.transform);
        Visit(canvas.transform, null, 0);
        if (before > _count) Array.Clear(_elements, _count, before - _count);
        _buffers.Begin(canvas.additionalShaderChannels);
        hasNewOrder = true;
    }

    public void Update()
    {
        writtenCount = 0;
        Canvas rootCanvas = canvas.rootCanvas;
        Transform root = rootCanvas.transform;
        int firstChanged = _count, changedEnd = 0, prepared = 0;
        float pixels = rootCanvas.pixelsPerUnit;
        Rect canvasArea = ((RectTransform)root).rect;
        hasNewOrder |= pixels != _pixelsPerUnit || !canvasArea.Equals(_canvasArea);
        _canvasArea = canvasArea;
        if (pixels != _pixelsPerUnit)
        {
            _pixelsPerUnit = pixels;
            for (int i = 0; i < _count; i++) _elements[i].graphic.OnSeenAnew(_elements[i].toCanvas, pixels);
        }
        for (int i = 0; i < _count; i++)
        {
            ref CanvasElement element = ref _elements[i];
            Graphic graphic = element.graphic;
            if (graphic.hasStaleMesh)
            {
                if (i >= prepared) prepared = PrepareFrom(i);
                graphic.Rebuild();
            }
            if (graphic.hasStaleMaterial)
            {
                _ = graphic.materialForRendering;
                hasNewOrder = true;
                graphic.OnMaterialChanged();
                if (graphic.hasStaleMesh) graphic.Rebuild();
            }
            if (!UpdateTransform(ref element, root) && element.meshVersion == graphic.meshVersion && element.fade == graphic.fade) continue;
            if (graphic.hasStaleMesh) graphic.Rebuild();
            UpdateElement(ref element);
            firstChanged = Math.Min(firstChanged, i);
            changedEnd = i + 1;
        }
        if (hasNewOrder)
        {
            _order.Plan(_elements.AsSpan(0, _count), canvasArea, fillsView: rootCanvas.placement != CanvasPlacement.World);
            // Checks all elements, because unchanged ones may have become visible.
            firstChanged = 0;
            changedEnd = _count;
        }
        WriteVisible(firstChanged, changedEnd);
        if (hasNewOrder) _order.WriteIndices(elements, _buffers);
        hasNewOrder = false;
        _buffers.Upload();
    }

    /// <summary>Updates the element's transform. Returns whether it moved relative to the canvas, not just together with it.</summary>
    bool UpdateTransform(ref CanvasElement element, Transform root)
    {
        Transform transform = element.graphic.owner.rawTransform;
        uint stamp = transform.changeStamp;
        if (stamp == element.changeStamp) return false;
        element.changeStamp = stamp;
        Matrix4x4 toCanvas = ToCanvas(transform, root), before = element.toCanvas;
        if (toCanvas.Equals(before)) return false;
        element.toCanvas = toCanvas;
        // An element that only moved parallel to the canvas, as in a scrolling list, doesn't need the updates below.
        if (toCanvas.native.X == before.native.X && toCanvas.native.Y == before.native.Y && toCanvas.m23 == before.m23) return true;
        element.isInPlane = Math.Abs(toCanvas.m20) + Math.Abs(toCanvas.m21) + Math.Abs(toCanvas.m23) < 1e-4f;
        hasNewOrder = true;
        element.graphic.OnSeenAnew(toCanvas, _pixelsPerUnit);
        return true;
    }

    /// <summary>
    /// Prepares the meshes of many graphics: each step for all of them before the next step.
    /// This is faster, because text shaping isn't interrupted by other work.
    /// </summary>
    int PrepareFrom(int first)
    {
        int end = Math.Min(first + 128, _count);
        for (int step = 0; step < Graphic.STEPS; step++)
            for (int i = first; i < end; i++)
                try
                {
                    if (_elements[i].graphic is { hasStaleMesh: true } graphic) graphic.Prepare(step);
                }
                catch (Exception) { } // Rebuild runs into the same error and reports it
        return end;
    }

    public void Dispose() => _buffers.Dispose();

    /// <summary>
    /// Returns the transformation to the canvas's space. Multiplies only local transforms, so that the result stays exactly the same
    /// when just the canvas moves.
    /// </summary>
    public static Matrix4x4 ToCanvas(Transform transform, Transform root)
    {
        if (ReferenceEquals(transform, root)) return Matrix4x4.identity;
        Matrix4x4 result = transform.LocalToParent;
        for (Transform? t = transform.parentOrNull; t is not null && !ReferenceEquals(t, root); t = t.parentOrNull)
            result = t.LocalToParent * result;
        return result;
    }

    public static Rect BoundsOf(Rect rect, in Matrix4x4 toCanvas)
    {
        Native left = toCanvas.native.X * rect.x, right = toCanvas.native.X * rect.xMax;
        Native bottom = toCanvas.native.Y * rect.y, top = toCanvas.native.Y * rect.yMax;
        Native corner = toCanvas.native.W;
        Native low = Native.Min(left, right) + Native.Min(bottom, top) + corner;
        Native high = Native.Max(left, right) + Native.Max(bottom, top) + corner;
        return Rect.MinMaxRect(low.X, low.Y, high.X, high.Y);
    }

    void Visit(Transform transform, RectMask2D? clipper, int masks)
    {
        if (!transform.owner.isActive) return;
        Graphic? graphic = null;
        Mask? mask = null;
        RectMask2D? clipperBelow = clipper;
        foreach (Component component in transform.owner.Components)
            switch (component)
            {
                case Canvas nested when nested != canvas && (nested.overrideSorting || !nested.enabled): return;
                case RectMask2D { enabled: true } found: clipperBelow = found; break;
                case Mask { enabled: true } found: mask = found; break;
                case Graphic { enabled: true } found: graphic = found; break;
            }
        if (graphic is not null)
        {
            RectMask2D? clipMask = graphic.maskable ? clipper : null;
            if (!ReferenceEquals(graphic.maskAbove, clipMask))
            {
                graphic.maskAbove?.RemoveClippable(graphic);
                graphic.maskAbove = clipMask;
                clipMask?.AddClippable(graphic);
            }
            int maskCount = graphic.maskable ? masks : 0;
            if (mask is null or { showsShape: true }) Add(graphic, MaskStep.None, maskCount);
            if (mask is not null) Add(graphic, MaskStep.Begin, masks);
        }
        int masksBelow = mask is not null && graphic is not null ? masks + 1 : masks;
        for (int i = 0; i < transform.childCount; i++) Visit(transform.ChildAt(i), clipperBelow, masksBelow);
        if (masksBelow > masks) Add(graphic!, MaskStep.End, masks);
    }

    void Add(Graphic graphic, MaskStep step, int masks)
    {
        if (_count == _elements.Length) Array.Resize(ref _elements, _count * 2);
        _elements[_count++] = new CanvasElement { graphic = graphic, step = step, masks = (byte)masks, meshVersion = -1, isInPlane = true };
    }

    /// <summary>Updates the element after its graphic has moved or changed, and marks its vertices as out of date.</summary>
    void UpdateElement(ref CanvasElement element)
    {
        Graphic graphic = element.graphic;
        VertexList mesh = graphic.mesh;
        Rect bounds = BoundsOf(mesh.bounds, element.toCanvas);
        bool isTransparent = mesh.maxAlpha * graphic.fade < 0.5f;
        hasNewOrder |= !bounds.Equals(element.bounds) || element.indexCount != mesh.indexCount
            || element.isTransparent != isTransparent || element.fade <= 0 != graphic.fade <= 0;
        element.meshVersion = graphic.meshVersion;
        element.bounds = bounds;
        element.indexCount = mesh.indexCount;
        element.isTransparent = isTransparent;
        element.fade = graphic.fade;
        element.rectBounds = BoundsOf(graphic.rectTransform.rect, element.toCanvas);
        element.isStale = true;
    }

    /// <summary>
    /// Writes the vertices of changed elements that are visible. The others, such as most rows of a long list, follow when they become
    /// visible.
    /// </summary>
    void WriteVisible(int from, int end)
    {
        for (int i = from; i < end; i++)
        {
            if (!_elements[i].isStale || _elements[i].batch < 0 || TryWrite(ref _elements[i])) continue;
            Reallocate();
            return;
        }
    }

    bool TryWrite(ref CanvasElement element)
    {
        VertexList mesh = element.graphic.mesh;
        if (mesh.vertexCount > element.capacity)
        {
            // A mesh that has outgrown its space in the buffer, such as a text, gets spare capacity, because it will probably grow again.
            int capacity = element.capacity == 0 ? mesh.vertexCount : mesh.vertexCount * 3 / 2;
            if (!_buffers.TryAllocate(capacity, out element.first)) return false;
            element.capacity = capacity;
            hasNewOrder = true;
        }
        // Masks ignore the fade, so that they keep their shape while the graphics below them fade out.
        float fade = element.step == MaskStep.None ? element.fade : 1;
        _buffers.Write(element.first, mesh, element.toCanvas, fade, element.graphic.effect);
        element.isStale = false;
        writtenCount++;
        return true;
    }

    /// <summary>
    /// Assigns new space in the buffer to all visible elements and writes their vertices. Enlarges the buffer if necessary.
    /// </summary>
    void Reallocate()
    {
        int needed = 0;
        for (int i = 0; i < _count; i++)
        {
            _elements[i].capacity = 0;
            // Marks invisible elements as well, because their vertices must be written again when they become visible.
            _elements[i].isStale = true;
            if (_elements[i].batch >= 0) needed += _elements[i].graphic.mesh.vertexCount;
        }
        _buffers.FreeAndGrow(needed);
        for (int i = 0; i < _count; i++)
            if (_elements[i].batch >= 0) TryWrite(ref _elements[i]);
    }
}
