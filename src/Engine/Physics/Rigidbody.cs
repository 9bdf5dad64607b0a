namespace Engine;

/// <summary>Combines the colliders on its object and its descendants into one body. There are no forces: only the game moves it.</summary>
[Stored]
public sealed partial class Rigidbody : Component
{
    /// <summary>Has no effect, because without forces all bodies are kinematic. Exists for scripts.</summary>
    public bool isKinematic;
}

/// <summary>A body made of connected parts. Joints aren't simulated, so it only serves to find its object from a hit.</summary>
[Stored]
public sealed partial class ArticulationBody : Component;
