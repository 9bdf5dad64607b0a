namespace Engine;

/// <summary>
/// For components that other code refers to while they are enabled, as the event system does during a drag. Release is called right before
/// OnDisable, and must make the other code drop its references.
/// </summary>
public interface IReleasedOnDisable
{
    void Release();
}
