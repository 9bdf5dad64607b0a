namespace Norq;

/// <summary>
/// A component that is notified when its object is returned to the <see cref="SceneObjectPool"/>, unless the object is inactive.
/// </summary>
public interface IRecyclable
{
    void OnRecycle();
}
