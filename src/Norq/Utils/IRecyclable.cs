namespace Norq;

/// <summary>A component that makes itself as new when its object goes back to the <see cref="SceneObjectPool"/>.</summary>
public interface IRecyclable
{
    void OnRecycle();
}
