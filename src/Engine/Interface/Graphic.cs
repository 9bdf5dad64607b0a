using System;
using System.Collections.Generic;

namespace Engine.UI;

/// <summary>
/// Something drawn on a canvas.
/// It fills its own corners and triangles when it has changed; the canvas then draws those of many graphics together.
/// </summary>
[Stored]
public abstract partial class Graphic : InterfaceBehaviour, IClippable, IAnimated
{
    /// <summary>Of <see cref="Prepare"/>.</summary>
    internal const int STEPS = 2;

    [Stored] Color _color = Color.white;
    [Stored] Material? _material;
    [Stored] bool _raycastTarget = true;
    /// <summary>Whether rectangular masks above cut it off and stencil masks hide it.</summary>
    [Stored] bool _maskable = true;

    internal readonly VertexList mesh = new();
    internal ClipArea clip;
    /// <summary>The mask above that cuts it off by itself.</summary>
    internal RectMask2D? maskAbove;
    internal Color32 effect = CanvasVertex.PLAIN;
    /// <summary>What the groups above leave of it, 0 to 1.</summary>
    internal float fade = 1;
    internal bool hasStaleMesh = true, hasStaleMaterial = true;
    /// <summary>Another number each time the mesh was filled.</summary>
    internal int meshVersion;

    Material? _drawn;
    Color _tint = Color.white;
    Canvas? _canvas;
    int _canvasVersion = -1;

    /// <summary>The base colour, which multiplies that of the picture.</summary>
    public virtual Color color
    {
        get => _color;
        set
        {
            if (Change(ref _color, value)) MarkVerticesDirty();
        }
    }

    /// <summary>A second colour on top, which widgets fade when their state changes.</summary>
    public Color tint
    {
        get => _tint;
        set
        {
            if (Change(ref _tint, value)) MarkVerticesDirty();
        }
    }

    /// <summary>Whether pointers hit it.</summary>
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

    /// <summary>Null gives it back the standard one.</summary>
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

    /// <summary>The picture; null is plain white.</summary>
    public virtual Texture? mainTexture => null;

    /// <summary>Further ones, which its shader knows as "_Sprites0" and so on.</summary>
    internal virtual List<Texture2D>? moreTextures => null;

    /// <summary>The material after all modifiers on the object.</summary>
    public Material? materialForRendering
    {
        get
        {
            if (!hasStaleMaterial) return _drawn;
            hasStaleMaterial = false;
            return _drawn = GetModifiedMaterial(material);
        }
    }

    /// <summary>What the modifiers on the object make of a material.</summary>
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

    /// <summary>The canvas that draws it.</summary>
    public Canvas? canvas
    {
        get
        {
            if (_canvasVersion == Canvas.hierarchyVersion) return _canvas;
            _canvasVersion = Canvas.hierarchyVersion;
            return _canvas = Canvas.FindAbove(transform);
        }
    }

    /// <summary>It fills its corners anew before the next picture.</summary>
    public void MarkVerticesDirty() => hasStaleMesh = true;
    /// <summary>It asks for its material and texture anew.</summary>
    public void MarkMaterialDirty() => hasStaleMaterial = true;

    public void MarkAllDirty()
    {
        MarkVerticesDirty();
        MarkMaterialDirty();
        MarkLayoutDirty();
    }

    /// <summary>Makes the rectangle as large as the picture.</summary>
    public virtual void SetNativeSize() { }

    /// <summary>
    /// Adds corners and triangles in the rectangle's space.
    /// Without a class's own way it is the whole rectangle with the whole picture.
    /// </summary>
    protected virtual void Fill(VertexList vertices)
    {
        Rect rect = rectTransform.rect;
        vertices.AddQuad(rect.min, rect.max, Vector2.zero, Vector2.one, color);
    }

    /// <summary>Work for its next corners in steps, from 0 on, each of which is best done for many graphics in a row.</summary>
    internal virtual void Prepare(int step) { }

    /// <summary>It was turned or scaled on its canvas, or moved out of it, or the canvas on the screen: for graphics that count in pixels.</summary>
    /// <param name="pixels">Those of a canvas's unit; 0 where that changes with the view.</param>
    protected internal virtual void OnSeenAnew(in Matrix4x4 toCanvas, float pixels) { }

    /// <summary>The size of the screen's pixels for a graphic that is seen so, or 0 where that changes with the view.</summary>
    protected static float PixelFor(in Matrix4x4 toCanvas, float pixels)
    {
        Vector3 scale = toCanvas.lossyScale;
        pixels *= Math.Max(Math.Max(Math.Abs(scale.x), scale.y), 0.25f); // what is smaller still, as while it opens, isn't all lines
        return pixels > 0 ? 1.0005f / pixels : 0; // with rounding it is never less than one
    }

    /// <summary>It is drawn with another material, for graphics whose corners depend on that.</summary>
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
        mesh.Measure();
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
