namespace Engine;

/// <summary>
/// For components that something else holds on to while they are enabled, as a pointer does during a drag.
/// Release makes it let go, right before the component is disabled.
/// </summary>
public interface IReleasedOnDisable
{
    void Release();
}
