using Engine;

namespace Norq;

/// <summary>Lets gestures on a part of the interface through to the map: those whose field is true. Scripts check the fields.</summary>
[Stored]
public partial class PropagateEventsToGesture : Behaviour
{
    public bool click, pan, zoom, press;
}
