namespace Engine;

/// <summary>
/// For components that must react when an animation writes their stored fields directly. This happens to fields without a property of the
/// same name, and to those marked with <see cref="StoredAttribute.isQuiet"/>. All others are set through the property, as by scripts.
/// </summary>
public interface IAnimated
{
    void OnAnimated();
}
