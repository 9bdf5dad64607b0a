using Engine;

namespace Norq;

/// <summary>
/// Marks a part of the interface through which gestures reach the map. Each field allows one kind of gesture. Scripts check the fields.
/// </summary>
[Stored]
public partial class PropagateEventsToGesture : Behaviour
{
    public bool click, pan, zoom, press;
}
