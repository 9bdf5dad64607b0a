using System;
using Native = System.Numerics.Vector4;

namespace Engine.UI;

/// <summary>What a mask does with the stencil, or a graphic that needs nothing of it.</summary>
enum MaskStep : byte { None, Begin, End }

/// <summary>A graphic as the canvas draws it. A mask stands before and behind all below it, and first as a picture if it is seen.</summary>
struct CanvasElement
{
    public Graphic graphic;
    public Matrix4x4 toCanvas;
    public uint stamp;
    public int meshVersion;
    /// <summary>The graphic's when it was last looked at.</summary>
    public float fade;
    public MaskStep step;
    /// <summary>How many masks lie around it.</summary>
    public byte masks;
    /// <summary>Wholly transparent: one over the whole screen would cost as much as a picture there.</summary>
    public bool isClear;
    /// <summary>The canvas's corners show it as it was.</summary>
    public bool isStale;
    /// <summary>The one that draws it; negative when there is nothing to see.</summary>
    public int batch;
    /// <summary>Its place among the canvas's corners.</summary>
    public int first, room, indexCount;
    /// <summary>Around what it draws, and around its rectangle, in the canvas's space.</summary>
    public Rect bounds, area;
    /// <summary>Otherwise a camera sees it elsewhere than over its place on the canvas.</summary>
    public bool isOnCanvas;
}

/// <summary>
/// The graphics of a canvas with the corners of all that is seen, in its own space. Triangles lie in the order of drawing.
/// Each picture looks which graphics have changed or moved, and writes only those anew.
/// </summary>
sealed class CanvasContent(Canvas canvas) : IDisposable
{
    readonly CanvasBuffers _buffers = new();
    readonly CanvasOrder _order = new();
    CanvasElement[] _elements = new CanvasElement[16];
    int _count;
    float _pixels;
    Rect _canvasArea;

    internal bool hasNewStructure = true, hasNewOrder;

    public ReadOnlySpan<CanvasElement> elements => _elements.AsSpan(0, _count);
    public CanvasBuffers buffers => _buffers;
    public CanvasOrder order => _order;
    /// <summary>How many graphics were written anew for the last picture, for tests and benchmarks.</summary>
    internal int writtenCount { get; private set; }

