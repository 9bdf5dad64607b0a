namespace Norq;

/// <summary>When a material of the map is drawn. Units come after all that is solid, so that they can show through it.</summary>
public enum RenderQueue
{
    TERRAIN_SURFACE = 1900, DEFAULT = 2000, CHARACTER = 2550,
}
