namespace Engine;

/// <summary>A component that changes while it is used. An object pool resets it before it gives out the object again.</summary>
public interface IReusable
{
    /// <summary>Resets state that would otherwise remain from the last use. Called while the object is inactive.</summary>
    /// <param name="template">The component's counterpart in the template; null if there is none.</param>
    /// <param name="copy">The root of the copy that is used again. Objects outside of it must stay as they are.</param>
    void Reset(Component? template, Transform copy);
}
