using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// The outlines of the regions around wonders. Neighbours with the same mark share one. They are traced in the background
/// whenever the view or a mark has changed; how they are shown stands in the part Display.
/// </summary>
[InGroup<PresentationGroup>]
public sealed partial class WonderChunkContourSystem : GameSystem
{
    /// <summary>What a tracing depends on.</summary>
    readonly record struct Question(Rect View, WonderChunkContourMode Mode, int Focus, int Marks);

    readonly Dictionary<int, int> _colors = [];
    /// <summary>Set since the running one began.</summary>
    readonly List<(int id, int mark, bool active)> _newMarks = [];
    readonly BackgroundPainter _painter = new();
    WonderContours? _tracing;
    Question _last;
    int _focusMark = -1, _markVersion;
    CameraSystem _camera = null!;

    /// <summary>In place of what the quality level says.</summary>
    public WonderChunkContourMode? OverrideWonderChunkContourMode { get; set; }

    /// <summary>All marks and their colours are new.</summary>
    public void Init(TerrainAreaOfInterests data, WonderChunkContour contour)
    {
        Clear();
        _curWidth = contour.width;
        _tracing = new WonderContours(data.wonders);
        (_contour, _last) = (contour, default);
        _colors.Clear();
        MakeTemplates();
    }

    public void Clear()
    {
        _painter.Stop();
        (_tracing, _contour) = (null, null);
        _newMarks.Clear();
        ForgetLines();
    }

    /// <summary>Nothing happens for a region that isn't there.</summary>
    public void SetMark(int id, int mark, bool active = true)
    {
        if (_tracing is null) return;
        _newMarks.Add((id, mark, active));
        _markVersion++;
    }

    /// <param name="color">Which of the style's materials the mark has.</param>
    public void SetMarkColor(int mark, int color) => _colors[mark] = color;

    /// <summary>Outlines one region alone; -1 for all again.</summary>
    public void SetSingleArea(int id = -1) => _focusMark = id;

    protected override void OnCreate() => _camera = World.System<CameraSystem>();
    protected override void OnStopRunning() => Clear();
    protected override void OnDestroy() => Clear();

    protected override void OnUpdate()
    {
        if (_contour == null) return;
        AdaptiveQuality.DetailsLevelSettings settings = default;
        // Without settings only what scripts ask for.
        if (Framework.AdaptiveQuality?.TryGetDetailsLevelSettings(_camera.Lod, out settings) != true) settings = default;
        if (!_painter.isBusy)
        {
            if (_painter.TryTake()) Show(_tracing!);
            Ask(OverrideWonderChunkContourMode ?? settings.wonderChunkContour);
        }
        Fade(settings);
    }

    void Ask(WonderChunkContourMode mode)
    {
        foreach ((int id, int mark, bool active) in _newMarks) _tracing!.SetMark(id, mark, active);
        _newMarks.Clear();
        var question = new Question(_camera.VisibleRect, mode, _focusMark, _markVersion);
        if (question == _last && _tracing!.IsComplete) return;
        _last = question;
        if (mode != WonderChunkContourMode.NONE) _painter.Start(Trace);
        else
        {
            _tracing!.Clear();
            Show(_tracing);
        }
    }

    void Trace() => _tracing!.Run(_last.View, _last.Mode == WonderChunkContourMode.MARK, _last.Focus);
}

/// <summary>Which regions have an outline: none, those with a mark, all.</summary>
public enum WonderChunkContourMode
{
    NONE, MARK, ALL,
}
