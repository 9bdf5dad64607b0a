using System.Collections.Generic;

namespace Engine.EventSystems;

/// <summary>What a pointer hit.</summary>
public struct RaycastResult
{
    public SceneObject? sceneObject;
    /// <summary>The camera of the canvas; null where that lies on the screen.</summary>
    public Camera? camera;
}

/// <summary>What a pointer does, and to which objects. Each pointer has one of these for as long as it is there.</summary>
public class PointerEventData
{
    /// <summary>Objects that the pointer is inside of, from the inside out.</summary>
    internal readonly List<SceneObject> hovered = [];
    /// <summary>Who still has to hear that the press ends, and the drag.</summary>
    internal readonly List<Component> upHearers = [], endHearers = [];

    /// <summary>The finger's id, or <see cref="Pointer.MOUSE"/>.</summary>
    public int pointerId { get; set; }
    /// <summary>In pixels from the lower left corner.</summary>
    public Vector2 position { get; set; }
    /// <summary>Since the last frame; when a drag begins since the press, for single steps may lead elsewhere.</summary>
    public Vector2 delta { get; set; }
    public Vector2 wheelTurn { get; set; }
    /// <summary>The pointer went down and has moved far enough since.</summary>
    public bool dragging { get; set; }

    public Vector2 pressPosition { get; set; }
    /// <summary>How many clicks followed each other quickly on one object.</summary>
    public int clickCount { get; set; }
    /// <summary>A drag that began since the pointer went down takes the click away.</summary>
    public bool mayClick { get; set; }
    /// <summary>From the press until the player lets go: a press that ends before was taken away, as by a window that closes.</summary>
    public bool isHeld { get; set; }
    /// <summary>False begins the drag with the first movement.</summary>
    public bool useDragThreshold { get; set; }

    public RaycastResult hit { get; set; }
    public RaycastResult pressHit { get; set; }

    /// <summary>The object that took the press, and gets the release and the click.</summary>
    public SceneObject? pressed { get; set; }
    /// <summary>The object that takes the drag.</summary>
    public SceneObject? dragged { get; set; }
}
