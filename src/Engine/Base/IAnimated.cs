namespace Engine;

/// <summary>
/// For components that must react when an animation changes their fields directly, without calling a property's setter. See
/// <see cref="StoredAttribute.isQuiet"/>.
/// </summary>
public interface IAnimated
{
    void OnAnimated();
}
