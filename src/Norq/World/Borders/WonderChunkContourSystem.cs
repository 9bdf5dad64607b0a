using Engine.Entities;

namespace Norq;

/// <summary>The outlines of the regions around wonders. Neighbours with the same mark share one.</summary>
[InGroup<PresentationGroup>]
public sealed partial class WonderChunkContourSystem : GameSystem
{
    /// <summary>In place of what the quality level says.</summary>
    public WonderChunkContourMode? OverrideWonderChunkContourMode { get; set; }

    public void Init(TerrainAreaOfInterests data, WonderChunkContour contour) { }
    public void Clear() { }
    public void SetMark(int id, int mark, bool active = true) { }
    /// <param name="color">Which of the style's materials the mark has.</param>
    public void SetMarkColor(int mark, int color) { }
    /// <summary>Outlines one region alone; -1 for all again.</summary>
    public void SetSingleArea(int id) { }
}
