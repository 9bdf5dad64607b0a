using Engine;

namespace Norq;

/// <summary>How the items of a list come in. Read by scripts.</summary>
[Stored]
public sealed partial class ScrollRectAdditionalData : Behaviour
{
    public float itemFadeInInterval, animateSpacing, animateSpacingDuration;
}
