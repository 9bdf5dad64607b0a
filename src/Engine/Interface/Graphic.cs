using System;
using System.Collections.Generic;

namespace Engine.UI;

/// <summary>
/// The base of everything that is drawn on a canvas.
/// A graphic's mesh is rebuilt only when necessary. The canvas draws the meshes of many graphics together.
/// </summary>
[Stored]
public abstract partial class Graphic : InterfaceBehaviour, IClippable, IAnimated
{
    /// <summary>Number of steps in <see cref="Prepare"/>.</summary>
    internal const int STEPS = 2;

    [Stored] Color _color = Color.white;
    [Stored] Material? _material;
    [Stored] bool _raycastTarget = true;
    /// <summary>Whether rectangular masks and stencil masks above apply to the graphic.</summary>
    [Stored] bool _maskable = true;

    internal readonly VertexList mesh = new();
    internal ClipArea clip;
    /// <summary>The rectangular mask that clips this graphic; null if there is none. Set by the canvas.</summary>
    internal RectMask2D? maskAbove;
    internal Color32 effect = CanvasVertex.PLAIN;
    /// <summary>The product of the alpha values of all canvas groups that apply to the object.</summary>
    internal float fade = 1;
    internal bool hasStaleMesh = true, hasStaleMaterial = true;
    /// <summary>Changes each time the mesh is rebuilt.</summary>
    internal int meshVersion;

    Material? _modifiedMaterial;
    Color _tint = Color.white;
    Canvas? _canvas;
    int _canvasVersion = -1;

    /// <summary>The base colour. By default, it is multiplied with the texture.</summary>
    public virtual Color color
    {
        get => _color;
        set
        {
            if (Change(ref _color, value)) MarkVerticesDirty();
        }
    }

    /// <summary>A second colour, by which all vertex colours are multiplied. Widgets change it to show their state.</summary>
    public Color tint
    {
        get => _tint;
        set
        {
            if (Change(ref _tint, value)) MarkVerticesDirty();
        }
    }

    /// <summary>Whether the graphic allows pointers to hit it.</summary>
    public bool raycastTarget { get => _raycastTarget; set => _raycastTarget = value; }

    public bool maskable
    {
        get => _maskable;
        set
        {
            _maskable = value;
            canvas?.MarkStructure();
        }
    }

    /// <summary>The material before modifiers are applied. Setting null restores the standard material.</summary>
    public Material? material
    {
        get => _material == null ? standardMaterial : _material;
        set
        {
            _material = value;
            MarkMaterialDirty();
        }
    }

    public virtual Material? standardMaterial => StandardMaterials.canvas;

    /// <summary>The texture to draw; null means plain white.</summary>
    public virtual Texture? mainTexture => null;

    /// <summary>Further textures, which the shader reads as "_Sprites0" to "_Sprites3".</summary>
    internal virtual List<Texture2D>? moreTextures => null;

    /// <summary>The material with which the graphic is drawn, after all modifiers on the object have been applied.</summary>
    public Material? materialForRendering
    {
        get
        {
            if (!hasStaleMaterial) return _modifiedMaterial;
            hasStaleMaterial = false;
            return _modifiedMaterial = GetModifiedMaterial(material);
        }
    }

    /// <summary>Passes a material through all <see cref="IMaterialModifier"/>s on the object, and returns the result.</summary>
    public Material? GetModifiedMaterial(Material? baseMaterial)
    {
        foreach (Component component in owner.Components)
            try
            {
                if (component is IMaterialModifier modifier) baseMaterial = modifier.ModifyMaterial(baseMaterial);
            }
            catch (Exception exception)
            {
                component.Report(exception);
            }
        return baseMaterial;
    }

    /// <summary>The nearest canvas on the object or above it.</summary>
    public Canvas? canvas
    {
        get
        {
            if (_canvasVersion == Canvas.hierarchyVersion) return _canvas;
            _canvasVersion = Canvas.hierarchyVersion;
            return _canvas = Canvas.FindAbove(transform);
        }
    }

    /// <summary>Requests a new mesh before the next frame is drawn.</summary>
    public void MarkVerticesDirty() => hasStaleMesh = true;
    /// <summary>Requests an update of the material and the texture before the next frame is drawn.</summary>
    public void MarkMaterialDirty() => hasStaleMaterial = true;

    public void MarkAllDirty()
    {
        MarkVerticesDirty();
        MarkMaterialDirty();
        MarkLayoutDirty();
    }

    /// <summary>Sets the rectangle to the natural size of the sprite or texture, if there is one.</summary>
    public virtual void SetNativeSize() { }

    /// <summary>
    /// Adds vertices and triangles in the rectangle's space.
    /// The default is one quad that covers the rectangle with the whole texture.
    /// </summary>
    protected virtual void Fill(VertexList vertices)
    {
        Rect rect = rectTransform.rect;
        vertices.AddQuad(rect.min, rect.max, Vector2.zero, Vector2.one, color);
    }

    /// <summary>
    /// Prepares the next mesh in several steps. The canvas calls each step for many graphics in a row, because that is faster.
    /// </summary>
    internal virtual void Prepare(int step) { }

    /// <summary>
    /// Called when the graphic's size in pixels may have changed. For graphics whose vertices depend on the size of a pixel.
    /// </summary>
    /// <param name="pixels">Pixels per canvas unit; 0 if that depends on the camera.</param>
    protected internal virtual void OnSeenAnew(in Matrix4x4 toCanvas, float pixels) { }

    /// <summary>Returns the size of a pixel in the graphic's units, or 0 if that depends on the camera.</summary>
    protected static float PixelFor(in Matrix4x4 toCanvas, float pixels)
    {
        Vector3 scale = toCanvas.lossyScale;
        // Scales below 0.25 count as 0.25. Otherwise, graphics in a window that is just opening would consist only of one-pixel borders.
        pixels *= Math.Max(Math.Max(Math.Abs(scale.x), scale.y), 0.25f);
        return pixels > 0 ? 1.0005f / pixels : 0; // slightly more than one pixel, so that rounding can't make it less
    }

    /// <summary>Called when the material may have changed, for graphics whose vertices depend on it.</summary>
    internal virtual void OnMaterialChanged() { }

    internal void Rebuild()
    {
        hasStaleMesh = false;
        meshVersion++;
        mesh.Clear();
        try
        {
            Fill(mesh);
            foreach (Component component in owner.Components)
                if (component is IMeshModifier modifier) modifier.ModifyMesh(mesh);
        }
        catch (Exception exception)
        {
            mesh.Clear();
            Report(exception);
        }
        if (!_tint.Equals(Color.white))
            foreach (ref CanvasVertex vertex in mesh.vertices)
                vertex.color = new Color(vertex.color.r / 255f * _tint.r, vertex.color.g / 255f * _tint.g,
                    vertex.color.b / 255f * _tint.b, vertex.color.a / 255f * _tint.a);
        mesh.UpdateBounds();
    }

    public virtual void SetClip(in ClipArea area)
    {
        if (clip.Equals(area)) return;
        clip = area;
        canvas?.MarkOrder();
    }

    protected override void OnEnable()
    {
        MarkAllDirty();
        canvas?.MarkStructure();
    }

    protected override void OnDisable()
    {
        canvas?.MarkStructure();
        MarkLayoutDirty();
        maskAbove?.RemoveClippable(this);
        maskAbove = null;
    }

    protected override void OnDimensionsChanged() => MarkVerticesDirty();

    protected override void OnParentChanged() => MarkAllDirty();

    void IAnimated.OnAnimated() => MarkAllDirty();
}
