namespace Engine;

/// <summary>
/// For components that must react when an animation writes their stored fields directly. This happens to fields without a settable property
/// of the same name, and to those marked with <see cref="StoredAttribute.isQuiet"/>. Other fields are set through their property.
/// </summary>
public interface IAnimated
{
    void OnAnimated();
}
