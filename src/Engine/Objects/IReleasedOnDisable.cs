namespace Engine;

/// <summary>
/// For components that other code uses only while they are enabled, as the event system does during a drag.
/// Release is called right before the component is disabled, so that the other code stops using it.
/// </summary>
public interface IReleasedOnDisable
{
    void Release();
}
