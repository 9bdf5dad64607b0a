namespace Engine;

/// <summary>
/// For components that must act when an animation has written into stored fields that have no property of the same name,
/// or one that animations leave alone, see <see cref="StoredAttribute.isQuiet"/>. All others are set as scripts set them.
/// </summary>
public interface IAnimated
{
    void OnAnimated();
}
