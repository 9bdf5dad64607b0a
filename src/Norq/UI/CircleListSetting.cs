using Engine;

namespace Norq;

/// <summary>How a list that bends looks. Read by scripts.</summary>
[Stored]
public sealed partial class CircleListSetting : Behaviour
{
    public Vector2 center, radius;
    public int viewAngle, space;
    public float maxScale = 1, minScale = 0.5f, speed = 0.3f;
    public Vector2 previewCellSize = new(100, 150);
}
