using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Norq.Utils;

namespace Norq.Orvane;

/// <summary>
/// Outlines territories, each a set of grid cells. The templates for the lines are in the <see cref="TemplateList"/> on the renderer's
/// object. Outlines are only traced again after a change.
/// </summary>
[Stored]
public sealed partial class TerritoryRenderer : Engine.Behaviour
{
    /// <summary>Each value is the index of the line's template in the <see cref="TemplateList"/> on the renderer's object.</summary>
    public enum ETerritoryStyle { FullLine, BrokenLine }

    /// <summary>Type argument for handles of territories.</summary>
    public readonly struct Territory;

    sealed class TerritoryInfo
    {
        public readonly HashSet<Vector2Int> areas = [];
        /// <summary>One line for each outline of the territory.</summary>
        public readonly List<LineRenderer> lines = [];
        public Color color;
        public ETerritoryStyle style;
        public bool isDirty;
    }

    /// <summary>Height of the lines: slightly above 0, so that flat ground at height 0 doesn't hide them.</summary>
    const float HEIGHT = 0.001f;

    static readonly TerritoryOutline s_outline = new();
    static readonly List<Vector3> s_points = [];

    readonly HandleEntries<Territory, TerritoryInfo> _territories = new();
    Vector2Int _sizePerArea = new(3, 3);
    float _lineWidth = 1;

    public Handle<Territory> Add(Color color, ETerritoryStyle style) =>
        _territories.Add(new TerritoryInfo { color = color, style = style });

    public Handle<Territory> Add(Color color, ETerritoryStyle style, int posX, int posY)
    {
        Handle<Territory> handle = Add(color, style);
        AddArea(handle, posX, posY);
        return handle;
    }

    /// <summary>Returns false if the territory already has the cell, or if the territory was removed.</summary>
    public bool AddArea(Handle<Territory> handle, int posX, int posY) =>
        _territories.TryGet(handle, out TerritoryInfo? territory)
        && territory.areas.Add(new Vector2Int(posX, posY)) && (territory.isDirty = true);

    public bool RemoveArea(Handle<Territory> handle, int posX, int posY) =>
        _territories.TryGet(handle, out TerritoryInfo? territory)
        && territory.areas.Remove(new Vector2Int(posX, posY)) && (territory.isDirty = true);

    public bool Remove(Handle<Territory> handle)
    {
        if (_territories.TryGet(handle, out TerritoryInfo? territory)) ReleaseLinesFrom(territory, 0);
        return _territories.Remove(handle);
    }

    public bool ChangeColor(Handle<Territory> handle, Color color)
    {
        if (!_territories.TryGet(handle, out TerritoryInfo? territory)) return false;
        territory.color = color;
        foreach (LineRenderer line in territory.lines) line.SetColor(color);
        return true;
    }

    public TerritoryRenderer SetLineWidth(float width)
    {
        _lineWidth = width;
        return Redraw();
    }

    /// <summary>Sets the width and depth of a cell in units.</summary>
    public TerritoryRenderer SetSizePerArea(int width, int height)
    {
        _sizePerArea = new Vector2Int(width, height);
        return Redraw();
    }

    public void Dispose()
    {
        foreach (TerritoryInfo territory in _territories) ReleaseLinesFrom(territory, 0);
        _territories.RemoveAll();
    }

    protected override void OnLateUpdate()
    {
        foreach (TerritoryInfo territory in _territories)
        {
            if (!territory.isDirty) continue;
            territory.isDirty = false;
            s_outline.Trace(territory.areas);
            ReleaseLinesFrom(territory, s_outline.Count);
            for (int i = 0; i < s_outline.Count; i++)
            {
                if (i == territory.lines.Count) territory.lines.Add(TakeLine(territory.style));
                Draw(territory.lines[i], s_outline[i], territory.color);
            }
        }
    }

    TerritoryRenderer Redraw()
    {
        foreach (TerritoryInfo territory in _territories) territory.isDirty = true;
        return this;
    }

    LineRenderer TakeLine(ETerritoryStyle style)
    {
        SceneObject template = GetComponent<TemplateList>()!.items[(int)style].template!;
        return SceneObjectPool.Alloc(template, transform).GetComponent<LineRenderer>()!;
    }

    void Draw(LineRenderer line, ReadOnlySpan<Vector2Int> corners, Color color)
    {
        s_points.Clear();
        foreach (Vector2Int corner in corners) s_points.Add(new Vector3(corner.x * _sizePerArea.x, HEIGHT, corner.y * _sizePerArea.y));
        line.SetColor(color);
        line.startWidth = line.endWidth = _lineWidth;
        line.positionCount = s_points.Count;
        line.SetPositions(CollectionsMarshal.AsSpan(s_points));
    }

    /// <summary>Removes the territory's lines from index <paramref name="count"/> on, and returns them to the pool.</summary>
    static void ReleaseLinesFrom(TerritoryInfo territory, int count)
    {
        for (int i = territory.lines.Count - 1; i >= count; i--)
        {
            LineRenderer line = territory.lines[i];
            territory.lines.RemoveAt(i);
            if (line == null) continue;
            line.positionCount = 0;
            SceneObjectPool.Release(line.sceneObject);
        }
    }
}
