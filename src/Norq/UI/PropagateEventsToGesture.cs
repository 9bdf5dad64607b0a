using Engine;

namespace Norq;

/// <summary>Marks a part of the interface in which the map still receives gestures. Scripts read which ones.</summary>
[Stored]
public partial class PropagateEventsToGesture : Behaviour
{
    public bool click, pan, zoom, press;
}
