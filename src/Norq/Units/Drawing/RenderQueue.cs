namespace Norq;

/// <summary>
/// The order in which the map's materials are drawn. Units are drawn after opaque objects, so that they can stay visible through objects in
/// front of them.
/// </summary>
public enum RenderQueue
{
    TERRAIN_SURFACE = 1900, DEFAULT = 2000, CHARACTER = 2550,
}
