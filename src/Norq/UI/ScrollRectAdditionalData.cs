using Engine;

namespace Norq;

/// <summary>Settings for how the items of a list appear. Only scripts read them.</summary>
[Stored]
public sealed partial class ScrollRectAdditionalData : Behaviour
{
    public float itemFadeInInterval, animateSpacing, animateSpacingDuration;
}
