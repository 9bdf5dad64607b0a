using Engine;
using Norq.Arcade;

namespace Norq;

/// <summary>Connects events of the scene, such as button clicks, to the event graphs: fires a label that all graphs receive.</summary>
[Stored]
public sealed partial class ArcadeSignalToFireEvent : Engine.Behaviour
{
    public void FireEvent(SceneObject? label)
    {
        if (label != null) FireEventAction.OnFire?.Invoke(label!);
    }
}
