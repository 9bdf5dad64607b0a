using Engine;
using Norq.Arcade;

namespace Norq;

/// <summary>Lets an event of the scene, such as a button click, fire a label in all event graphs.</summary>
[Stored]
public sealed partial class ArcadeSignalToFireEvent : Engine.Behaviour
{
    public void FireEvent(SceneObject? label)
    {
        if (label != null) FireEventAction.OnFire?.Invoke(label!);
    }
}
