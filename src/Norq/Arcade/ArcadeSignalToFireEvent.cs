using Engine;
using Norq.Arcade;

namespace Norq;

/// <summary>Fires events that all event graphs receive. Called by other components of the scene, such as buttons.</summary>
[Stored]
public sealed partial class ArcadeSignalToFireEvent : Engine.Behaviour
{
    public void FireEvent(SceneObject? label)
    {
        if (label != null) FireEventAction.OnFire?.Invoke(label!);
    }
}
