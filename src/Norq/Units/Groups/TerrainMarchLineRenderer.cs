using Engine;

namespace Norq;

/// <summary>Draws a way on the ground with the line renderers below it.</summary>
[Stored]
public sealed partial class TerrainMarchLineRenderer : Component
{
    /// <param name="points">x and z.</param>
    public void Setup(Vector2[] points) { }
    /// <summary>What is left of the way from here on.</summary>
    public void UpdateLine(int sourcePositionIndex, Vector2 currentPosition) { }
    public void UpdateLineWithDistancePercent(float percent, bool reverse) { }
}
