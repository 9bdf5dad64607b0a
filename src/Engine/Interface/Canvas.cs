using System;
using System.Collections.Generic;
using System.Threading;
using Engine.UI;

namespace Engine;

/// <summary>Where a canvas lies: flat on the screen, before a camera and as large as its view, or anywhere in the world.</summary>
public enum CanvasPlacement { Screen, Camera, World }

[Flags]
public enum AdditionalCanvasShaderChannels { None = 0, TexCoord1 = 1, TexCoord2 = 2, TexCoord3 = 4, Normal = 8, Tangent = 16 }

/// <summary>
/// Draws the graphics below it, in the order of the hierarchy. A canvas below another one is part of it, unless it sorts for itself.
/// One that lies on the screen measures the world in pixels from the lower left corner.
/// </summary>
[Stored, Requires(typeof(RectTransform))]
public sealed partial class Canvas : Behaviour, IReusable
{
    static readonly List<Canvas> s_all = [];
    static bool s_isSorted;
    static int s_lastNumber;

    [Stored] CanvasPlacement _placement;
    [Stored] Camera? _worldCamera;
    [Stored] float _cameraDistance = 10, _scaleFactor = 1;
    [Stored] int _sortingOrder;
    [Stored] bool _overrideSorting;
    [Stored] AdditionalCanvasShaderChannels _additionalShaderChannels;
    /// <summary>When it has one, the scale follows from the screen so that at least this much fits.</summary>
    [Stored] Vector2 _referenceSize;

    /// <summary>Higher than those of all that were made before.</summary>
    int _number = Interlocked.Increment(ref s_lastNumber);
    CanvasContent? _content;

    /// <summary>Another number whenever a graphic may belong to another canvas.</summary>
    internal static int hierarchyVersion { get; private set; }

    /// <summary>All that are on, from the lowest to the topmost.</summary>
    internal static List<Canvas> all => s_all;

    public CanvasPlacement placement { get => _placement; set => _placement = value; }
    /// <summary>
    /// The camera that it lies before, or the only one through which a canvas in the world hears of pointers.
    /// Without one that does through all that show it on the screen.
    /// </summary>
    public Camera? worldCamera { get => _worldCamera == null ? null : _worldCamera; set => _worldCamera = value; }
    public float cameraDistance { get => _cameraDistance; set => _cameraDistance = value; }
    /// <summary>Pixels a unit.</summary>
    public float scaleFactor { get => _scaleFactor; set => _scaleFactor = value; }
    public Vector2 referenceSize { get => _referenceSize; set => _referenceSize = value; }
    public AdditionalCanvasShaderChannels additionalShaderChannels
    {
        get => _additionalShaderChannels;
        set => _additionalShaderChannels = value;
    }

    /// <summary>
    /// Canvases with a higher one lie on top.
    /// Of one order, a nested canvas lies above the one it is in, and the others lie as they were made.
    /// </summary>
    public int sortingOrder
    {
        get => _sortingOrder;
        set
        {
            _sortingOrder = value;
            s_isSorted = false;
        }
    }

    /// <summary>Lets a canvas below another one sort for itself.</summary>
    public bool overrideSorting
    {
        get => _overrideSorting;
        set
        {
            MarkStructure();
            _overrideSorting = value;
            MarkStructure();
        }
    }

    /// <summary>The topmost canvas above, or this.</summary>
    public Canvas rootCanvas
    {
        get
        {
            Canvas root = this;
            while (root.above is { } next) root = next;
            return root;
        }
    }

    /// <summary>Whether it lies flat on the screen: pointers then need no camera.</summary>
    internal bool isOnScreen => _placement == CanvasPlacement.Screen || _placement == CanvasPlacement.Camera && worldCamera == null;

    /// <summary>A camera that draws it; null on the screen.</summary>
    internal Camera? eventCamera => isOnScreen ? null : worldCamera ?? Camera.main ?? (Camera.liveCameras is [.., var last] ? last : null);

    /// <summary>How large a unit is in the picture, or 0 where that depends on the view.</summary>
    internal float pixelsPerUnit => _placement == CanvasPlacement.World ? 0
        : Math.Max(_scaleFactor, 1e-3f) * (isOnScreen ? 1 : RenderPipeline.ScaleOf(worldCamera!));

    internal CanvasContent content => _content ??= new CanvasContent(this);

    /// <summary>Whether it draws for itself and not as a part of the one above. One that is off hides all below it.</summary>
    internal bool drawsItself
    {
        get
        {
            if (!isOwn) return false;
            for (Canvas? canvas = above; canvas is not null; canvas = canvas.above)
                if (!canvas.enabled) return false;
            return true;
        }
    }

    bool isOwn => _overrideSorting || above is null;

    /// <summary>The nearest canvas above, on or off: one that is off doesn't let those below it go.</summary>
    Canvas? above => transform.parentOrNull is { } parent ? FindAbove(parent) : null;

    /// <summary>Where its graphics are drawn: here, or with the nearest canvas above that sorts for itself.</summary>
    CanvasContent drawnBy
    {
        get
        {
            Canvas canvas = this;
            while (!canvas.isOwn) canvas = canvas.above!;
            return canvas.content;
        }
    }

    /// <summary>The nearest, beginning with the object itself.</summary>
    internal static Canvas? FindAbove(Transform place)
    {
        for (Transform? t = place; t is not null; t = t.parentOrNull)
            if (t is RectTransform { canvasHere: { } canvas }) return canvas;
        return null;
    }

