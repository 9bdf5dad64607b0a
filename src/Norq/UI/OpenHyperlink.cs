using Engine;
using Engine.Events;

namespace Norq;

/// <summary>Tells which link of the text beside it was clicked.</summary>
[Stored]
public sealed partial class OpenHyperlink : Engine.Behaviour
{
    public EngineEvent<string>? clickEvent { get; set; } = new();
}
