namespace Norq;

/// <summary>Drawing order of the map's materials. Units come last, so that they can also be drawn behind opaque objects.</summary>
public enum RenderQueue
{
    TERRAIN_SURFACE = 1900, DEFAULT = 2000, CHARACTER = 2550,
}
