using Engine;

namespace Norq;

/// <summary>Where the effect of a buff is placed on a unit: at the feet without this component. Belongs on the effect's template.</summary>
[Stored]
public sealed partial class BuffEffect : Component
{
    public enum BuffPositionType
    {
        /// <summary>On the terrain below the unit.</summary>
        Ground = -1,
        Foot, Body, Head,
    }

    /// <summary>Number of heights that units define: all positions but <see cref="BuffPositionType.Ground"/>.</summary>
    public const int POSITION_COUNT = 3;

    public BuffPositionType positionType;
}
