using System;
using Engine;
using Engine.UI;

namespace Text;

/// <summary>Measurements of a text after its layout.</summary>
public sealed class TextInfo
{
    public int characterCount, lineCount, linkCount;
    /// <summary>Width and height of the text without its margins.</summary>
    public Vector2 size;
}

// Members for scripts. Many of them request updates that also happen automatically before the next frame is drawn.
public sealed partial class RichTextUI
{
    /// <summary>The flags of <see cref="UpdateVertexData(int)"/>.</summary>
    const int POSITIONS = 1, COORDINATES = 2 | 4 | 8, COLORS = 16, ALL = 255;

    [Stored] bool _autoSizeTextContainer;
    [Stored] Vector4 _maskOffset;

    Mesh? _mesh;
    bool _isCulled;

    public void CalculateLayoutInputHorizontal() => MeasureHorizontal();
    public void CalculateLayoutInputVertical() => MeasureVertical();
    public void SetAllDirty() => MarkAllDirty();
    public void SetLayoutDirty() => MarkLayoutDirty();
    public void SetMaterialDirty() => MarkMaterialDirty();
    public void SetVerticesDirty() => MarkVerticesDirty();
    /// <summary>Requests a new layout with the current margins.</summary>
    public void ComputeMarginSize() => OnTextChanged();
    public void UpdateFontAsset() => OnTextChanged();
    public void UpdateMeshPadding() => MarkVerticesDirty();

    /// <summary>Whether the rectangle is resized whenever the text is enabled or changes, so that long lines don't wrap.</summary>
    public bool autoSizeTextContainer
    {
        get => _autoSizeTextContainer;
        set
        {
            _autoSizeTextContainer = value;
            if (value) FitContainer();
        }
    }

    /// <summary>Margins on the left, bottom, right and top. They shrink the area in which rectangular masks show this text.</summary>
    public Vector4 maskOffset
    {
        get => _maskOffset;
        set
        {
            _maskOffset = value;
            RecalculateClipping();
        }
    }

    /// <summary>Always null, because a canvas draws all of its graphics itself.</summary>
    public Object? canvasRenderer => null;

    /// <summary>A copy of the text's vertices. Changes to the copy take effect with <see cref="UpdateVertexData()"/>.</summary>
    public new Mesh? mesh
    {
        get
        {
            if (hasStaleMesh) Rebuild();
            _mesh ??= new Mesh { name = "Text" };
            Copy(base.mesh, _mesh);
            return _mesh;
        }
    }

    /// <summary>Removes all vertices until they are built again.</summary>
    public void ClearMesh() => Replace(static vertices => vertices.Clear());

    /// <summary>Hides the text if it is outside of a rectangle in the canvas's space.</summary>
    /// <param name="validRect">If false, the text is hidden in any case.</param>
    public void Cull(Rect clipRect, bool validRect)
    {
        bool isCulled = !validRect || canvas is { } around && !clipRect.Overlaps(around.BoundsOf(rectTransform));
        if (isCulled == _isCulled) return;
        _isCulled = isCulled;
        MarkVerticesDirty();
    }

    /// <summary>Updates the layout and the vertices immediately.</summary>
    /// <param name="ignoreActiveState">Whether to update the text even if it is inactive or disabled.</param>
    /// <param name="forceTextReparsing">Whether to lay out the text again even if nothing has changed.</param>
    public void ForceMeshUpdate(bool ignoreActiveState = false, bool forceTextReparsing = false)
    {
        if (!ignoreActiveState && !isActiveAndEnabled) return;
        if (forceTextReparsing) OnTextChanged();
        Rebuild();
    }

    /// <summary>Measures another text with the settings of this one.</summary>
    public TextInfo GetTextInfo(string? text)
    {
        string? own = this.text;
        try
        {
            this.text = text;
            LayOut();
            return new TextInfo
            {
                characterCount = layout.length, lineCount = layout.lines.Length, linkCount = layout.markup.links.Count,
                size = contentSize,
            };
        }
        finally
        {
            this.text = own;
        }
    }

