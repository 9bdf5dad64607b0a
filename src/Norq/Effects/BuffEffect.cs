using Engine;

namespace Norq;

/// <summary>
/// Defines where on a unit the effect of a buff is placed. Belongs on the effect's template; without it, the effect is placed at the feet.
/// </summary>
[Stored]
public sealed partial class BuffEffect : Component
{
    public enum BuffPositionType
    {
        /// <summary>On the terrain below the unit.</summary>
        Ground = -1,
        Foot, Body, Head,
    }

    /// <summary>Number of positions for which a unit defines a height: all except <see cref="BuffPositionType.Ground"/>.</summary>
    public const int POSITION_COUNT = 3;

    public BuffPositionType positionType;
}
