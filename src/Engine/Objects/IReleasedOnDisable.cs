namespace Engine;

/// <summary>
/// For components that other code holds on to while they are enabled, as the event system does during a drag. Release is called right
/// before the component is disabled, so that the other code lets go of it.
/// </summary>
public interface IReleasedOnDisable
{
    void Release();
}
