namespace Engine;

/// <summary>A component that other code refers to while it is enabled, as the event system does during a drag.</summary>
public interface IReleasedOnDisable
{
    /// <summary>Called right before OnDisable. Must make the other code drop its references to the component.</summary>
    void Release();
}
