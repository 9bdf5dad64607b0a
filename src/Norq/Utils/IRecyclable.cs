namespace Norq;

/// <summary>A component that is notified when its active object is returned to the <see cref="SceneObjectPool"/>.</summary>
public interface IRecyclable
{
    void OnRecycle();
}
