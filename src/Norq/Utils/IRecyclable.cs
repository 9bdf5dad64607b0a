namespace Norq;

/// <summary>A component that resets itself when its object is returned to the <see cref="SceneObjectPool"/>.</summary>
public interface IRecyclable
{
    void OnRecycle();
}
