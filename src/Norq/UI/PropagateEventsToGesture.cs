using Engine;

namespace Norq;

/// <summary>Marks a part of the interface that lets gestures through to the map. Scripts read which gestures.</summary>
[Stored]
public partial class PropagateEventsToGesture : Behaviour
{
    public bool click, pan, zoom, press;
}
