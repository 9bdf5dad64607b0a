namespace Norq;

/// <summary>
/// Drawing order of the map's materials. Units come after all opaque objects, so that they can also be drawn behind them.
/// </summary>
public enum RenderQueue
{
    TERRAIN_SURFACE = 1900, DEFAULT = 2000, CHARACTER = 2550,
}
