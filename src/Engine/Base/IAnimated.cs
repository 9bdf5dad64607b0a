namespace Engine;

/// <summary>
/// For components that must react when animations write their stored fields directly. Animations do so if a field has no property
/// of the same name, or is marked with <see cref="StoredAttribute.isQuiet"/>. They set all others through the property, as scripts do.
/// </summary>
public interface IAnimated
{
    void OnAnimated();
}