    public void CollectIfNew()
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
        int changed = _count, end = 0, prepared = 0;
        float pixels = rootCanvas.pixelsPerUnit;
        Rect canvasArea = ((RectTransform)root).rect;
        hasNewOrder |= pixels != _pixels || !canvasArea.Equals(_canvasArea);
        _canvasArea = canvasArea;
        if (pixels != _pixels)
        {
            _pixels = pixels;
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
            if (!HasMoved(ref element, root) && element.meshVersion == graphic.meshVersion && element.fade == graphic.fade) continue;
            if (graphic.hasStaleMesh) graphic.Rebuild();
            Follow(ref element);
            (changed, end) = (Math.Min(changed, i), i + 1);
        }
        if (hasNewOrder)
        {
            _order.Plan(_elements.AsSpan(0, _count), canvasArea, fillsView: rootCanvas.placement != CanvasPlacement.World);
            (changed, end) = (0, _count); // others may be seen now
        }
        WriteSeen(changed, end);
        if (hasNewOrder) _order.Fill(elements, _buffers);
        hasNewOrder = false;
        _buffers.Upload();
    }

    /// <summary>On the canvas, not with it.</summary>
    bool HasMoved(ref CanvasElement element, Transform root)
    {
        Transform place = element.graphic.owner.place;
        uint stamp = place.changeStamp;
        if (stamp == element.stamp) return false;
        element.stamp = stamp;
        Matrix4x4 toCanvas = ToCanvas(place, root), before = element.toCanvas;
        if (toCanvas.Equals(before)) return false;
        element.toCanvas = toCanvas;
        if (toCanvas.native.X == before.native.X && toCanvas.native.Y == before.native.Y && toCanvas.m23 == before.m23) return true;
        // Most only slide, as a list does; this one is also turned or scaled, or moved out of the canvas.
        element.isOnCanvas = Math.Abs(toCanvas.m20) + Math.Abs(toCanvas.m21) + Math.Abs(toCanvas.m23) < 1e-4f;
        hasNewOrder = true;
        element.graphic.OnSeenAnew(toCanvas, _pixels);
        return true;
    }

    /// <summary>Many at a time and step by step, for texts are shaped much faster when nothing else comes between.</summary>
    int PrepareFrom(int first)
    {
        int end = Math.Min(first + 128, _count);
        for (int step = 0; step < Graphic.STEPS; step++)
            for (int i = first; i < end; i++)
                try
                {
                    if (_elements[i].graphic is { hasStaleMesh: true } graphic) graphic.Prepare(step);
                }
                catch (Exception) { } // it comes again with the corners, and is told there
        return end;
    }

    public void Dispose() => _buffers.Dispose();

    /// <summary>From the parents' local values alone, so that it stays the same to the bit while only the canvas moves.</summary>
    public static Matrix4x4 ToCanvas(Transform place, Transform root)
    {
        if (ReferenceEquals(place, root)) return Matrix4x4.identity;
        Matrix4x4 result = place.LocalToParent;
        for (Transform? t = place.parentOrNull; t is not null && !ReferenceEquals(t, root); t = t.parentOrNull) result = t.LocalToParent * result;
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

    void Visit(Transform place, RectMask2D? clipper, int masks)
    {
        if (!place.owner.isActive) return;
        Graphic? graphic = null;
        Mask? mask = null;
        RectMask2D? clipperBelow = clipper;
        foreach (Component component in place.owner.Components)
            switch (component)
            {
                case Canvas own when own != canvas && (own.overrideSorting || !own.enabled): return;
                case RectMask2D { enabled: true } found: clipperBelow = found; break;
                case Mask { enabled: true } found: mask = found; break;
                case Graphic { enabled: true } found: graphic = found; break;
            }
        if (graphic is not null)
        {
            RectMask2D? above = graphic.maskable ? clipper : null;
            if (!ReferenceEquals(graphic.maskAbove, above))
            {
                graphic.maskAbove?.RemoveClippable(graphic);
                graphic.maskAbove = above;
                above?.AddClippable(graphic);
            }
            int around = graphic.maskable ? masks : 0;
            if (mask is null or { showsShape: true }) Add(graphic, MaskStep.None, around);
            if (mask is not null) Add(graphic, MaskStep.Begin, around);
        }
        int below = mask is not null && graphic is not null ? masks + 1 : masks;
        for (int i = 0; i < place.childCount; i++) Visit(place.ChildAt(i), clipperBelow, below);
        if (below > masks) Add(graphic!, MaskStep.End, masks);
    }

    void Add(Graphic graphic, MaskStep step, int masks)
    {
        if (_count == _elements.Length) Array.Resize(ref _elements, _count * 2);
        _elements[_count++] = new CanvasElement { graphic = graphic, step = step, masks = (byte)masks, meshVersion = -1, isOnCanvas = true };
    }

    /// <summary>Takes over where a graphic stands and how it looks.</summary>
    void Follow(ref CanvasElement element)
    {
        Graphic graphic = element.graphic;
        VertexList mesh = graphic.mesh;
        Rect bounds = BoundsOf(mesh.bounds, element.toCanvas);
        bool isClear = mesh.opacity * graphic.fade < 0.5f;
        hasNewOrder |= !bounds.Equals(element.bounds) || element.indexCount != mesh.indexCount
            || element.isClear != isClear || element.fade <= 0 != graphic.fade <= 0;
        element.meshVersion = graphic.meshVersion;
        element.bounds = bounds;
        element.indexCount = mesh.indexCount;
        (element.isClear, element.fade) = (isClear, graphic.fade);
        element.area = BoundsOf(graphic.rectTransform.rect, element.toCanvas);
        element.isStale = true;
    }

    /// <summary>What nobody sees may wait, as most of a long list does.</summary>
    void WriteSeen(int from, int end)
    {
        for (int i = from; i < end; i++)
        {
            if (!_elements[i].isStale || _elements[i].batch < 0 || TryWrite(ref _elements[i])) continue;
            MakeRoom();
            return;
        }
    }

    bool TryWrite(ref CanvasElement element)
    {
        VertexList mesh = element.graphic.mesh;
        if (mesh.vertexCount > element.room)
        {
            // Texts grow often, so they get more than they need; a quad never does.
            int room = element.room == 0 ? mesh.vertexCount : mesh.vertexCount * 3 / 2;
            if (!_buffers.TryTake(room, out element.first)) return false;
            element.room = room;
            hasNewOrder = true;
        }
        // A mask keeps its shape until all below it has faded.
        float fade = element.step == MaskStep.None ? element.fade : 1;
        _buffers.Write(element.first, mesh, element.toCanvas, fade, element.graphic.effect);
        element.isStale = false;
        writtenCount++;
        return true;
    }

    /// <summary>Lays the corners of all that is seen out anew, in a larger buffer if need be.</summary>
    void MakeRoom()
    {
        int needed = 0;
        for (int i = 0; i < _count; i++)
        {
            _elements[i].room = 0;
            _elements[i].isStale = true; // also what a mask hides only for now
            if (_elements[i].batch >= 0) needed += _elements[i].graphic.mesh.vertexCount;
        }
        _buffers.Grow(needed);
        for (int i = 0; i < _count; i++)
            if (_elements[i].batch >= 0) TryWrite(ref _elements[i]);
    }
}
