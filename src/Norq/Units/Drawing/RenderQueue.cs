namespace Norq;

/// <summary>
/// Drawing order of the map's materials. Units come after opaque objects, so that they can also be drawn where such objects are in front
/// of them.
/// </summary>
public enum RenderQueue
{
    TERRAIN_SURFACE = 1900, DEFAULT = 2000, CHARACTER = 2550,
}
