using Engine;
using Norq.Arcade;

namespace Norq;

/// <summary>Lets an event of the scene, such as a button's, tell all graphs of a label.</summary>
[Stored]
public sealed partial class ArcadeSignalToFireEvent : Engine.Behaviour
{
    public void FireEvent(SceneObject? label)
    {
        if (label != null) FireEventAction.OnFire?.Invoke(label!);
    }
}
