using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Moves its element along the border of a rectangle, counter-clockwise from the lower left corner, by one step in each frame.
/// </summary>
[Stored]
public sealed partial class UIMoveEffect : InterfaceBehaviour
{
    public enum RunType
    {
        Square,
        /// <summary>Not supported: the element doesn't move.</summary>
        Circle,
    }

    public enum Direction
    {
        Up, Left, Down, Right,
    }

    /// <summary>
    /// Object whose width and height determine the size of the element's path. It needn't be the element's parent in the hierarchy.
    /// </summary>
    public RectTransform? parent;
    public float speed = 1;
    [Stored] RunType _runType;
    Direction _curDir;

    protected override void OnStart()
    {
        if (_runType != RunType.Square || parent == null) return;
        transform.localPosition = (parent!.rect.size / -2).xy();
        _curDir = Direction.Right;
    }

    protected override void OnUpdate()
    {
        if (_runType != RunType.Square || parent == null) return;
        Vector2 edge = parent!.rect.size / 2;
        Vector2 position = transform.localPosition.xy();
        // A step that would go past a corner of the rectangle ends at that corner. The next step then follows the next side.
        (position, _curDir) = _curDir switch
        {
            Direction.Up when position.y + speed >= edge.y => (new Vector2(position.x, edge.y), Direction.Left),
            Direction.Up => (new Vector2(position.x, position.y + speed), _curDir),
            Direction.Left when position.x - speed <= -edge.x => (new Vector2(-edge.x, position.y), Direction.Down),
            Direction.Left => (new Vector2(position.x - speed, position.y), _curDir),
            Direction.Down when position.y - speed <= -edge.y => (new Vector2(position.x, -edge.y), Direction.Right),
            Direction.Down => (new Vector2(position.x, position.y - speed), _curDir),
            _ when position.x + speed >= edge.x => (new Vector2(edge.x, position.y), Direction.Up),
            _ => (new Vector2(position.x + speed, position.y), _curDir),
        };
        transform.localPosition = position.xy(transform.localPosition.z);
    }
}
