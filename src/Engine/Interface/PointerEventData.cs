using System.Collections.Generic;

namespace Engine.EventSystems;

/// <summary>Describes what a pointer hit.</summary>
public struct RaycastResult
{
    /// <summary>The scene object whose graphic was hit; null if the pointer hit nothing.</summary>
    public SceneObject? sceneObject;
    /// <summary>The camera that shows the canvas; null if the canvas is flat on the screen.</summary>
    public Camera? camera;
}

/// <summary>The state of a pointer and the objects it acts on. A pointer keeps its instance from frame to frame.</summary>
public class PointerEventData
{
    /// <summary>The object under the pointer, followed by all its ancestors up to the root of the hierarchy.</summary>
    internal readonly List<SceneObject> hovered = [];
    /// <summary>
    /// Components that must still be notified of the end of the press, and those that must be notified of the end of the drag.
    /// </summary>
    internal readonly List<Component> upHandlers = [], endDragHandlers = [];

    /// <summary>The finger's id, or <see cref="Pointer.MOUSE"/>.</summary>
    public int pointerId { get; set; }
    /// <summary>In pixels from the lower left corner.</summary>
    public Vector2 position { get; set; }
    /// <summary>
    /// Movement since the last frame in pixels. In <see cref="IBeginDragHandler.OnBeginDrag"/>, it is the movement since the press instead,
    /// which shows the direction of the drag more reliably.
    /// </summary>
    public Vector2 delta { get; set; }
    public Vector2 wheelTurn { get; set; }
    /// <summary>Whether the pointer is dragging an object. A drag begins when the pointer has moved far enough since the press.</summary>
    public bool dragging { get; set; }

    public Vector2 pressPosition { get; set; }
    /// <summary>Number of presses in quick succession on the same object, including the current one.</summary>
    public int clickCount { get; set; }
    /// <summary>
    /// Whether releasing the pointer over the pressed object counts as a click. False once the pointer drags another object.
    /// </summary>
    public bool mayClick { get; set; }
    /// <summary>
    /// Whether the pointer is pressed. Still true in <see cref="IPointerUpHandler.OnPointerUp"/> if the press was cancelled: it ended
    /// without a release by the player.
    /// </summary>
    public bool isHeld { get; set; }
    /// <summary>Whether a drag only begins after a minimum distance. If not, it begins with the first movement.</summary>
    public bool useDragThreshold { get; set; }

    public RaycastResult hit { get; set; }
    public RaycastResult pressHit { get; set; }

    /// <summary>The object that handles the press, the release and the click.</summary>
    public SceneObject? pressed { get; set; }
    /// <summary>The object that handles the drag.</summary>
    public SceneObject? dragged { get; set; }
}
