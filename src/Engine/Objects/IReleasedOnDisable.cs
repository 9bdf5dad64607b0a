namespace Engine;

/// <summary>
/// For components that something else holds while they are on, as a pointer does: it lets go right before they are disabled.
/// </summary>
public interface IReleasedOnDisable
{
    void Release();
}
