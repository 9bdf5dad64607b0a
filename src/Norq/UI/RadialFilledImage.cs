using Engine;

namespace Norq;

/// <summary>Fills the graphic beside it around a circle.</summary>
[Stored]
public sealed partial class RadialFilledImage : Component
{
    public enum FilledLayout
    {
        LeftTop, RightTop,
    }

    public float Radius;
    public FilledLayout Layout;

    public void SetFill(float fill) { }
}
