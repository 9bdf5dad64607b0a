using Engine;
using Norq.Arcade;

namespace Norq;

/// <summary>Lets events of the scene, such as button clicks, fire events that all event graphs receive.</summary>
[Stored]
public sealed partial class ArcadeSignalToFireEvent : Engine.Behaviour
{
    public void FireEvent(SceneObject? label)
    {
        if (label != null) FireEventAction.OnFire?.Invoke(label!);
    }
}