    /// <summary>Performs one stage of a canvas update immediately. Only scripts refer to these stages by number.</summary>
    /// <param name="update">
    /// 0 to 2 for the layout, which resizes the rectangle if <see cref="autoSizeTextContainer"/> is set; higher numbers for the vertices.
    /// </param>
    public void Rebuild(int update)
    {
        if (update <= 2) FitContainer();
        else if (hasStaleMesh) Rebuild();
    }

    public void RecalculateClipping()
    {
        MarkMaterialDirty();
        canvas?.MarkStructure();
        maskAbove?.PerformClipping();
    }

    /// <summary>Draws a mesh instead of the text until the text's vertices are built again.</summary>
    /// <param name="index">Must be 0, because a text has only one mesh.</param>
    public void UpdateGeometry(Mesh? mesh, int index)
    {
        ArgumentNullException.ThrowIfNull(mesh);
        ArgumentOutOfRangeException.ThrowIfNotEqual(index, 0);
        Replace(vertices =>
        {
            vertices.Clear();
            ReadOnlySpan<Vector3> positions = mesh.GetVertices();
            for (int i = 0; i < positions.Length; i++)
                vertices.Add(new CanvasVertex(positions[i], new Color32(255, 255, 255, 255), default));
            ReadOnlySpan<int> indices = mesh.GetIndices();
            for (int i = 0; i + 2 < indices.Length; i += 3) vertices.AddTriangle(indices[i], indices[i + 1], indices[i + 2]);
            Take(mesh, vertices, ALL);
        });
    }

    /// <summary>Applies the changes that were made to <see cref="mesh"/>.</summary>
    public void UpdateVertexData() => UpdateVertexData(ALL);

    /// <param name="flags">What to apply, as a sum of flags: 1 for positions; 2, 4 or 8 for texture coordinates; 16 for colours.</param>
    public void UpdateVertexData(int flags)
    {
        if (_mesh is { isDestroyed: false } changed && changed.vertexCount == base.mesh.vertexCount)
            Replace(vertices => Take(changed, vertices, flags));
    }

    public override void SetClip(in ClipArea area)
    {
        ClipArea own = area;
        own.rect = Engine.Rect.MinMaxRect(area.rect.x + _maskOffset.x, area.rect.y + _maskOffset.y,
            area.rect.xMax - _maskOffset.z, area.rect.yMax - _maskOffset.w);
        base.SetClip(own);
    }

    private protected override void OnPreferredSizeChanged() => FitContainer();

    void FitContainer()
    {
        if (!_autoSizeTextContainer) return;
        rectTransform.SetSizeWithCurrentAnchors(0, preferredWidth);
        rectTransform.SetSizeWithCurrentAnchors(1, preferredHeight);
    }

    void Replace(Action<VertexList> change)
    {
        if (hasStaleMesh) Rebuild();
        change(base.mesh);
        base.mesh.UpdateBounds();
        meshVersion++;
    }

    static void Take(Mesh mesh, VertexList vertices, int flags)
    {
        ReadOnlySpan<Vector3> positions = mesh.GetVertices();
        ReadOnlySpan<Vector4> coordinates = mesh.GetCoordinates(0);
        Color32[] colors = mesh.colors32;
        for (int i = 0; i < vertices.vertexCount; i++)
        {
            ref CanvasVertex vertex = ref vertices[i];
            if ((flags & POSITIONS) != 0) vertex.position = positions[i];
            if ((flags & COORDINATES) != 0 && i < coordinates.Length) vertex.uv0 = coordinates[i];
            if ((flags & COLORS) != 0 && i < colors.Length) vertex.color = colors[i];
        }
    }

    internal static void Copy(VertexList vertices, Mesh mesh)
    {
        int count = vertices.vertexCount;
        Vector3[] positions = new Vector3[count];
        Vector4[] coordinates = new Vector4[count];
        Color32[] colors = new Color32[count];
        for (int i = 0; i < count; i++)
        {
            positions[i] = vertices[i].position;
            coordinates[i] = vertices[i].uv0;
            colors[i] = vertices[i].color;
        }
        mesh.Clear();
        mesh.SetVertices(positions);
        mesh.SetCoordinates(0, coordinates);
        mesh.SetColors(colors);
        mesh.SetIndices(vertices.indices);
    }
}
