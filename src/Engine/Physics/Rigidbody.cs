namespace Engine;

/// <summary>Combines the colliders on its object and its descendants into one body. There are no forces: only the game moves it.</summary>
[Stored]
public sealed partial class Rigidbody : Component
{
    /// <summary>Has no effect, because no body is ever moved by forces. Exists for scripts that set it.</summary>
    public bool isKinematic;
}

/// <summary>
/// A body made of connected parts. Joints aren't simulated: the component only marks the object, so that ray hits can return it.
/// </summary>
[Stored]
public sealed partial class ArticulationBody : Component;
