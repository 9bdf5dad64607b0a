using Engine;

namespace Norq;

/// <summary>Settings for the look of a curved list. Only scripts read them.</summary>
[Stored]
public sealed partial class CircleListSetting : Behaviour
{
    public Vector2 center, radius;
    public int viewAngle, space;
    public float maxScale = 1, minScale = 0.5f, speed = 0.3f;
    public Vector2 previewCellSize = new(100, 150);
}
