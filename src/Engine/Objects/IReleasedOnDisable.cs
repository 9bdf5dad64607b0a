namespace Engine;

/// <summary>A component whose ongoing interactions, such as a drag, must end before it is disabled.</summary>
public interface IReleasedOnDisable
{
    /// <summary>Ends the component's ongoing interactions, such as a drag. Called right before OnDisable.</summary>
    void Release();
}
