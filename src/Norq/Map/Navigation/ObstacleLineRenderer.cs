using System;
using Engine;

namespace Norq.Orvane;

/// <summary>
/// Shows which cells of the map are blocked, within the view of a camera. Obstacles that were added after the map was baked aren't shown.
/// </summary>
[Stored, Requires(typeof(MeshFilter)), Requires(typeof(MeshRenderer))]
public sealed partial class ObstacleLineRenderer : Engine.Behaviour
{
    readonly QuadMesh _quads = new("Blocked cells", facesUp: true);
    Camera? _camera;
    Rect _lastVisibleRect;
    int _lastMap;
    /// <summary>For each cell in view, row by row: whether the cell is blocked and not yet covered by a rectangle of the mesh.</summary>
    bool[] _uncovered = [];

    /// <summary>Sets the camera in whose view blocked cells are shown, and removes the current mesh.</summary>
    public ObstacleLineRenderer SetCamera(Camera? camera)
    {
        _camera = camera;
        _lastVisibleRect = default;
        GetComponent<MeshFilter>()!.sharedMesh = null;
        return this;
    }

    protected override void OnUpdate()
    {
        if (_camera == null) return;
        Rect view = _camera!.GetVisibleRect(0);
        if (view.Equals(_lastVisibleRect) && _lastMap == Framework.Nav.Version) return;
        _lastVisibleRect = view;
        _lastMap = Framework.Nav.Version;
        _quads.Begin();
        if (Framework.Nav.IsCreated) Cover(Framework.Nav, view);
        GetComponent<MeshFilter>()!.sharedMesh = _quads.End();
    }

    protected override void OnDestroy() => _quads.Destroy();

    /// <summary>Covers the blocked cells with few rectangles.</summary>
    void Cover(NavigationSystem nav, Rect view)
    {
        float cell = nav.SizePerNavNode;
        int left = Math.Clamp(Numbers.ToInt32(view.xMin / cell), 0, nav.Size.x);
        int low = Math.Clamp(Numbers.ToInt32(view.yMin / cell), 0, nav.Size.y);
        int width = Math.Clamp(Numbers.ToInt32(view.xMax / cell) + 2, left, nav.Size.x) - left;
        int height = Math.Clamp(Numbers.ToInt32(view.yMax / cell) + 2, low, nav.Size.y) - low;
        if (_uncovered.Length < width * height) _uncovered = new bool[width * height];
        for (int i = 0; i < width * height; i++)
        {
            Vector2 middle = new Vector2(left + i % width + 0.5f, low + i / width + 0.5f) * cell;
            _uncovered[i] = nav.HasObstacle(middle) && nav.IsValid(middle);
        }
        for (int i = 0; i < width * height; i++)
        {
            if (!_uncovered[i]) continue;
            int wide = CountUncovered(i, width - i % width), high = 1;
            // Extends the rectangle upwards as far as possible, even if this makes it narrower.
            for (int row = i + width; row < width * height && _uncovered[row]; row += width, high++) wide = CountUncovered(row, wide);
            for (int row = 0; row < high; row++) Array.Clear(_uncovered, i + row * width, wide);
            _quads.AddFlat(new Rect((left + i % width) * cell, (low + i / width) * cell, wide * cell, high * cell), 0);
        }
    }

    /// <summary>Returns how many successive cells, starting with the given one, are blocked and not yet covered by a rectangle.</summary>
    int CountUncovered(int from, int most)
    {
        int length = _uncovered.AsSpan(from, most).IndexOf(false);
        return length < 0 ? most : length;
    }
}
