namespace Engine;

/// <summary>
/// Combines colliders on its object and below into one body, see <see cref="Collider.body"/>. There are no physical forces.
/// </summary>
[Stored]
public sealed partial class Rigidbody : Component
{
    /// <summary>Has no effect, because no body is ever moved by forces. Exists for code that sets it.</summary>
    public bool isKinematic;
}

/// <summary>
/// A body made of connected parts. Joints aren't simulated: the component does nothing, but ray hits can return it.
/// </summary>
[Stored]
public sealed partial class ArticulationBody : Component;
