using Engine;

namespace Norq;

/// <summary>Lifts the fog from a circle around its object.</summary>
[Stored]
public sealed partial class TerrainWarMaskRevealer : Engine.Behaviour
{
    public float radius;
    /// <summary>Seconds in which the circle grows; at once when 0.</summary>
    public float duration;
    /// <summary>It is seen in the next frame, not with the next look at all revealers.</summary>
    public bool forceUpdate;
}
