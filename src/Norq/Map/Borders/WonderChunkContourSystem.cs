using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Draws outlines around the map's regions. Neighbouring regions that scripts have marked in the same way share an outline.
/// </summary>
[InGroup<PresentationGroup>]
public sealed partial class WonderChunkContourSystem : GameSystem
{
    /// <summary>The values that the outlines depend on. If any of them changes, the outlines are updated.</summary>
    readonly record struct TraceInput(Rect View, WonderChunkContourMode Mode, int Focus, int Marks);

    readonly Dictionary<int, int> _colors = [];
    /// <summary>
    /// Marks that were set but aren't applied yet, because marks must not change while outlines are being traced in the background.
    /// </summary>
    readonly List<(int id, int mark, bool active)> _newMarks = [];
    readonly BackgroundPainter _painter = new();
    WonderContours? _tracing;
    TraceInput _lastInput;
    int _focusMark = -1, _markVersion;
    CameraSystem _camera = null!;

    /// <summary>Determines which regions are outlined. Null leaves this to the quality settings.</summary>
    public WonderChunkContourMode? OverrideWonderChunkContourMode { get; set; }

    /// <summary>Sets the map's regions and the materials for their outlines. Removes the marks and colours of the previous map.</summary>
    public void Init(TerrainAreaOfInterests data, WonderChunkContour contour)
    {
        Clear();
        _curWidth = contour.width;
        _tracing = new WonderContours(data.wonders);
        _contour = contour;
        _lastInput = default;
        _colors.Clear();
        MakeTemplates();
    }

    public void Clear()
    {
        _painter.Stop();
        _tracing = null;
        _contour = null;
        _newMarks.Clear();
        ReleaseLines();
    }

    /// <summary>Marks a region with a number, such as the number of its owner. The outline's colour depends on this number.</summary>
    /// <param name="mark">A number above 0, or 0 to remove the mark.</param>
    /// <param name="active">Whether the outline has its normal material, or the one for inactive regions.</param>
    public void SetMark(int id, int mark, bool active = true)
    {
        if (_tracing is null) return;
        _newMarks.Add((id, mark, active));
        _markVersion++;
    }

    /// <summary>Sets the colour of all regions with this mark.</summary>
    /// <param name="color">Index of the colour in the material arrays of <see cref="WonderChunkContour"/>.</param>
    public void SetMarkColor(int mark, int color) => _colors[mark] = color;

    /// <summary>Limits the outlines to the region with this id; -1 removes the limit.</summary>
    public void SetSingleArea(int id = -1) => _focusMark = id;

    protected override void OnCreate() => _camera = World.System<CameraSystem>();
    protected override void OnStopRunning() => Clear();
    protected override void OnDestroy() => Clear();

    protected override void OnUpdate()
    {
        if (_contour == null) return;
        AdaptiveQuality.DetailsLevelSettings settings = default;
        // Without quality settings, no regions are outlined, unless a script has set OverrideWonderChunkContourMode.
        if (Framework.AdaptiveQuality?.TryGetDetailsLevelSettings(_camera.Lod, out settings) != true) settings = default;
        if (!_painter.isBusy)
        {
            if (_painter.TryTake()) Show(_tracing!);
            StartTracing(OverrideWonderChunkContourMode ?? settings.wonderChunkContour);
        }
        Fade(settings);
    }

    void StartTracing(WonderChunkContourMode mode)
    {
        foreach ((int id, int mark, bool active) in _newMarks) _tracing!.SetMark(id, mark, active);
        _newMarks.Clear();
        var input = new TraceInput(_camera.VisibleRect, mode, _focusMark, _markVersion);
        if (input == _lastInput && _tracing!.IsComplete) return;
        _lastInput = input;
        if (mode != WonderChunkContourMode.NONE) _painter.Start(Trace);
        else
        {
            _tracing!.Clear();
            Show(_tracing);
        }
    }

    void Trace() => _tracing!.Run(_lastInput.View, _lastInput.Mode == WonderChunkContourMode.MARK, _lastInput.Focus);
}

/// <summary>Which regions are outlined: none, those with a mark, or all.</summary>
public enum WonderChunkContourMode
{
    NONE, MARK, ALL,
}
