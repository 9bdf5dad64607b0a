using Engine;

namespace Norq;

/// <summary>How the items of a list come in. Read by scripts.</summary>
[Stored]
public sealed partial class ScrollRectAdditionalData : Component
{
    public float itemFadeInInterval, animateSpacing, animateSpacingDuration;
}
