namespace Engine;

/// <summary>A component that changes while it is used. An object pool resets it before it gives out the object again.</summary>
public interface IReusable
{
    /// <summary>Resets the component to the state that it has in a new copy of the template. Called while it is disabled.</summary>
    /// <param name="template">The same component of the template; null if the component was added to the copy later.</param>
    /// <param name="copy">The root of the copy that is used again. Objects outside of it must stay as they are.</param>
    void Reset(Component? template, Transform copy);
}
