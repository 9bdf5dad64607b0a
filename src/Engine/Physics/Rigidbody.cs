namespace Engine;

/// <summary>Makes one body of the colliders on its object and below. Nothing moves it but the game: there are no forces.</summary>
[Stored]
public sealed partial class Rigidbody : Component
{
    /// <summary>Kept for scripts; without forces all bodies are.</summary>
    public bool isKinematic;
}

/// <summary>A body made of joined parts. Hits can name one; as there are no joints it is only known by its object.</summary>
[Stored]
public sealed partial class ArticulationBody : Component;
