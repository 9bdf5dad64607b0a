namespace Engine;

public enum TouchPhase { Began, Moved, Stationary, Ended, Canceled }

/// <summary>The state of a touch in this frame. The mouse can also act as a finger, see <see cref="Input.mouseIsTouch"/>.</summary>
public struct Touch
{
    public int fingerId;
    /// <summary>In pixels from the window's lower left corner.</summary>
    public Vector2 position;
    public Vector2 deltaPosition;
    public TouchPhase phase;
}

/// <summary>The mouse or a finger, for code that treats them alike.</summary>
public struct Pointer
{
    public const int MOUSE = -1;

    /// <summary>The finger's id, or <see cref="MOUSE"/>.</summary>
    public int id;
    /// <summary>In pixels from the window's lower left corner.</summary>
    public Vector2 position;
    public Vector2 delta;
    /// <summary>
    /// Whether the pointer was pressed in this frame, is held now, or was released in this frame. A fast mouse click can set both wentDown
    /// and wentUp.
    /// </summary>
    public bool wentDown, isDown, wentUp;
    public bool wasCancelled;
}
