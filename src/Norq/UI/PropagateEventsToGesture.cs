using Engine;

namespace Norq;

/// <summary>Marks a part of the interface where the map's gestures still get what the pointer does; scripts read which.</summary>
[Stored]
public partial class PropagateEventsToGesture : Behaviour
{
    public bool click, pan, zoom, press;
}
