using System;
using System.Collections.Generic;
using System.Threading;
using Engine.UI;

namespace Engine;

/// <summary>Where a canvas is placed: flat on the screen, in front of a camera and filling its view, or anywhere in the world.</summary>
public enum CanvasPlacement { Screen, Camera, World }

[Flags]
public enum AdditionalCanvasShaderChannels { None = 0, TexCoord1 = 1, TexCoord2 = 2, TexCoord3 = 4, Normal = 8, Tangent = 16 }

/// <summary>
/// Draws the graphics on its object and below it, in hierarchy order.
/// For a canvas on the screen, world units are pixels, measured from the lower left corner.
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
    /// <summary>
    /// If positive, the scale factor is computed automatically, so that the screen or the camera's view shows at least this many units
    /// in both directions.
    /// </summary>
    [Stored] Vector2 _referenceSize;

    /// <summary>Serial number: newer canvases have a higher one. Decides the draw order if nothing else does.</summary>
    int _number = Interlocked.Increment(ref s_lastNumber);
    CanvasContent? _content;

    /// <summary>Changes whenever a graphic may have moved to another canvas. Graphics then look for their canvas again.</summary>
    internal static int hierarchyVersion { get; private set; }

    /// <summary>All enabled canvases on active objects. Sorted before each frame is drawn: by sorting order, hierarchy and age.</summary>
    internal static List<Canvas> all => s_all;

    public CanvasPlacement placement { get => _placement; set => _placement = value; }
    /// <summary>
    /// The camera in front of which the canvas is placed.
    /// For a canvas in the world: the only camera through which pointers can hit it; null if any camera will do.
    /// </summary>
    public Camera? worldCamera { get => _worldCamera == null ? null : _worldCamera; set => _worldCamera = value; }
    public float cameraDistance { get => _cameraDistance; set => _cameraDistance = value; }
    /// <summary>Pixels per unit.</summary>
    public float scaleFactor { get => _scaleFactor; set => _scaleFactor = value; }
    public Vector2 referenceSize { get => _referenceSize; set => _referenceSize = value; }
    public AdditionalCanvasShaderChannels additionalShaderChannels
    {
        get => _additionalShaderChannels;
        set => _additionalShaderChannels = value;
    }

    /// <summary>
    /// Among the canvases of a camera, or of the screen, those with a higher value are drawn on top.
    /// With equal values, nested canvases are drawn on top of their parents.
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

    /// <summary>Gives a nested canvas its own sorting order instead of drawing it as part of its parent canvas.</summary>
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

    /// <summary>The outermost canvas above this one; this canvas itself if there is none.</summary>
    public Canvas rootCanvas
    {
        get
        {
            Canvas root = this;
            while (root.parentCanvas is { } next) root = next;
            return root;
        }
    }

    /// <summary>Whether the canvas is flat on the screen, so that no camera is needed to find what a pointer hits.</summary>
    internal bool isOnScreen => _placement == CanvasPlacement.Screen || _placement == CanvasPlacement.Camera && worldCamera == null;

    /// <summary>The camera for converting points between the canvas and the screen; null if the canvas is flat on the screen.</summary>
    internal Camera? eventCamera => isOnScreen ? null : worldCamera ?? Camera.main ?? (Camera.liveCameras is [.., var last] ? last : null);

    /// <summary>Rendered pixels per unit; 0 for a canvas in the world, where it depends on the camera.</summary>
    internal float pixelsPerUnit => _placement == CanvasPlacement.World ? 0
        : Math.Max(_scaleFactor, 1e-3f) * (isOnScreen ? 1 : RenderPipeline.ScaleOf(worldCamera!));

    internal CanvasContent content => _content ??= new CanvasContent(this);

    /// <summary>
    /// Whether the canvas is drawn on its own, not as part of a parent canvas. False below a disabled canvas.
    /// Doesn't check whether the canvas itself is enabled.
    /// </summary>
    internal bool drawsItself
    {
        get
        {
            if (!isSeparate) return false;
            for (Canvas? canvas = parentCanvas; canvas is not null; canvas = canvas.parentCanvas)
                if (!canvas.enabled) return false;
            return true;
        }
    }

    bool isSeparate => _overrideSorting || parentCanvas is null;

    /// <summary>The parent canvas, even if it is disabled, because a disabled canvas hides the canvases below it.</summary>
    Canvas? parentCanvas => transform.parentOrNull is { } parent ? FindAbove(parent) : null;

    /// <summary>
    /// The content that contains this canvas's graphics. A nested canvas that isn't drawn separately uses the content of an outer canvas.
    /// </summary>
    CanvasContent drawingContent
    {
        get
        {
            Canvas canvas = this;
            while (!canvas.isSeparate) canvas = canvas.parentCanvas!;
            return canvas.content;
        }
    }

    /// <summary>Finds the nearest canvas on the object itself or above it.</summary>
    internal static Canvas? FindAbove(Transform transform)
    {
        for (Transform? t = transform; t is not null; t = t.parentOrNull)
            if (t is RectTransform { ownCanvas: { } canvas }) return canvas;
        return null;
    }

    internal static void OnHierarchyChanged(Transform transform)
    {
        hierarchyVersion++;
        s_isSorted = false;
        FindAbove(transform)?.MarkStructure();
    }

    /// <summary>Makes the canvas collect its graphics again, after some were added, removed or reordered.</summary>
    internal void MarkStructure() => drawingContent.hasNewStructure = true;

    /// <summary>Makes the canvas sort its graphics into draw calls again, after their overlaps or visibility have changed.</summary>
    internal void MarkOrder() => drawingContent.hasNewOrder = true;

    /// <summary>Returns the axis-aligned bounds of a rectangle in the root canvas's space.</summary>
    internal Rect BoundsOf(RectTransform rect)
    {
        Matrix4x4 toCanvas = CanvasContent.ToCanvas(rect, rootCanvas.transform);
        return CanvasContent.BoundsOf(rect.rect, toCanvas);
    }

    /// <summary>Makes a reused canvas count as the newest one.</summary>
    void IReusable.Reset(Component? template, Transform copy) => _number = Interlocked.Increment(ref s_lastNumber);

    protected override void OnCreate() => SetOwnCanvas(this);
    protected override void OnDestroy() => SetOwnCanvas(null);

    void SetOwnCanvas(Canvas? canvas)
    {
        ((RectTransform)transform).ownCanvas = canvas;
        hierarchyVersion++;
        // Adding a disabled canvas hides the graphics inside it, and destroying it shows them again. The parent canvas must then update its
        // list of graphics.
        parentCanvas?.MarkStructure();
    }

    protected override void OnEnable()
    {
        s_all.Add(this);
        s_isSorted = false;
        CanvasPass.Register();
        FitToView();
        MarkStructure();
        parentCanvas?.MarkStructure();
    }

    protected override void OnDisable()
    {
        s_all.Remove(this);
        _content?.Dispose();
        _content = null;
        parentCanvas?.MarkStructure();
    }

    static void SortAll()
    {
        if (s_isSorted) return;
        s_isSorted = true;
        s_all.Sort(static (a, b) =>
            a._sortingOrder != b._sortingOrder ? a._sortingOrder.CompareTo(b._sortingOrder) : CompareByHierarchy(a, b));
    }

    /// <summary>
    /// Compares canvases in depth-first order of the hierarchy: parents come before nested canvases, older siblings before newer ones.
    /// </summary>
    static int CompareByHierarchy(Canvas a, Canvas b)
    {
        if (ReferenceEquals(a, b)) return 0;
        int depthDifference = a.depth - b.depth;
        if (depthDifference > 0) return CompareByHierarchy(a.parentCanvas!, b) >= 0 ? 1 : -1;
        if (depthDifference < 0) return -CompareByHierarchy(b, a);
        int parentOrder = a.parentCanvas is { } parent ? CompareByHierarchy(parent, b.parentCanvas!) : 0;
        return parentOrder != 0 ? parentOrder : a._number - b._number;
    }

    /// <summary>Number of canvases above this one in the hierarchy.</summary>
    int depth => parentCanvas is { } parent ? parent.depth + 1 : 0;

    /// <summary>
    /// Applies the frame's changes before it is drawn: positions and sizes first, then clipping, then vertices and triangles.
    /// </summary>
    internal static void PrepareAll()
    {
        TintFade.AdvanceAll();
        SortAll();
        for (int i = 0; i < s_all.Count; i++) s_all[i].FitToView();
        LayoutRebuilder.RebuildAll();
        for (int i = 0; i < s_all.Count; i++)
            if (s_all[i].drawsItself) s_all[i].content.CollectIfChanged();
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

    /// <summary>Moves and scales the canvas so that it fills the screen or its camera's view.</summary>
    void FitToView()
    {
        if (_placement == CanvasPlacement.World || parentCanvas is not null) return;
        var rect = (RectTransform)transform;
        Camera? camera = isOnScreen ? null : worldCamera;
        Vector2 pixels = camera is null ? new Vector2(Window.width, Window.height) : new Vector2(camera.pixelWidth, camera.pixelHeight);
        if (_referenceSize is { x: > 0, y: > 0 }) _scaleFactor = Math.Min(pixels.x / _referenceSize.x, pixels.y / _referenceSize.y);
        float scale = Math.Max(_scaleFactor, 1e-3f), unitSize = scale;
        Vector3 position = (pixels * 0.5f).xy();
        Quaternion rotation = Quaternion.identity;
        if (camera is not null)
        {
            float height = camera.orthographic
                ? camera.orthographicSize * 2
                : 2 * _cameraDistance * MathF.Tan(camera.fieldOfView * 0.5f * Maths.DEG_TO_RAD);
            unitSize = height / pixels.y * scale;
            rotation = camera.transform.rotation;
            position = camera.transform.position + rotation * new Vector3(0, 0, _cameraDistance);
        }
        rect.drivenByObject = this;
        rect.pivot = new Vector2(0.5f, 0.5f);
        rect.anchorMin = rect.anchorMax = Vector2.zero;
        rect.sizeDelta = pixels / scale;
        Vector3 parentScale = rect.parentOrNull?.lossyScale ?? Vector3.one;
        if (parentScale is { x: 0 } or { y: 0 } or { z: 0 }) parentScale = Vector3.one; // any scale will do: nothing is visible here
        var newScale = new Vector3(unitSize / parentScale.x, unitSize / parentScale.y, unitSize / parentScale.z);
        // Compares exactly: != ignores small differences, but they are visible at the edges of the screen.
        if (!rect.localScale.Equals(newScale)) rect.localScale = newScale;
        if (rect.position != position || rect.rotation != rotation) rect.SetPositionAndRotation(position, rotation);
    }
}
