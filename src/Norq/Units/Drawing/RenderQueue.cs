namespace Norq;

/// <summary>
/// Drawing order of the map's materials. Units come last, so that they can also be drawn where opaque objects are in front of them.
/// </summary>
public enum RenderQueue
{
    TERRAIN_SURFACE = 1900, DEFAULT = 2000, CHARACTER = 2550,
}
