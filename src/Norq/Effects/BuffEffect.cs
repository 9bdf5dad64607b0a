using Engine;

namespace Norq;

/// <summary>On the template of what shows a buff: where on a unit it stands. Without it, at the feet.</summary>
[Stored]
public sealed partial class BuffEffect : Component
{
    public enum BuffPositionType
    {
        /// <summary>On the land below the unit.</summary>
        Ground = -1,
        Foot, Body, Head,
    }

    /// <summary>How many heights units name.</summary>
    public const int POSITION_COUNT = 3;

    public BuffPositionType positionType;
}