    internal static void OnHierarchyChanged(Transform place)
    {
        hierarchyVersion++;
        s_isSorted = false;
        FindAbove(place)?.MarkStructure();
    }

    /// <summary>Graphics came, went or changed places.</summary>
    internal void MarkStructure() => drawnBy.hasNewStructure = true;

    /// <summary>What lies on what, or what is seen at all, has changed.</summary>
    internal void MarkOrder() => drawnBy.hasNewOrder = true;

    /// <summary>The upright rectangle around another one, in the space of the root canvas.</summary>
    internal Rect BoundsOf(RectTransform rect)
    {
        Matrix4x4 toCanvas = CanvasContent.ToCanvas(rect, rootCanvas.transform);
        return CanvasContent.BoundsOf(rect.rect, toCanvas);
    }

    /// <summary>It lies on those that were there before.</summary>
    void IReusable.Renew(Component? template, Transform copy) => _number = Interlocked.Increment(ref s_lastNumber);

    protected override void OnCreate() => Stand(this);
    protected override void OnDestroy() => Stand(null);

    void Stand(Canvas? here)
    {
        ((RectTransform)transform).canvasHere = here;
        hierarchyVersion++;
        above?.MarkStructure(); // also for one that is off: what it hid is seen again when it goes
    }

    protected override void OnEnable()
    {
        s_all.Add(this);
        s_isSorted = false;
        CanvasPass.Join();
        PlaceBeforeCamera();
        MarkStructure();
        above?.MarkStructure();
    }

    protected override void OnDisable()
    {
        s_all.Remove(this);
        _content?.Dispose();
        _content = null;
        above?.MarkStructure();
    }

    static void SortAll()
    {
        if (s_isSorted) return;
        s_isSorted = true;
        s_all.Sort(static (a, b) => a._sortingOrder != b._sortingOrder ? a._sortingOrder.CompareTo(b._sortingOrder) : CompareFamily(a, b));
    }

    /// <summary>Where those around them lie decides first.</summary>
    static int CompareFamily(Canvas a, Canvas b)
    {
        if (ReferenceEquals(a, b)) return 0;
        int deeper = a.depth - b.depth;
        if (deeper > 0) return CompareFamily(a.above!, b) >= 0 ? 1 : -1;
        if (deeper < 0) return -CompareFamily(b, a);
        int around = a.above is { } above ? CompareFamily(above, b.above!) : 0;
        return around != 0 ? around : a._number - b._number;
    }

    /// <summary>How many canvases are around it.</summary>
    int depth => above is { } around ? around.depth + 1 : 0;

    /// <summary>
    /// Everything that follows from the frame's changes, before it is drawn: places, sizes, cut edges, then corners and triangles.
    /// </summary>
    internal static void PrepareAll()
    {
        TintFade.AdvanceAll();
        SortAll();
        for (int i = 0; i < s_all.Count; i++) s_all[i].PlaceBeforeCamera();
        LayoutRebuilder.RebuildAll();
        for (int i = 0; i < s_all.Count; i++)
            if (s_all[i].drawsItself) s_all[i].content.CollectIfNew();
        RectMask2D.ClipAll();
        for (int i = 0; i < s_all.Count; i++)
            if (s_all[i].drawsItself) s_all[i].content.Update();
    }

    internal static void ResetAll()
    {
        TintFade.Reset();
        LayoutRebuilder.Reset();
        EventSystems.EventSystem.current = null;
    }

    /// <summary>Fills the screen or the camera's view.</summary>
    void PlaceBeforeCamera()
    {
        if (_placement == CanvasPlacement.World || above is not null) return;
        var place = (RectTransform)transform;
        Camera? camera = isOnScreen ? null : worldCamera;
        Vector2 pixels = camera is null ? new Vector2(Window.width, Window.height) : new Vector2(camera.pixelWidth, camera.pixelHeight);
        if (_referenceSize is { x: > 0, y: > 0 }) _scaleFactor = Math.Min(pixels.x / _referenceSize.x, pixels.y / _referenceSize.y);
        float scale = Math.Max(_scaleFactor, 1e-3f), unit = scale;
        Vector3 position = (pixels * 0.5f).xy();
        Quaternion rotation = Quaternion.identity;
        if (camera is not null)
        {
            float height = camera.orthographic
                ? camera.orthographicSize * 2
                : 2 * _cameraDistance * MathF.Tan(camera.fieldOfView * 0.5f * Maths.DEG_TO_RAD);
            unit = height / pixels.y * scale;
            rotation = camera.transform.rotation;
            position = camera.transform.position + rotation * new Vector3(0, 0, _cameraDistance);
        }
        place.drivenByObject = this;
        place.pivot = new Vector2(0.5f, 0.5f);
        place.anchorMin = place.anchorMax = Vector2.zero;
        place.sizeDelta = pixels / scale;
        Vector3 around = place.parentOrNull?.lossyScale ?? Vector3.one;
        if (around is { x: 0 } or { y: 0 } or { z: 0 }) around = Vector3.one; // nothing is seen below it
        var size = new Vector3(unit / around.x, unit / around.y, unit / around.z);
        if (!place.localScale.Equals(size)) place.localScale = size; // a small difference shows at the screen's edges
        if (place.position != position || place.rotation != rotation) place.SetPositionAndRotation(position, rotation);
    }
}
